/*
 * Answers in which room a place lies, and how far apart two places are when the way leads through
 * portals. Rooms, volumes and portals are added first; Finish then builds the box tree, the door
 * lists, the table of pairs and the shortest ways, on which the queries rely. Place queries ask
 * the tree for volumes and translate these to rooms. PortalBetween and Collect read a portal's
 * open flag at each call, while the distances ignore it, so doors may open and close without
 * another Finish.
 */
#include "host/world/rooms.h"

#include <algorithm>
#include <queue>

static constexpr f64 NO_WAY = 1e30;

i32 Rooms::AddRoom(const std::string& name) {
	names.push_back(name);
	return Count() - 1;
}

void Rooms::AddVolume(i32 room, const Bounds& volume) {
	volumes.push_back(volume);
	volumeRooms.push_back(room);
}

void Rooms::AddPortal(const Portal& portal) {
	portals.push_back(portal);
}

// The order matters: IsApart queries the tree, and FindWays walks the doors. The room numbers in
// the portals must be valid, since they index the tables unchecked.
void Rooms::Finish() {
	tree.Build(volumes);
	lastFound = -1;
	areApart.clear();
	for (const Bounds& volume : volumes) {
		areApart.push_back(IsApart(volume));
	}
	doors.assign(names.size(), {});
	pairs.assign(names.size() * names.size(), -1);
	// Going backwards puts each portal in front of the later ones of its pair, so the chain starts
	// with the lowest index. Portals 2 and 5 between the same rooms give 2, then 5, then -1.
	for (i32 i = i32(portals.size()) - 1; i >= 0; i--) {
		Portal& portal = portals[size_t(i)];
		size_t a = size_t(portal.rooms[0]), b = size_t(portal.rooms[1]);
		portal.nextOfPair = pairs[a * names.size() + b];
		pairs[a * names.size() + b] = pairs[b * names.size() + a] = i;
	}
	for (i32 i = 0; i < i32(portals.size()); i++) {
		for (i32 room : portals[size_t(i)].rooms) {
			doors[size_t(room)].push_back(i);
		}
	}
	FindWays();
}

// Finds the shortest ways between all portals. Within a room the way between two portals is a straight line.
void Rooms::FindWays() {
	size_t count = portals.size();
	ways.assign(count * count, {NO_WAY, 0});
	struct Step {
		f64 length;
		i32 rooms, portal;
		bool operator<(const Step& b) const {
			// The priority queue has its greatest element on top, so the comparison is reversed to
			// give the shortest step first, and among equals the one through fewer rooms.
			return length != b.length ? length > b.length : rooms != b.rooms ? rooms > b.rooms : portal > b.portal;
		}
	};
	for (size_t from = 0; from < count; from++) {
		Way* found = &ways[from * count];
		std::priority_queue<Step> open;
		open.push({0, 0, i32(from)});
		found[from] = {0, 0};
		while (!open.empty()) {
			Step step = open.top();
			open.pop();
			Way& at = found[step.portal];
			// A portal is pushed again whenever a better way to it appears; its older, worse
			// entries are dropped here.
			if (step.length > at.length || step.rooms > at.rooms) {
				continue;
			}
			for (i32 room : portals[size_t(step.portal)].rooms) {
				for (i32 next : doors[size_t(room)]) {
					f64 length = step.length + Length(portals[size_t(next)].centre - portals[size_t(step.portal)].centre);
					Way& known = found[next];
					if (next != step.portal && (length < known.length || (length == known.length && step.rooms + 1 < known.rooms))) {
						known = {length, step.rooms + 1};
						open.push({length, step.rooms + 1, next});
					}
				}
			}
		}
	}
	// Makes both directions exactly equal.
	for (size_t a = 0; a < count; a++) {
		// The sums were added up in opposite orders and may differ in their last bits.
		for (size_t b = 0; b < a; b++) {
			ways[a * count + b] = ways[b * count + a];
		}
	}
}

i32 Rooms::Find(const std::string& name) const {
	auto known = std::find(names.begin(), names.end(), name);
	return known == names.end() ? -1 : i32(known - names.begin());
}

static bool IsWithin(const Bounds& box, const Vec& place) {
	return place.x >= box.min.x && place.y >= box.min.y && place.z >= box.min.z && place.x < box.max.x && place.y < box.max.y &&
	       place.z < box.max.z;
}

bool Rooms::IsApart(const Bounds& volume) const {
	i32 count = 0;
	// The tree finds the volume itself too, so a count of 1 means no other. The strict comparisons
	// let neighbours share a border.
	tree.Overlap(volume, [&](i32 i) {
		const Bounds& other = volumes[size_t(i)];
		count += other.min.x < volume.max.x && other.min.y < volume.max.y && other.min.z < volume.max.z && other.max.x > volume.min.x &&
		         other.max.y > volume.min.y && other.max.z > volume.min.z;
	});
	return count == 1;
}

// Most questions are about the same room as the one before.
i32 Rooms::At(const Vec& place) const {
	if (lastFound >= 0 && IsWithin(volumes[size_t(lastFound)], place)) {
		return volumeRooms[size_t(lastFound)];
	}
	// A border belongs to the room on its upper side, so that each place is in one room. Only where no room follows does
	// the upper border belong to the room below.
	i32 inside = -1, onBorder = -1;
	tree.Overlap({place, place}, [&](i32 volume) {
		const Bounds& box = volumes[size_t(volume)];
		bool within = place.x < box.max.x && place.y < box.max.y && place.z < box.max.z;
		i32& best = within ? inside : onBorder;
		best = best < 0 ? volume : std::min(best, volume);
	});
	i32 found = inside >= 0 ? inside : onBorder;
	// Where volumes overlap, the lowest index wins. The shortcut would break this: after an answer
	// from volume 1, a place that is also in volume 0 would still give 1. So only volumes that
	// stand apart are remembered.
	lastFound = inside >= 0 && areApart[size_t(inside)] ? inside : -1;
	return found < 0 ? -1 : volumeRooms[size_t(found)];
}

