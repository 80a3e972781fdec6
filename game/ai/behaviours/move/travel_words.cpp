#include "game/ai/behaviours/move/travel_words.h"

#include <cmath>
#include <cstring>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/text/text_tools.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/physic_shadow.h"

static constexpr struct {
	const char* name;
	i32 moveType;
} GAITS[TG_COUNT] = {
	{"auto", EMT_MOVE_RUN},        {"run", EMT_MOVE_RUN},
	{"rerun", EMT_MOVE_RERUN},     {"wary", EMT_MOVE_WARY},
	{"walk", EMT_MOVE_WALK},       {"duck", EMT_MOVE_DUCKED},
	{"runwary", EMT_MOVE_RUNWARY}, {"melee", EMT_MOVE_MELEE},
	{"rush", EMT_MOVE_RUSH},       {"runcrooked", EMT_MOVE_RUNCROOKED},
};

void ReadTravelGait(const CVarsContainer& words, i32 index, const CActor& actor, ETravelGait& gait, u32 first, const char* kind) {
	if (words.count <= index) {
		return;
	}
	u32 found = first;
	while (found < TG_COUNT && std::strcmp(words.GetString(index), GAITS[found].name)) {
		found++;
	}
	if (found < TG_COUNT) {
		gait = ETravelGait(found);
	} else {
		gm->Warning(0, "Error bad %sparameter %s; actor %s", kind, words.GetString(index), actor.GetPrintName());
	}
}

void TakeTravelGait(CActor& actor, ETravelGait gait, i32 automatic) {
	actor.AIC_MoveType(gait == TG_AUTO ? automatic : GAITS[gait].moveType);
	actor.AIC_SetDucked(gait == TG_DUCK);
}

void ReadLookMode(const CVarsContainer& words, i32 index, u32& mode) {
	static constexpr const char* MODES[] = {"glanceauto", "glanceenemy", "glancemove"};
	ReadWord(words.GetString(index), MODES, mode);
}

bool IsNearPathEnd(const CNodePath& path) {
	static constexpr f32 LAST_PART = 0.7f, LAST_STRETCH = 30000;
	const f32 total = path.m_fTotalLength, travelled = path.m_fTravelled;
	return total <= 0.001f || travelled >= LAST_PART * total || total - travelled <= LAST_STRETCH;
}

void TellOfBadWords(const char* text) {
	gm->Warning(0, "%s", text);
	gm->Printf("%s", text);
}

CEntity* FindNamedMarker(const CVarsContainer& words, i32 index) {
	if (words.count <= index) {
		TellOfBadWords("Mark entity name not defined");
		return nullptr;
	}
	CEntity* marker = g_pEM->FindEntityByName(words.GetString(index));
	if (!marker) {
		TellOfBadWords(MakeText("Cant find mark entity by name %s", words.GetString(index)).text);
	}
	return marker;
}

void ReadPlace(const CVarsContainer& words, i32 index, const CActor& actor, QVec3& place) {
	const i32 value = index + 1;
	if (words.count <= value) {
		return;
	}
	if (words.GetInt(index) != 0) {
		place = words.GetVector(value);
	} else if (const CEntity* entity = EqualNoCase(words.GetString(value), "self") ? &actor : FindNamedMarker(words, value)) {
		place = entity->origin;
	}
}

TEntityRef ReadNumberedMarker(const CVarsContainer& words, i32 index) {
	const i32 number = words.count > index ? words.GetInt(index) : NO_ENTITY;
	const CEntity* marker = g_pEM->GetEntityAt(number);
	if (!marker && number != NO_ENTITY) {
		TellOfBadWords(MakeText("Cant find mark entity by ID %d", number).text);
	}
	return TEntityRef(marker);
}

// Whether the marker is above or below him. It may also only hang high above the floor on which he stands.
static bool IsOnOtherFloor(const CActor& actor, const CEntity& marker) {
	static constexpr f32 STOREY = 1900;
	const auto isFar = [&actor](const QVec3& place) { return std::fabs(place.y - actor.origin.y) > STOREY; };
	const TNavNode* node = isFar(marker.origin) && g_pGroundNodes ? g_pGroundNodes->FindNode(marker.origin) : nullptr;
	return node && isFar(node->pos);
}

bool IsAwayFrom(CActor& actor, const CEntity& marker, f32 distance) {
	const CPhysicShadow* body = actor.GetMover();
	const i32 mode = body ? body->m_nMoveMode : i32(MSJM_DEAD);
	return (mode == MSJM_GROUND_MOVING || mode == MSJM_EXACT || mode == MSJM_XZFIXING) &&
	       (LevelDistance(actor.origin, marker.origin) > distance || IsOnOtherFloor(actor, marker));
}
