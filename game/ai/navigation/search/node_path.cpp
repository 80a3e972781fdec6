#include "game/ai/navigation/search/node_path.h"

#include <algorithm>
#include <string>
#include <utility>

#include "engine/game_import.h"
#include "engine/globals.h"
#include "engine/host_services.h"
#include "engine/math/angles.h"
#include "engine/memory_manager.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_cvars.h"
#include "game/core/text/tokenizer.h"

static constexpr i32 MAX_DEBUG_NODES = 10000;

// --- Visits. A squad without counts left, or with full ones, keeps them as they are.

static void AddVisit(CTAIMaster* owner, i32 node) {
	if (owner && owner->m_NodeUse[node] < 255) {
		owner->m_NodeUse[node]++;
	}
}

static void RemoveVisit(CTAIMaster* owner, i32 node) {
	if (owner && owner->m_NodeUse[node] > 0) {
		owner->m_NodeUse[node]--;
	}
}

void CNodePath::ReleaseVisits() {
	for (i32 i = GetHeading(); m_ppNodes && i < m_nCount; i++) {
		RemoveVisit(m_pOwner, m_ppNodes[i]->id);
	}
	m_pOwner = nullptr;
}

// --- Building

void CNodePath::AllocateNodes(i32 count) {
	m_ppNodes = GetPathRoom(m_nPoolIndex, count);
	std::fill_n(m_ppNodes, count, nullptr);
}

// Whether ai_debugloadpath gives the path instead. A name behind a point is tried only once.
static bool LoadRequestedPath(CNodePath& path, CTAIMaster* owner) {
	const std::string request = ai_debugloadpath.Text();
	if (request.empty()) {
		return false;
	}
	const bool once = request[0] == '.';
	if (once) {
		gm->pConsole->SetVariableString("ai_debugloadpath", "");
	}
	return path.LoadDebug(request.c_str() + once, owner);
}

void CNodePath::Build(i32 goal, CTAIMaster* owner) {
	if (m_ppNodes || LoadRequestedPath(*this, owner)) {
		return;
	}
	const CNodeStorage& ground = *g_pGroundNodes;
	m_pOwner = owner;
	m_nCount = 0;
	for (i32 id = goal; id != NO_NODE; id = ground.searchStates[id].parent) {
		m_nCount++;
	}
	AllocateNodes(m_nCount);
	i32 place = m_nCount;
	for (i32 id = goal; id != NO_NODE; id = ground.searchStates[id].parent) {
		m_ppNodes[--place] = &ground.nodes[id];
		AddVisit(owner, id);
		if (const TNodeSearchState& state = ground.searchStates[id]; state.parent != NO_NODE) {
			m_fTotalLength += ground.nodes[state.parent].links[state.linkIndex].length;
		}
	}
	FindDoorAhead();
}

bool CNodePath::LoadDebug(const char* fileName, CTAIMaster* owner) {
	CScript script;
	if (m_ppNodes || !script.LoadFile(fileName, TAG_LOADING)) {
		return false;
	}
	const i32 listed = script.ReadInt();
	if (listed < 1 || listed > MAX_DEBUG_NODES) {
		return false;
	}
	const CNodeStorage& ground = *g_pGroundNodes;
	AllocateNodes(listed);
	while (m_nCount < listed && !script.AtEnd()) {
		const i32 id = script.ReadInt();
		const TNavNode* previous = m_nCount ? m_ppNodes[m_nCount - 1] : nullptr;
		if (id < 0 || id >= ground.nodeCount || (previous && !previous->FindLink(id))) {
			break;
		}
		m_fTotalLength += previous ? Distance(previous->pos, ground.nodes[id].pos) : 0;
		m_ppNodes[m_nCount++] = &ground.nodes[id];
		AddVisit(owner, id);
	}
	if (m_nCount == 0) {
		m_ppNodes = nullptr;
		return false;
	}
	m_pOwner = owner;
	FindDoorAhead();
	return true;
}

void CNodePath::FindDoorAhead() {
	m_Door = {};
	for (i32 i = GetHeading(); i < m_nCount - 1; i++) {
		const TNavNode& from = *m_ppNodes[i];
		const TNavNode& to = *m_ppNodes[i + 1];
		const TNavLink* link = from.flags & to.flags & NNF_DOOR ? from.FindLink(to.id) : nullptr;
		if (link && (link->flags & NLF_DOOR)) {
			m_Door = TEntityRef::At(link->door);
			return;
		}
	}
}

// --- Walking

