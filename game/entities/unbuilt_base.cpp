// Operations that are still to be built; each answers as if the thing were absent.
#include "game/entities/entity.h"
#include "game/entities/entity_manager.h"
#include "game/entities/script_vars.h"
#include "game/entities/tag_array.h"

CEntity::CEntity() {}
CEntity::~CEntity() {}
// The event is neither kept nor freed here, whatever keep says, so it remains the caller's.
bool CEntity::ProcessEvent(CEvent* event, bool keep) { return false; }
// The arguments are still evaluated at the call, so their side effects happen although nothing is
// formatted.
void CEntity::DebugPrintf(const char* format, ...) {}
void CEntity::ReadTriggerLink(CScript* script) {}
void CEntity::FollowLink() {}
void CEntity::SetOrigin(const QVec3& position) {}
void CEntity::SetName(const char* name, bool flag) {}
void CEntity::SetControllerTag(i32 controller, i32 tag) {}
void CEntity::SetControllerAngles(i32 controller, f32 a, f32 b, f32 c) {}
void CEntity::PrepareDelete() {}
void CEntity::PrepareRemoval() {}
// Null for every slot, so check the result before using the item.
CEntity* CEntity::DropAttachedItem(i32 slot) { return nullptr; }
void CEntity::Drive(const void* command) {}
void CEntity::Mount(i32 driver) {}
void CEntity::Dismount() {}
void CEntity::ResetVehicle() {}
i32 CEntity::Update() { return 0; }
void CEntity::PostInitialize() {}
void CEntity::DebugDraw() {}
bool CEntity::TestMoveTo(const QVec3& point) { return false; }
i32 CEntity::GetModelId() { return 0; }
// The result refers to the caller's own box, which isn't written. What the caller put in is what
// it gets back, so it has to be filled beforehand.
BBox& CEntity::GetViewBox(BBox& out) { return out; }
// Null here, so a caller must test the pointer before it reads the box.
BBox* CEntity::GetWorldBox() { return nullptr; }
void CEntity::GetWeaponHudInfo(TWeaponStatusRecord* out) {}
// As a factor this cancels the whole amount: 50 * 0 is 0.
f32 CEntity::GetDamageTakenCoeff() { return 0; }
// Nothing is written and nothing is returned to tell so. Give the vector a value before the call;
// the same holds for the next two methods.
void CEntity::GetCenter(QVec3& out) {}
void CEntity::GetForward(QVec3& out) {}
void CEntity::GetAttackStartPosition(QVec3& out) {}
// The matrix stays as it was, so read it only after a true result.
bool CEntity::GetTagMatrix(i32 tag, QMatrix4& out, bool fromModel) { return false; }
bool CEntity::GetTagMatrixByName(const char* tag, QMatrix4& out, bool fromModel) { return false; }
i32 CEntity::AddLinkedToFramePass() { return 0; }
void CEntity::SetTriggered(CEntity* by, bool triggered) {}
CNode* CEntity::GetNearestNode() { return nullptr; }
void CEntity::PreUpdate() {}
bool CEntity::SetLoopSound(const char* name) { return false; }
void CEntity::AddGameItem(const char* item) {}
void CEntity::RemoveGameItem(const char* item) {}
bool CEntity::HasGameItem(const char* item) { return false; }
void CEntity::ActivateGameItem(const char* item) {}
void CEntity::DeActivateGameItem(const char* item) {}
bool CEntity::IsGameItemActive(const char* item) { return false; }
// This is a null pointer and not an empty text, so it must not go straight into a string function.
const char*CEntity::GetStateMachineName() { return nullptr; }
i32 CEntity::SetStateMachine(const char* scriptName) { return 0; }
void CEntity::Delete() {}
void CEntity::StampDeleteTime() {}
const char*CEntity::GetRoomName() { return nullptr; }
i32 CEntity::GetClientNum() const { return 0; }
void CEntity::SetTexBits(i32 bits) {}
// The array isn't written either, so its elements mean nothing after a result of 0.
i32 CEntity::GetRoomFlags(i32* rooms, bool locatedIn) { return 0; }
bool CEntity::SetRoomFlags(const i32* rooms, i32 count, bool locatedIn) { return false; }
bool CEntity::SetRoomViewFlags(const char* words, bool locatedIn, bool clearFirst) { return false; }
const char*CEntity::GetRoomListText(bool locatedIn) { return nullptr; }
i32 CEntity::TraceFromCenter(const QVec3& end) { return 0; }
void CEntity::UpdateRoom(const QVec3& previousOrigin) {}
void CEntity::UpdateAnimStates(bool copy) {}
void CEntity::PostAnimationEvents() {}
void CEntity::UpdateMoveSignal(bool toAI) {}
void CEntity::TouchTriggers(const BBox& oldBox, const BBox& newBox) {}
void CEntity::TouchTriggersStatic() {}
void CEntity::InitTagArray() {}
void CEntity::GetTagPos(QVec3& out, const char* tag, bool fromModel) {}
void CEntity::GetTagOrient(QEuler& out, const char* tag, bool fromModel) {}
CEntity* CEntity::UpdateOwnerChain() { return nullptr; }
void CEntity::ReadModelParts() {}
i32 CEntity::GetModelCount() { return 0; }
const char*CEntity::GetModelNameOf(i32 animation) { return nullptr; }
i32 CEntity::GetModelIndex() { return 0; }
const char*CEntity::GetModelName() { return nullptr; }
// The index isn't looked at, so a test such as distance < 100 passes for any entity, even for an
// invalid index.
f32 CEntity::GetDistanceTo(i32 entityIndex) { return 0; }
void CEntity::OccupyNodes() {}
f32 CEntity::GetDirAngle(i32 target, f32 yawOffset) { return 0; }
// False even with trace set; no trace is run.
bool CEntity::IsLookOn(i32 target, i32 angle, i32 distance, bool trace) { return false; }
bool CEntity::IsTracedTo(i32 target, f32 maxDistance, f32 halfSize) { return false; }
CScriptVars::CScriptVars() {}
CScriptVars::~CScriptVars() {}
bool CScriptVars::IsSlotUsed(i32 index) const { return false; }
// Null for every name, also for one that was just passed to SetInteger or SetText, since neither
// stores anything.
CScriptVars::Record* CScriptVars::Find(const char* name) { return nullptr; }
void CScriptVars::SetInteger(const char* name, i32 value) {}
void CScriptVars::SetText(const char* name, const char* value) {}
// Adds no record and can return null, so callers have to check it just as they do with Find.
CScriptVars::Record* CScriptVars::FindOrAdd(const char* name) { return nullptr; }
void CTagArray::Init(i32 boneCount, i32 tagCount) {}
void CTagArray::Clear() {}
