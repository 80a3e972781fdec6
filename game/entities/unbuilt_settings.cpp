// Operations that are still to be built; each answers as if the thing were absent.
#include "game/entities/entity.h"
#include "game/entities/entity_manager.h"

constinit const EventTable<CEntity> CEntity::s_Events{};

bool RunModelInitServer(CEvtTarget* target, i32 model) { return false; }
void RunModelInitServerEx(CEvtTarget* target, i32 model, const TAnimChannelState& previous, const TAnimChannelState& current) {}

void CEntity::ReadPropertiesFromScript(CScript* settings, IModel* object) {}
void CEntity::RunInitServer(const TShortString& modelName) {}
i32 CEntity::ReadPhysicShadow(CScript* settings, const char* name) { return 0; }
void CEntity::InitFromScriptTable(const CLuaValue& table) {}
void CEntity::SetPropertyText(const char* text) {}
void CEntity::ReadRoomLinks(CScript* settings) {}
void CEntity::PlaySound(i32 channel, i32 sound) {}
void CEntity::SendEffect(i32 code, i32 value) {}
void CEntity::SetAnim(const char* name, i32 channel) {}
void CEntity::AnimControl(i32 channel, i32 control) {}
void CEntity::SetHidden(bool hide) {}
void CEntity::SetFlags(bool set, u32 bits) {}
void CEntity::SetPosition(const QVec3& position, const QEuler& euler, i32 roomNumber) {}
void CEntity::SetLoopTimer(i32 time) {}
void CEntity::Bleed(const QVec3& direction, const QVec3& position, u8 kind, i32 attacker) {}
void CEntity::SpawnBlood(const QVec3& direction, const QVec3& position, u8 kind, i32 attacker) {}
void CEntity::SpawnBloodPool(const QVec3& position, bool large) {}
void CEntity::EH_Test(CEvent* event) {}
void CEntity::EH_PlaySound(CEvent* event) {}
void CEntity::EH_SetEffect(CEvent* event) {}
void CEntity::EH_PrecacheSound(CEvent* event) {}
void CEntity::EH_BoundBox(CEvent* event) {}
void CEntity::EH_Loopsound(CEvent* event) {}
void CEntity::EH_Mass(CEvent* event) {}
void CEntity::EH_Healths(CEvent* event) {}
void CEntity::EH_Shoot(CEvent* event) {}
void CEntity::EH_SetVariable(CEvent* event) {}
void CEntity::EH_SetEntityName(CEvent* event) {}
void CEntity::EH_AddToDiary(CEvent* event) {}
void CEntity::EH_SetFX(CEvent* event) {}
void CEntity::EH_Hide(CEvent* event) {}
void CEntity::EH_Autorotate(CEvent* event) {}
void CEntity::EH_SetPhysicSurface(CEvent* event) {}
void CEntity::EH_TemplateScript(CEvent* event) {}
void CEntity::EH_Delete(CEvent* event) {}
void CEntity::EH_ShootableEntity(CEvent* event) {}
void CEntity::EH_TeleportPlayerToThis(CEvent* event) {}
void CEntity::EH_Bleed(CEvent* event) {}
void CEntity::EH_Explosion(CEvent* event) {}
void CEntity::EH_SetTexBits(CEvent* event) {}
void CEntity::EH_Pause(CEvent* event) {}
void CEntity::EH_SetAnim(CEvent* event) {}
void CEntity::EH_SetPosition(CEvent* event) {}
void CEntity::EH_SetUpdateInterval(CEvent* event) {}
void CEntity::EH_Solid(CEvent* event) {}
void CEntity::EH_MsgToLastActivator(CEvent* event) {}
void CEntity::EH_RadioToLastActivator(CEvent* event) {}
void CEntity::EH_Effect(CEvent* event) {}
void CEntity::EH_CastEffect(CEvent* event) {}
void CEntity::EH_CastEffectTag(CEvent* event) {}
void CEntity::EH_Unfreeze(CEvent* event) {}
void CEntity::EH_StopEffect(CEvent* event) {}
void CEntity::EH_LinkEntity(CEvent* event) {}
void CEntity::EH_HitEffect(CEvent* event) {}
void CEntity::EH_Teleport(CEvent* event) {}
void CEntity::EH_LuaEventUse(CEvent* event) {}
void CEntity::EH_SpawnBloodPool(CEvent* event) {}
void CEntity::EH_RemoveMarks(CEvent* event) {}
void CEntity::EH_StopSpawnParticles(CEvent* event) {}
void CEntity::EH_AlwaysBlink(CEvent* event) {}
void CEntity::EH_SpawnTorpedo(CEvent* event) {}
void CEntity::EH_ChangeModel(CEvent* event) {}
void CEntity::EH_SetLuaSM(CEvent* event) {}
void CEntity::EH_SendLuaSMEvent(CEvent* event) {}
void CEntity::EH_NoRender(CEvent* event) {}
void CEntity::EH_DipictInHUD(CEvent* event) {}
void CEntity::EH_EnableShadow(CEvent* event) {}
bool CEntityManager::ExecuteTemplateScript(CEntity* entity, CEvent* event) { return false; }