TNavNode* CNodePath::Advance() {
	if (m_nCursor >= m_nCount) {
		return nullptr;
	}
	if (m_nCursor > 0) {
		const TNavNode& reached = *m_ppNodes[m_nCursor - 1];
		m_fTravelled += Distance(reached.pos, m_ppNodes[m_nCursor]->pos);
		RemoveVisit(m_pOwner, reached.id);
	}
	FindDoorAhead();
	return m_ppNodes[m_nCursor++];
}

void CNodePath::StraightAheadLength(const QVec3& position) {
	m_fStraightLength = 0;
	const i32 heading = GetHeading();
	if (heading >= m_nCount - 1) {
		return;
	}
	const f32 sharpest = f32(std::cos(ai_speedboostangle.Float() * RADIANS_PER_DEGREE));
	QVec3 direction = Normalized(Horizontal(m_ppNodes[heading]->pos - position));
	for (i32 i = heading; i < m_nCount - 1; i++) {
		const QVec3 way = Horizontal(m_ppNodes[i + 1]->pos - m_ppNodes[i]->pos);
		const QVec3 next = Normalized(way);
		if (sharpest > Dot(direction, next)) {
			return;
		}
		m_fStraightLength += VectorLength(way);
		m_nStraightEnd = i;
		direction = next;
	}
}

// --- Drawing and saving

static constexpr u32 STRAIGHT_COLOUR = 0xFFFFFFFF, TEXT_COLOUR = 0xFF000000;
static constexpr QVec3 STRAIGHT_RAISE = {0, 40, 0};
static constexpr f32 TEXT_RAISE = 500;

void CNodePath::Print(u32 colour) {
	if (!nd_drawpaths || !gm->pRender) {
		return;
	}
	for (i32 i = 0; i < m_nCount - 1; i++) {
		const QVec3 from = m_ppNodes[i]->pos, to = m_ppNodes[i + 1]->pos;
		gm->pRender->DrawLine(&from, &to, colour);
		if (m_nCursor <= i && i <= m_nStraightEnd) {
			const QVec3 raisedFrom = from + STRAIGHT_RAISE, raisedTo = to + STRAIGHT_RAISE;
			gm->pRender->DrawLine(&raisedFrom, &raisedTo, STRAIGHT_COLOUR);
		}
	}
	IScreenText* text = gm->GetHostServices()->pScreenText;
	if (text && m_nCursor > 0 && m_nCursor <= m_nCount) {
		const QVec3& at = m_ppNodes[m_nCursor - 1]->pos;
		text->SetColor(TEXT_COLOUR);
		text->PrintAt3D(at.x, at.y + TEXT_RAISE, at.z, "[%d] %.0f - %.0f - %.0f", m_nCount, m_fStraightLength, m_fTravelled,
		                m_fTotalLength);
	}
}

void CNodePath::Archive(CMedia& media) {
	media.Mark("path_begin");
	u32 count = u32(m_nCount), owner = u32(m_pOwner ? m_pOwner->m_nPoolIndex : -1);
	media.Archive(count);
	media.Archive(m_fTravelled);
	media.Archive(m_fTotalLength);
	media.Archive(m_fStraightLength);
	media.ArchiveLong(m_nCursor);
	ArchiveUnsignedIndex(m_Door, media);
	media.ArchiveLong(m_nStraightEnd);
	media.Archive(owner);
	if (media.saving) {
		for (i32 i = 0; i < m_nCount; i++) {
			u32 id = u32(m_ppNodes[i]->id);
			media.Archive(id);
		}
	} else {
		// The squad has saved its visits itself.
		m_pOwner = GetPooledMaster(i32(owner));
		LoadNodes(media, count);
	}
	media.Mark("path_end");
}

// A path through nodes that the ground graph no longer has is empty.
void CNodePath::LoadNodes(CMedia& media, u32 count) {
	const CNodeStorage& ground = *g_pGroundNodes;
	m_nCount = i32(std::min<u32>(count, MAX_NODES));
	AllocateNodes(m_nCount);
	bool isWhole = m_nCursor >= 0 && u32(m_nCursor) <= count;
	for (u32 i = 0; i < count && !media.failed; i++) {
		u32 id = 0;
		media.Archive(id);
		isWhole = isWhole && i < MAX_NODES && id < u32(ground.nodeCount);
		if (isWhole) {
			m_ppNodes[i] = &ground.nodes[id];
		}
	}
	if (!isWhole || media.failed) {
		m_nCount = m_nCursor = 0;
	}
}
