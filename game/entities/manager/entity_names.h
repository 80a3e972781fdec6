// Finds entities by name. Scripts do that all the time, and the entities lie all over the memory, so a hash of each name is kept in
// one table.
#pragma once

#include <bit>

#include "engine/math/four_floats.h"

class CEntity;

class CEntityNames {
public:
	// Call this when an entity has got another name, or a place in the table of entities.
	void Renew(const CEntity& entity);
	// Calls visit(index) for each place whose entity may have that name, in ascending order, until a call returns false.
	template <class Visit>
	void Walk(const char* name, Visit visit) const {
		const i32 hash = Hash(name);
		for (i32 four = 0; four < FOURS; four++) {
			for (u32 same = GetBits(m_Hashes[four] == hash); same; same &= same - 1) {
				if (!visit(four * 4 + std::countr_zero(same))) {
					return;
				}
			}
		}
	}

private:
	static constexpr i32 FOURS = MAX_ENTITIES / 4 + 1;
	static i32 Hash(const char* text);

	Int4 m_Hashes[FOURS] = {};
};

extern CEntityNames g_EntityNames;