bool Rooms::Touches(i32 room, const Vec& place) const {
	static constexpr f64 TOLERANCE = 10; // thousandths of a metre
	bool touches = false;
	tree.Overlap(Bounds{place, place}.Grown({TOLERANCE, TOLERANCE, TOLERANCE}),
	             [&](i32 volume) { touches |= volumeRooms[size_t(volume)] == room; });
	return touches;
}

i32 Rooms::FindFirst(const Bounds& box) const {
	i32 first = -1;
	tree.Overlap(box, [&](i32 volume) {
		const i32 room = volumeRooms[size_t(volume)];
		first = first < 0 ? room : std::min(first, room);
	});
	return first;
}

// The part of the way inside the box; false when there is none.
static bool CutWay(const Bounds& box, const Vec& start, const Vec& way, f64* enter, f64* leave) {
	*enter = 0;
	*leave = 1;
	for (i32 axis = 0; axis < 3; axis++) {
		f64 low = box.min[axis] - start[axis], high = box.max[axis] - start[axis];
		if (way[axis] == 0) {
			if (low > 0 || high < 0) {
				return false;
			}
			continue;
		}
		// For a box from 0 to 10, a start at -5 and a way of 20 give the shares 0.25 and 0.75. A
		// negative way swaps the two.
		low /= way[axis];
		high /= way[axis];
		*enter = std::max(*enter, std::min(low, high));
		*leave = std::min(*leave, std::max(low, high));
	}
	return *enter <= *leave;
}

f64 Rooms::FindBorder(const Vec& start, const Vec& way, i32* endRoom) const {
	i32 from = At(start), to = At(start + way);
	if (to < 0 || to == from) {
		return -1;
	}
	*endRoom = to;
	f64 enter, leave, border = from < 0 ? 1 : 0;
	if (from < 0) {
		for (size_t i = 0; i < volumes.size(); i++) {
			if (volumeRooms[i] == to && CutWay(volumes[i], start, way, &enter, &leave)) {
				border = std::min(border, enter);
			}
		}
		return border;
	}
	// The room's volumes touch each other, so continue as long as another one takes over.
	for (bool further = true; further;) {
		// The volumes may come in any order, so the passes repeat until none moves the border.
		// Volumes that cover the shares 0 to 0.4 and 0.4 to 0.7 move it from 0 to 0.4 to 0.7. It
		// only grows, so the loop ends.
		further = false;
		for (size_t i = 0; i < volumes.size(); i++) {
			if (volumeRooms[i] == from && CutWay(volumes[i], start, way, &enter, &leave) && enter <= border && leave > border) {
				border = leave;
				further = true;
			}
		}
	}
	return border;
}

i32 Rooms::FindPortal(i32 id) const {
	for (size_t i = 0; i < portals.size(); i++) {
		if (portals[i].id == id) {
			return i32(i);
		}
	}
	return -1;
}

i32 Rooms::PortalBetween(i32 a, i32 b) const {
	if (a < 0 || b < 0 || a >= Count() || b >= Count()) {
		return -1;
	}
	i32 first = pairs[size_t(a) * names.size() + size_t(b)];
	for (i32 portal = first; portal >= 0; portal = portals[size_t(portal)].nextOfPair) {
		if (portals[size_t(portal)].open) {
			return portal;
		}
	}
	return first;
}

i32 Rooms::Collect(i32 room, i32 out[MAX_ROOMS]) const {
	if (room < 0 || room >= Count()) {
		return 0;
	}
	// The output is also the queue of a breadth-first search, so rooms behind fewer portals come
	// first. Both arrays hold MAX_ROOMS entries, which the number of rooms must not exceed.
	bool taken[MAX_ROOMS] = {};
	i32 count = 0;
	out[count++] = room;
	taken[room] = true;
	for (i32 i = 0; i < count; i++) {
		for (i32 portal : doors[size_t(out[i])]) {
			const Portal& door = portals[size_t(portal)];
			i32 next = door.rooms[0] == out[i] ? door.rooms[1] : door.rooms[0];
			if (door.open && !taken[next]) {
				taken[next] = true;
				out[count++] = next;
			}
		}
	}
	return count;
}

void Rooms::FindDistance(TDistanceQuery* query) const {
	Vec a = query->a, b = query->b;
	f64 straight = Length(b - a);
	i32 from = query->roomA, to = query->roomB;
	bool known = from >= 0 && to >= 0 && from < Count() && to < Count();
	if (known && from == to) {
		query->distance = f32(straight);
		query->roomCount = 1;
		return;
	}
	f64 best = NO_WAY;
	i32 rooms = 0;
	if (known) {
		for (i32 first : doors[size_t(from)]) {
			f64 begin = Length(portals[size_t(first)].centre - a);
			for (i32 last : doors[size_t(to)]) {
				const Way& way = ways[size_t(first) * portals.size() + size_t(last)];
				f64 length = begin + Length(portals[size_t(last)].centre - b) + way.length;
				if (length < best || (length == best && way.rooms + 2 < rooms)) {
					best = length;
					// The rooms of the start and the end are added: for neighbours joined by one
					// portal, first equals last and the way counts 0, which gives 2.
					rooms = way.rooms + 2;
				}
			}
		}
	}
	// Without a way, the results are still ordered by straight distance. Unknown rooms end here
	// too, even if both are -1.
	query->distance = f32(best < NO_WAY ? best : 1000000 + straight);
	query->roomCount = best < NO_WAY ? rooms : MAX_ROOMS;
}
