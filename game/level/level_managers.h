// The managers that live as long as a level.
#pragma once

class CEntityManager;

// For the start of a level: first the managers that don't depend on entities, then those that entities need.
void MakeFirstManagers();
void MakeLevelServices(CEntityManager& em);
// For a saved game: makes everything that the start of a level would have made. Each part then loads itself from the save.
void MakeLoadedManagers(bool hasForceField);
// For the end of a level, after its entities.
void DeleteScriptManagers();
