// Finds the people of a running level, for programs that judge how they behave.
#pragma once

#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/behavior.h"
#include "game/entities/manager/entity_manager.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <string>
#include <vector>

inline bool IsAlive(const CEntity& creature) {
	return creature.m_fHealth > 0 && !(creature.m_dwState & (ESB_DYING | ESB_DELETED)) && !(creature.dwFlags & EF_HIDDEN);
}

inline std::vector<CMonster*> FindCreatures(u32 type) {
	std::vector<CMonster*> found;
	for (CEntity* entity = g_pEM->m_pTypeHead[std::countr_zero(type)]; entity; entity = entity->m_pTypeNext) {
		if (IsAlive(*entity)) {
			found.push_back(static_cast<CMonster*>(entity));
		}
	}
	return found;
}

// The other one in whom he stands, or null.
inline CMonster* FindWhoStandsInside(CMonster& one, const std::vector<CMonster*>& creatures) {
	static constexpr f32 DEPTH = 200;
	const BBox& own = *one.GetLocalBox();
	const auto found = std::find_if(creatures.begin(), creatures.end(), [&](CMonster* other) {
		const QVec3 way = other->origin - one.origin;
		const BBox& box = *other->GetLocalBox();
		const f32 reach = (own.max.x - own.min.x + box.max.x - box.min.x) / 2 - DEPTH;
		return other != &one && std::fabs(way.x) < reach && std::fabs(way.z) < reach && std::fabs(way.y) < 1000;
	});
	return found == creatures.end() ? nullptr : *found;
}

// The behaviours that he runs, from the root down.
inline std::string DescribeBehaviours(const CActor& actor) {
	std::string text;
	for (CBehavior* behaviour = actor.GetRunningBehavior(); behaviour; behaviour = behaviour->m_pSubBehavior) {
		text += text.empty() ? "" : ">";
		text += behaviour->GetName();
	}
	return text.empty() ? "nothing" : text;
}
