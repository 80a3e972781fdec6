#include "game/ai/squads/node_surroundings.h"

#include <algorithm>
#include <iterator>

#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/open_list.h"

static_assert(sizeof(TNodeSurroundings::Cover) == 2 && MAX_NODES < 1 << 14);

// The covers of all places are stored one after the other. When there is no room for another flood, everything starts
// again.
static constexpr i32 MOST_PLACES = 1024;
static constexpr i32 MOST_COVERS = 8 * OPEN_LIST_SIZE;
static TNodeSurroundings g_Places[MOST_PLACES];
static TNodeSurroundings::Cover g_Covers[MOST_COVERS];
static u16 g_PlaceOfNode[MAX_NODES + 1]; // plus 1; 0 for none
static i32 g_nPlaces;
static i32 g_nCovers;

void ForgetNodeSurroundings() {
	std::fill(std::begin(g_PlaceOfNode), std::end(g_PlaceOfNode), u16(0));
	g_nPlaces = g_nCovers = 0;
}

static void CountNode(TNodeSurroundings& place, const TNavNode& node, f32 way) {
	i32 nearest = TNodeStats::BANDS;
	while (nearest > 0 && way <= TNodeStats::BAND_RADIUS[nearest - 1]) {
		TNodeSurroundings::Band& band = place.bands[--nearest];
		band.camps += bool(node.flags & NNF_CAMPER);
		band.flees += bool(node.flags & NNF_FLEE);
		band.doors += bool(node.flags & NNF_DOOR);
		band.ducks += bool(node.flags & NNF_DUCK);
	}
	if ((node.flags & NNF_COVER) && nearest < TNodeStats::BANDS) {
		g_Covers[g_nCovers++] = {u16(node.id), u16(nearest)};
		place.coverCount++;
	}
}

const TNodeSurroundings& GetNodeSurroundings(TNavNode& start) {
	static constexpr f32 RADIUS = TNodeStats::BAND_RADIUS[TNodeStats::BANDS - 1];
	if (const i32 known = g_PlaceOfNode[start.id]) {
		return g_Places[known - 1];
	}
	// A flood gives no more nodes than its queue holds, and the start.
	if (g_nPlaces == MOST_PLACES || MOST_COVERS - g_nCovers <= i32(OPEN_LIST_SIZE)) {
		ForgetNodeSurroundings();
	}
	TNodeSurroundings& place = g_Places[g_nPlaces++];
	g_PlaceOfNode[start.id] = u16(g_nPlaces);
	place = {};
	place.covers = g_Covers + g_nCovers;
	CNodeStorage& ground = *g_pGroundNodes;
	const COpenListUse use;
	ground.FloodRadius(&start, RADIUS, 0);
	for (TNavNode* node = &start; node; node = ground.FloodRadiusNext(RADIUS, 0)) {
		CountNode(place, *node, ground.ways[node->id]);
	}
	return place;
}
