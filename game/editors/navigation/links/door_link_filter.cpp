// Keeps only the short ones of the links through a door, and those that run in the same direction as the shortest.
#include "engine/math/angles.h"
#include "game/ai/navigation/graph/indexator_memory.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/editors/navigation/node_editor.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/doors/door.h"

namespace {

struct TDoorLink {
	f32 length;
	i32 key; // equal for links that compete
	i32 from;
	i32 to;

	bool operator<(const TDoorLink& other) const { return key != other.key ? key < other.key : length < other.length; }
};

} // namespace

using TDoorLinks = TWorkArray<TDoorLink>;

static constexpr size_t MOST_DOOR_LINKS = 16384;

// Links compete when their doors open the same portal. Links through a door without a portal compete only with one another.
static void CollectDoorLinks(const CNodeEditor& editor, TDoorLinks& links, bool byPortal) {
	for (i32 id : editor.nodes) {
		for (const TEditLink* link = editor.nodes[id].linkHead; link; link = link->next) {
			const CEntity* entity = link->flags & NLF_DOOR ? g_pEM->GetEntityAt(link->door) : nullptr;
			if (!entity || entity->m_dwType != ET_DOOR || !editor.nodes.IsUsed(link->target) || links.size() >= MOST_DOOR_LINKS) {
				continue;
			}
			const i32 portal = static_cast<const CDoor*>(entity)->m_aPortals[0];
			if ((portal >= 0) == byPortal) {
				links.push_back({link->length, byPortal ? portal : link->door, id, link->target});
			}
		}
	}
	CNodeEditor::Log("Detected %d door links...", i32(links.size()));
	std::stable_sort(links.begin(), links.end());
}

static void FilterByShortest(CNodeEditor& editor, const TDoorLinks& links) {
	const f32 longest = nd_linkdoorfilterfactor.Float();
	const f32 leastCosine = f32(std::cos(nd_linkdoorfilterangle.Float() * RADIANS_PER_DEGREE));
	const auto direction = [&](const TDoorLink& link) { return editor.nodes[link.from].pos - editor.nodes[link.to].pos; };
	const TDoorLink* shortest = nullptr;
	for (const TDoorLink& link : links) {
		if (!shortest || shortest->key != link.key) {
			shortest = &link;
			continue;
		}
		const bool isItsWayBack = link.from == shortest->to && link.to == shortest->from;
		const bool isFit =
			link.length / shortest->length <= longest && std::abs(CosineBetween(direction(link), direction(*shortest))) >= leastCosine;
		if (!isItsWayBack && !isFit) {
			editor.nodes[link.from].DeleteLink(editor.nodes[link.to]);
		}
	}
}

void CNodeEditor::FilterDoorLinks() {
	AllocIndexatorTag(-1);
	{
		TDoorLinks links;
		links.reserve(MOST_DOOR_LINKS);
		for (const bool byPortal : {true, false}) {
			links.clear();
			CollectDoorLinks(*this, links, byPortal);
			FilterByShortest(*this, links);
		}
	}
	FreeIndexatorTag();
}
