// Makes entities from physics files of bodies and joints.
#pragma once

#include "engine/types.h"

class CScript;

// Names are relative to the models folder and without extension; the options of the settings may be
// null.
class CPhysicSystem {
public:
	// Bodies that joints hold together.
	static void Spawn(const char* name, i32 room, const QVec3& position, const QEuler& angles, CScript* settings);
	// One construction that breaks into its parts.
	static void SpawnEntities(const char* name, i32 room, const QVec3& position, const QEuler& angles, CScript* settings,
	                          const char* defaultName);
	// Gives the joint entities of the level to the constructions that they hold.
	static void RegisterConstructionJoints();
};
