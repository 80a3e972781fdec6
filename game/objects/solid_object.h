// What doors and custom objects have in common: a solid model of the level that moves.
#pragma once

#include "game/entities/entity.h"

class CCommonShadow;
class CPhysicGeom;

// The upright box round the model as it is turned now. The model's own upright box is that of its rest.
BBox GetTurnedModelBox(CEntity& entity);
// Whether something of the physics world touched it in this frame or the one before.
bool WasTouchedByPhysic(const CPhysicGeom& contact);

// Makes the shadow, which GetMover answers from then on, if the settings or the default name a template.
void ReadSolidShadow(CEntity& entity, CCommonShadow*& shadow, CScript& settings, const char* defaultTemplate);
void ArchiveSolidShadow(CEntity& entity, CCommonShadow*& shadow, CMedia& media);
// Both together, for the end of the entity.
void DeleteSolidShadow(CCommonShadow*& shadow, CPhysicGeom& contact);
