// Builds a random place in which people walk: houses, corridors, galleries, trenches with bridges, docks and yards, with lanes between
// them. It also tells what a designer adds to the navigation graph by hand, as data/NODE_EDITOR.md advises.
#pragma once

#include "engine/math/vector.h"
#include "engine/types.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <sstream>
#include <string>
#include <vector>

namespace journeys {

// Each seed gives the same numbers on every machine.
class Dice {
public:
	explicit Dice(i32 seed) : m_Random(u32(seed)) {}

	i32 Below(i32 end) { return i32(m_Random() % u32(end)); }
	f32 Between(f32 low, f32 high) { return low + (high - low) * f32(Below(1001)) / 1000; }
	bool Chance(i32 percent) { return Below(100) < percent; }
	template <class Values>
	const auto& Choose(const Values& values) {
		return values[size_t(Below(i32(std::size(values))))];
	}

private:
	std::mt19937 m_Random;
};

struct HandMadeNode {
	QVec3 at;
	bool isAccurate; // people are to keep to the line that leads there
};
struct Flight {
	QVec3 foot, top; // nodes that are joined by hand if the builder finds no way up
};

struct Place {
	std::ostringstream map;
	std::vector<QVec3> goals;    // where people are sent
	std::vector<QVec3> doorways; // where players like to stop
	std::vector<HandMadeNode> nodes;
	std::vector<Flight> flights;
	i32 objects = 0;
	std::string about; // its plots, column by column
};

// A square piece of the place. It is drawn in its own directions, and turned by quarters of a circle.
class Plot {
public:
	static constexpr f32 SIZE = 10000, WALL = 200, CEILING = 2800, LINTEL = 2200;

	Plot(Place& place, Dice& dice, QVec3 corner) : dice(dice), m_Place(place), m_Corner(corner), m_nTurn(dice.Below(4)) {}

	QVec3 ToPlace(f32 x, f32 y, f32 z) const {
		for (i32 i = 0; i < m_nTurn; i++) {
			std::swap(x, z);
			z = SIZE - z;
		}
		return m_Corner + QVec3{x, y, z};
	}

	void Box(QVec3 a, QVec3 b, const char* kind = "box", const char* ending = "") {
		a = ToPlace(a.x, a.y, a.z);
		b = ToPlace(b.x, b.y, b.z);
		m_Place.map << kind << " " << std::min(a.x, b.x) << " " << std::min(a.y, b.y) << " " << std::min(a.z, b.z) << "  "
					<< std::max(a.x, b.x) << " " << std::max(a.y, b.y) << " " << std::max(a.z, b.z) << ending << " surface 3\n";
	}
	void Ground(f32 x0, f32 z0, f32 x1, f32 z1) { Box({x0, -4000, z0}, {x1, 0, z1}); }
	void RampDownAlongX(QVec3 a, QVec3 b) {
		static constexpr const char* UP[] = {" up -x", " up +z", " up +x", " up -z"};
		Box(a, b, "ramp", UP[m_nTurn]);
	}

	void Goal(f32 x, f32 y, f32 z) { m_Place.goals.push_back(ToPlace(x, y, z)); }
	void Node(f32 x, f32 y, f32 z, bool isAccurate = false) { m_Place.nodes.push_back({ToPlace(x, y, z), isAccurate}); }
	void GoalWithNode(f32 x, f32 y, f32 z) {
		Goal(x, y, z);
		Node(x, y, z);
	}

	struct Doorway {
		f32 at, width;
		bool hasDoor;
	};
	Doorway MakeDoorway(f32 low, f32 high, i32 doors) { return {dice.Between(low, high), dice.Between(1000, 1500), dice.Chance(doors)}; }

	// Along x at that z, or along z at that x.
	void Wall(bool isAlongX, f32 at, f32 from, f32 to, const std::vector<Doorway>& doorways) {
		const auto part = [&](f32 begin, f32 end, f32 low, f32 high) {
			isAlongX ? Box({begin, low, at}, {end, high, at + WALL}) : Box({at, low, begin}, {at + WALL, high, end});
		};
		for (const Doorway& doorway : doorways) {
			const f32 begin = doorway.at - doorway.width / 2, end = doorway.at + doorway.width / 2, middle = at + WALL / 2;
			part(from, begin, 0, CEILING);
			part(begin, end, LINTEL, CEILING);
			from = end;
			const auto node = [&](f32 aside) { isAlongX ? Node(doorway.at, 0, middle + aside) : Node(middle + aside, 0, doorway.at); };
			node(0);
			node(900);
			node(-900);
			m_Place.doorways.push_back(isAlongX ? ToPlace(doorway.at, 0, middle) : ToPlace(middle, 0, doorway.at));
			if (doorway.hasDoor) {
				isAlongX ? Door({begin, 0, middle}, {end, 0, middle}) : Door({middle, 0, begin}, {middle, 0, end});
			}
		}
		part(from, to, 0, CEILING);
	}

