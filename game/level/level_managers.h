// The managers that live for one level.
#pragma once

class CEntityManager;

// At the start of a level: first what doesn't depend on its entities, then what these need.
void MakeFirstManagers();
void MakeLevelServices(CEntityManager& em);
// For a saved game: what the start of a level would have made, for each part of the save to read itself into.
void MakeLoadedManagers(bool hasForceField);
// At the end of a level, after its entities.
void DeleteScriptManagers();
