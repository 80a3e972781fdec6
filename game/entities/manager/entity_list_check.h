// The lists in which entities stand: those of their rooms, and those of their types.
#pragma once

class CEntityManager;

// False when the links of some list contradict each other, lead outside of the entity table, or leave
// out somebody who should stand in it. Such lists can't be walked.
bool AreEntityListsWhole(const CEntityManager& em);
// Empties all lists without looking at the links, so that the entities can be deleted in any order.
void ForgetEntityLists(CEntityManager& em);
// Puts the entities into their lists anew.
void RebuildEntityLists(CEntityManager& em);
