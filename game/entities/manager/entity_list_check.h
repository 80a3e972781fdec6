// Checks the lists of entities that rooms and types keep.
#pragma once

class CEntityManager;

// False when the links of a list contradict each other, lead outside the entity table, or leave out an entity that belongs
// in it. Such a list can't be walked safely.
bool AreEntityListsWhole(const CEntityManager& em);
// Empties all lists without following the links, so that the entities can be deleted in any order.
void ForgetEntityLists(CEntityManager& em);
// Builds the lists of all entities anew.
void RebuildEntityLists(CEntityManager& em);
