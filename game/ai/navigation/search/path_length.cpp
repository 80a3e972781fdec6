#include "game/ai/navigation/search/path_length.h"

#include "game/ai/navigation/search/goal_criteria.h"

template <class TCriterion>
static f32 FindLength(TNodeSearch<TCriterion>& search, TNavNode* start, TNavNode* goal, u32 forbiddenLinks) {
	search.m_wOptions |= NSO_LENGTH_ONLY;
	search.m_wForbiddenLinks = u16(forbiddenLinks & ~NLF_LOCKED);
	search.m_pStartNode = start;
	search.m_pGoalNode = goal;
	search.Search(nullptr);
	return search.m_fResultLength;
}

f32 PathLength(TNavNode* start, TNavNode* goal, bool allowFakeLinks) {
	TNodeSearch<TNodeMovement> search;
	return FindLength(search, start, goal, allowFakeLinks ? 0 : NLF_FAKE);
}

f32 PathLengthToPosition(const QVec3& from, const QVec3& to, bool allowFakeLinks) {
	return g_pGroundNodes ? PathLength(g_pGroundNodes->FindNode(from), g_pGroundNodes->FindNode(to), allowFakeLinks) : -1;
}

f32 PathLengthLimited(TNavNode* start, TNavNode* goal, f32 limit, bool allowFakeLinks) {
	TNodeSearch<TPathLengthMovement> search;
	search.m_fLimit = limit;
	return FindLength(search, start, goal, allowFakeLinks ? 0 : NLF_FAKE);
}

f32 PathLengthLimitedFlags(TNavNode* start, TNavNode* goal, f32 limit, u32 forbiddenLinks) {
	TNodeSearch<TPathLengthMovement> search;
	search.m_fLimit = limit;
	return FindLength(search, start, goal, NLF_FAKE | forbiddenLinks);
}
