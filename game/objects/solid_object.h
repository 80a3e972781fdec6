// The common part of doors and custom objects: a solid model of the level that can move.
#pragma once

#include "game/entities/entity.h"

class CCommonShadow;
class CPhysicGeom;

// The upright box around the model as it is turned now. The model's own upright box belongs to its rest position.
BBox GetTurnedModelBox(CEntity& entity);
// Whether something of the physics world has touched it in this frame or the last one.
bool WasTouchedByPhysic(const CPhysicGeom& contact);

// Makes the shadow if the settings or the default name a template. GetMover then returns it.
void ReadSolidShadow(CEntity& entity, CCommonShadow*& shadow, CScript& settings, const char* defaultTemplate);
void ArchiveSolidShadow(CEntity& entity, CCommonShadow*& shadow, CMedia& media);
// Deletes both, at the end of the entity.
void DeleteSolidShadow(CCommonShadow*& shadow, CPhysicGeom& contact);