	struct Steps {
		f32 count, height, depth;
		f32 GetLength() const { return count * depth; }
	};
	Steps ChooseSteps(f32 rise) {
		const f32 count = std::ceil(rise / dice.Between(160, 200));
		return {count, rise / count, dice.Between(270, 320)};
	}
	// They rise along x. People come to them at that height, and pass between the side walls.
	f32 Stairs(const Steps& steps, f32 x, f32 z, f32 width, f32 low, i32 sideWalls) {
		const f32 end = x + steps.GetLength(), high = low + steps.count * steps.height, middle = z + width / 2;
		for (f32 step = 0; step < steps.count; step++) {
			Box({x + step * steps.depth, low, z}, {end, low + (step + 1) * steps.height, z + width});
		}
		for (i32 side = 0; side < sideWalls; side++) {
			const f32 at = side ? z - WALL : z + width;
			Box({x, low, at}, {end, high + 1000, at + WALL});
		}
		const bool isNarrow = sideWalls == 2;
		Node(x - 1000, low, middle, isNarrow);
		Node(end + 300, high, middle, isNarrow);
		m_Place.flights.push_back({ToPlace(x - 1000, low, middle), ToPlace(end + 300, high, middle)});
		return end;
	}

	// Tables, crates and benches, which leave the doorways and each other free.
	void Furniture(i32 count, f32 x0, f32 z0, f32 x1, f32 z1) {
		static constexpr QVec3 SIZES[] = {{1400, 750, 800}, {700, 700, 700}, {1800, 450, 400}, {900, 1800, 500}};
		static constexpr f32 FREE = 1900;
		std::vector<QVec3> taken = m_Place.doorways;
		taken.insert(taken.end(), m_Place.goals.begin(), m_Place.goals.end());
		for (i32 tries = 0; count > 0 && tries < 50; tries++) {
			QVec3 size = dice.Choose(SIZES);
			if (dice.Chance(50)) {
				std::swap(size.x, size.z);
			}
			const f32 x = dice.Between(x0, std::max(x1 - size.x, x0)), z = dice.Between(z0, std::max(z1 - size.z, z0));
			const QVec3 middle = ToPlace(x + size.x / 2, 0, z + size.z / 2);
			if (std::ranges::all_of(taken, [&](const QVec3& other) { return std::hypot(other.x - middle.x, other.z - middle.z) > FREE; })) {
				Box({x, 0, z}, {x + size.x, size.y, z + size.z});
				taken.push_back(middle);
				count--;
			}
		}
	}

	void Car(f32 x, f32 z) {
		const QVec3 at = ToPlace(x, 0, z);
		const i32 number = ++m_Place.objects;
		m_Place.map << "object car" << number << " " << 1000 + number << "\nat " << at.x << " 0 " << at.z << "  0 "
					<< 90 * dice.Below(4) + dice.Below(21) - 10 << " 0\nproperties\nentity_type technics\nname 'car" << number
					<< "'\nmodel 'models/mifs/objects/car.mif'\nend\n";
	}

	Dice& dice;

private:
	void Door(const QVec3& from, const QVec3& to) {
		const QVec3 hinge = ToPlace(from.x, from.y, from.z), end = ToPlace(to.x, to.y, to.z), way = end - hinge;
		const i32 heading = std::fabs(way.x) > std::fabs(way.z) ? (way.x > 0 ? 0 : 180) : (way.z > 0 ? -90 : 90);
		const i32 number = ++m_Place.objects;
		m_Place.map << "object door" << number << " " << 1000 + number << "\nat " << hinge.x << " 0 " << hinge.z << "  0 " << heading
					<< " -90\nbounds 0 -40 0  " << Distance(hinge, end) << " 40 " << LINTEL
					<< "\nown_geometry\nproperties\nentity_type doorex\nopen_direction _rotate\nend\n";
	}

