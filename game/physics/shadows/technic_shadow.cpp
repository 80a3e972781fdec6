#include "game/physics/shadows/technic_shadow.h"

CTechnicShadow::CTechnicShadow() {}
CTechnicShadow::~CTechnicShadow() {}
void CTechnicShadow::Load(CTechnics* vehicle) {}
void CTechnicShadow::UpdateBones() {}
void CTechnicShadow::Archive(CMedia& media) {}
void CTechnicShadow::Update(CEntity* entity, CPhysicGeom* contact) {}
void CTechnicShadow::DestroyPhysic() {}
void CTechnicShadow::DebugDraw() {}
void CTechnicShadow::SetTemplate(const char* name) {}
