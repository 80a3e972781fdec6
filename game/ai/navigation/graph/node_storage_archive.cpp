// What saved games contain of a graph: no nodes, only the doors of its links, who has claimed or barred a place, and
// references from elsewhere.
#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/entities/manager/entity_manager.h"

void CNodeStorage::Archive(CMedia& media) {
	media.Mark("nodestorage_begin");
	i32 savedNodes = i32(nodeCrc), savedLinks = i32(linkCrc);
	media.Archive(savedNodes);
	media.Archive(savedLinks);
	if (savedNodes != i32(nodeCrc)) {
		gm->Error(1, "Saved nodes CRC not matched with current");
	}
	if (savedLinks != i32(linkCrc)) {
		gm->Error(1, "Saved links CRC not matched with current");
	}
	media.Archive(expiryCalls);
	u32 cursor = u32(expiryCursor);
	media.Archive(cursor);
	i32 nextStamp = i32(searchStamp), lastFlood = i32(floodStamp);
	media.ArchiveLong(nextStamp);
	media.ArchiveLong(lastFlood);
	media.Archive(floodHead);
	media.Archive(floodTail);
	if (media.saving) {
		SaveDoors(media);
	} else {
		// The graph may have become smaller, and no flood outlives a frame.
		expiryCursor = cursor < u32(nodeCount) ? i32(cursor) : 0;
		searchStamp = u32(nextStamp);
		floodStamp = u32(lastFlood);
		floodHead = floodTail;
		LoadDoors(media);
	}
	media.Mark("nodestorage_end");
}

void CNodeStorage::SaveDoors(CMedia& media) {
	u32 closing = NO_ENTITY;
	media.Archive(closing);
	for (i32 i = 0; i < nodeCount; i++) {
		const TNavNode& node = nodes[i];
		for (i32 k = 0; k < node.linkCount; k++) {
			const TNavLink& link = node.links[k];
			if ((link.flags & NLF_DOOR) && (node.flags & nodes[link.target].flags & NNF_DOOR) && g_pEM && g_pEM->GetEntityAt(link.door)) {
				u32 record[] = {link.door, u32(i), u32(k)};
				for (u32& value : record) {
					media.Archive(value);
				}
			}
		}
	}
	media.Archive(closing);
}

void CNodeStorage::LoadDoors(CMedia& media) {
	doorsFromSave = true;
	for (i32 i = 0; i < nodeCount; i++) {
		for (i32 k = 0; k < nodes[i].linkCount; k++) {
			TNavLink& link = nodes[i].links[k];
			ChangeLink(link, nodes[i].flags & NNF_DOOR ? link.flags : link.flags & ~NLF_DOOR, NO_ENTITY);
		}
	}
	u32 closing = NO_ENTITY;
	media.Archive(closing);
	while (!media.failed) {
		u32 door = closing;
		media.Archive(door);
		if (door == closing) {
			break;
		}
		u32 node = 0, position = 0;
		media.Archive(node);
		media.Archive(position);
		if (!media.failed) {
			LoadDoor(door, node, position);
		}
	}
	for (i32 i = 0; i < nodeCount; i++) {
		for (i32 k = 0; k < nodes[i].linkCount; k++) {
			TNavLink& link = nodes[i].links[k];
			if (link.door == NO_ENTITY) {
				ChangeLink(link, link.flags & ~NLF_DOOR, NO_ENTITY);
			}
		}
	}
	ClearLonelyDoorFlags();
}

void CNodeStorage::LoadDoor(u32 door, u32 node, u32 position) {
	if (node >= u32(nodeCount)) {
		gm->Error(1, "Error load saved nodes info (bad node index)");
	} else if (position >= nodes[node].linkCount) {
		gm->Error(1, "Error load saved nodes info (bad link index)");
	} else {
		TNavLink& link = nodes[node].links[position];
		if (!(link.flags & NLF_DOOR)) {
			gm->Error(1, "Error load saved nodes info (link has not door flag)");
		}
		ChangeLink(link, link.flags, u16(door));
	}
}

// Calls archive(item) for each item that differs from one of a graph that has just been read. Those beyond a graph that has become
// smaller are dropped.
template <class T, class IsChanged, class Archive>
static void ArchiveChanged(CMedia& media, T* items, i32 count, IsChanged isChanged, Archive archive) {
	for (i32 i = 0; media.saving && i < count; i++) {
		if (isChanged(items[i])) {
			media.Archive(i);
			archive(items[i]);
		}
	}
	i32 index = -1;
	for (media.Archive(index); !media.failed && index != -1; media.Archive(index)) {
		T dropped;
		archive(index >= 0 && index < count ? items[index] : dropped);
	}
}

void CNodeStorage::ArchiveClaims(CMedia& media) {
	static constexpr u32 KEPT = NSF_UNPASSABLE | NSF_NO_GOAL; // lockers bar nodes again by themselves
	media.Mark("nodeclaims");
	for (CNodeStorage* storage : {g_pGroundNodes, g_pFlyNodes}) {
		if (!storage) {
			continue;
		}
		ArchiveChanged(
			media, storage->states, storage->nodeCount,
			[](const TNodeState& state) { return state.owner != NO_ENTITY || state.until != 0 || (state.flags & KEPT); },
			[&media](TNodeState& state) {
				u32 flags = state.flags & KEPT;
				media.Archive(flags);
				media.Archive(state.until);
				media.Archive(state.owner);
				state.flags |= flags & KEPT;
			});
		ArchiveChanged(
			media, storage->tactics, storage->tacticCount, [](const TNavTactic& tactic) { return tactic.owner != 0; },
			[&media](TNavTactic& tactic) { media.Archive(tactic.owner); });
	}
}

// References are places in the arrays; those outside a smaller graph become null.
template <class T>
static void ArchiveRef(CMedia& media, const char* mark, T*& item, T* items, i32 count) {
	media.Mark(mark);
	u32 index = item ? u32(item - items) : u32(-1);
	media.Archive(index);
	if (!media.saving) {
		item = !media.failed && index < u32(count) ? items + index : nullptr;
	}
}

void CNodeStorage::ArchiveNodeRef(CMedia& media, TNavNode*& node) {
	ArchiveRef(media, "NOD", node, nodes, nodeCount);
}

void CNodeStorage::ArchiveLinkRef(CMedia& media, TNavLink*& link) {
	ArchiveRef(media, "LNK", link, links, linkCount);
}

void CNodeStorage::ArchiveTacticRef(CMedia& media, TNavTactic*& tactic) {
	ArchiveRef(media, "TCT", tactic, tactics, tacticCount);
}