	Place& m_Place;
	QVec3 m_Corner;
	i32 m_nTurn;
};

// --- What stands on a plot

// Two rooms, each with its own way out, and a doorway between them.
inline void BuildHouse(Plot& plot) {
	static constexpr f32 END = Plot::SIZE, WALL = Plot::WALL;
	Dice& dice = plot.dice;
	const f32 middle = dice.Between(4000, 6000);
	plot.Ground(0, 0, END, END);
	plot.Wall(true, 0, 0, END, {plot.MakeDoorway(1500, middle - 1200, 40)});
	plot.Wall(true, END - WALL, 0, END, {plot.MakeDoorway(middle + 1400, END - 1500, 40)});
	plot.Wall(false, 0, WALL, END - WALL, {});
	plot.Wall(false, END - WALL, WALL, END - WALL, {});
	plot.Wall(false, middle, WALL, END - WALL, {plot.MakeDoorway(2500, END - 2500, 20)});
	plot.GoalWithNode(middle / 2, 0, END / 2);
	plot.GoalWithNode((middle + END) / 2, 0, END / 2);
	plot.Furniture(1 + dice.Below(3), 300, 300, middle - 100, END - 300);
	plot.Furniture(1 + dice.Below(3), middle + 300, 300, END - 300, END - 300);
}

// A corridor from end to end, with a room on each side.
inline void BuildCorridor(Plot& plot) {
	static constexpr f32 END = Plot::SIZE, WALL = Plot::WALL;
	Dice& dice = plot.dice;
	const f32 width = dice.Between(1300, 2200), left = dice.Between(3200, 4500), right = left + WALL + width, middle = right - width / 2;
	plot.Ground(0, 0, END, END);
	for (f32 at : {0.0f, END - WALL}) {
		plot.Wall(true, at, 0, END, {{middle, dice.Between(1000, std::min(width, 1500.0f)), false}});
	}
	plot.Wall(false, 0, WALL, END - WALL, {});
	plot.Wall(false, END - WALL, WALL, END - WALL, {});
	plot.Wall(false, left, WALL, END - WALL, {plot.MakeDoorway(2000, END - 2000, 0)});
	plot.Wall(false, right, WALL, END - WALL, {plot.MakeDoorway(2000, END - 2000, 0)});
	plot.GoalWithNode(left / 2, 0, END / 2);
	plot.GoalWithNode((right + END) / 2, 0, END / 2);
	plot.GoalWithNode(middle, 0, END / 2);
	plot.Furniture(1 + dice.Below(2), 300, 300, left - 100, END - 300);
	plot.Furniture(1 + dice.Below(3), right + 300, 300, END - 300, END - 300);
}

// Stairs lead to a gallery without rails, which has a corner.
inline void BuildGallery(Plot& plot) {
	static constexpr f32 END = Plot::SIZE;
	Dice& dice = plot.dice;
	const f32 height = dice.Between(2100, 3000), width = dice.Between(1500, 2500), stairs = dice.Between(1100, width);
	plot.Ground(0, 0, END, END);
	const f32 top = plot.Stairs(plot.ChooseSteps(height), 1500, 300, stairs, 0, dice.Below(3));
	plot.Box({top, height - 200, 300}, {END, height, 300 + width});
	plot.Box({END - width, height - 200, 300 + width}, {END, height, END - 1000});
	plot.GoalWithNode(END - width / 2, height, END - 1700);
	plot.GoalWithNode(END - width / 2, height, 300 + width / 2);
	plot.Goal(4000, 0, 6000);
	plot.Furniture(dice.Below(3), 1000, 4000, 6500, END - 500);
}

// A bridge without rails leads over a trench, into which stairs lead.
inline void BuildTrench(Plot& plot) {
	static constexpr f32 END = Plot::SIZE, EDGE = 800;
	Dice& dice = plot.dice;
	const f32 depth = dice.Between(2000, 2400), near = dice.Between(2500, 3500), far = near + dice.Between(3000, 4000);
	plot.Ground(0, 0, END, near);
	plot.Ground(0, far, END, END);
	plot.Ground(0, near, EDGE, far);
	plot.Ground(END - EDGE, near, END, far);
	plot.Box({EDGE, -4000, near}, {END - EDGE, -depth, far});
	const f32 width = dice.Between(1000, 2400), left = dice.Between(1200, 1800);
	plot.Box({left, -200, near}, {left + width, 0, far});
	for (f32 z : {near - 500, (near + far) / 2, far + 500}) {
		plot.Node(left + width / 2, 0, z, true);
	}
	const Plot::Steps steps = plot.ChooseSteps(depth);
	const f32 begin = END - EDGE - steps.GetLength();
	plot.Stairs(steps, begin, near, dice.Between(1100, far - near), -depth, 0);
	plot.GoalWithNode(begin - 1000, -depth, far - 800);
	plot.Goal(END / 2, 0, near / 2);
	plot.Goal(END / 2, 0, (far + END) / 2);
}

// A loading dock with steps on one side and a ramp on the other.
inline void BuildDock(Plot& plot) {
	static constexpr f32 END = Plot::SIZE;
	Dice& dice = plot.dice;
	const f32 height = dice.Between(1000, 1400), width = dice.Between(1100, 2000), begin = dice.Between(2500, 4000);
	plot.Ground(0, 0, END, END);
	const f32 top = plot.Stairs(plot.ChooseSteps(height), 1300, begin, width, 0, dice.Below(3)), end = top + dice.Between(2000, 3500);
	plot.Box({top, 0, 2000}, {end, height, END - 2000});
	if (dice.Chance(50)) {
		plot.RampDownAlongX({end, 0, END - 4000}, {std::min(end + height * 2, END), height, END - 2500});
	}
	plot.GoalWithNode((top + end) / 2, height, END - 3000);
	plot.Goal(1500, 0, END - 1500);
}

// Parked cars with gaps between them, crates and benches.
inline void BuildYard(Plot& plot) {
	static constexpr f32 END = Plot::SIZE;
	Dice& dice = plot.dice;
	plot.Ground(0, 0, END, END);
	plot.Goal(1200, 0, END / 2);
	plot.Goal(END - 1200, 0, END / 2);
	plot.Goal(END / 2, 0, END / 2);
	plot.Car(dice.Between(2200, 3000), dice.Between(1800, 2400));
	plot.Car(dice.Between(6800, 7800), dice.Between(1800, 2400));
	if (dice.Chance(60)) {
		plot.Car(dice.Between(3500, 6500), dice.Between(7500, 8300));
	}
	plot.Furniture(2 + dice.Below(4), 500, 3700, END - 500, 6300);
}

struct PlotKind {
	const char* name;
	void (*build)(Plot& plot);
};
inline constexpr PlotKind PLOTS[] = {{"house", BuildHouse},   {"corridor", BuildCorridor}, {"gallery", BuildGallery},
                                     {"trench", BuildTrench}, {"dock", BuildDock},         {"yard", BuildYard}};

// --- The whole place

inline constexpr i32 COLUMNS = 2, ROWS = 2;
inline constexpr f32 LANE = 3000, STEP = Plot::SIZE + LANE, WIDTH = COLUMNS * STEP + LANE, DEPTH = ROWS * STEP + LANE;
// In a closed room beside the place, where a player is in nobody's way.
inline constexpr QVec3 SEAT = {-5000, 20, LANE / 2};

inline void BuildLanes(Place& place) {
	const auto box = [&](f32 x0, f32 y0, f32 z0, f32 x1, f32 y1, f32 z1) {
		place.map << "box " << x0 << " " << y0 << " " << z0 << "  " << x1 << " " << y1 << " " << z1 << " surface 3\n";
	};
	for (i32 column = 0; column <= COLUMNS; column++) {
		const f32 x = f32(column) * STEP;
		box(x, -4000, 0, x + LANE, 0, DEPTH);
		for (i32 row = 0; row <= ROWS; row++) {
			const f32 z = f32(row) * STEP;
			place.goals.push_back({x + LANE / 2, 0, z + LANE / 2});
			if (column < COLUMNS) {
				box(x + LANE, -4000, z, x + STEP, 0, z + LANE);
			}
		}
	}
	static constexpr f32 HIGH = 6000, THICK = 500;
	for (f32 z : {-THICK, DEPTH}) {
		box(-8000, -4000, z, WIDTH + THICK, HIGH, z + THICK);
	}
	for (f32 x : {-8000.0f, -THICK, WIDTH}) {
		box(x, -4000, 0, x + THICK, HIGH, DEPTH);
	}
	box(-8000, -4000, 0, -THICK, 0, DEPTH);
}

inline void BuildPlace(Place& place, i32 seed) {
	Dice dice(seed);
	place.map << "room place\nvolume -8500 -4500 -1000  " << WIDTH + 1000 << " 9000 " << DEPTH + 1000 << "\n";
	BuildLanes(place);
	std::vector<PlotKind> kinds(std::begin(PLOTS), std::end(PLOTS));
	for (i32 column = 0; column < COLUMNS; column++) {
		for (i32 row = 0; row < ROWS; row++) {
			const auto kind = kinds.begin() + dice.Below(i32(kinds.size()));
			Plot plot(place, dice, {f32(column) * STEP + LANE, 0, f32(row) * STEP + LANE});
			kind->build(plot);
			place.about += (place.about.empty() ? "" : ", ") + std::string(kind->name);
			kinds.erase(kind);
		}
	}
	for (size_t i = 0; i < place.goals.size(); i++) {
		const QVec3& at = place.goals[i];
		place.map << "object goal" << i << " " << 2000 + i << "\nat " << at.x << " " << at.y + 20 << " " << at.z
				  << "\nproperties\nentity_type dummy\nend\n";
	}
}

} // namespace journeys
