// What an entity is: how it is made and deleted, its names and words, and the default answers of the base class.
#include "game/entities/entity.h"

#include <algorithm>
#include <cfloat>
#include <cstring>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/quaternion.h"
#include "engine/model.h"
#include "engine/text.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/hit_zones.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/manager/entity_names.h"
#include "game/entities/script_vars.h"
#include "game/entities/tag_array.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/shadows/physic_shadow.h"
#include "game/weapons/limits.h"

// Deleted entities stay in the pass until it removes them.
static constexpr i32 AWAKE_UNTIL_REMOVED = 10001000;

CEntity::CEntity() {
	m_dwLastUpdate = GetGameTime();
	m_vProbePoint = {FLT_MAX, FLT_MAX, FLT_MAX};
	for (TAnimChannelState& pushed : m_PushedChannels) {
		pushed.animation = 0xFFFFFFFF;
	}
	// Makes room for the stamps of all clients.
	SetClientStamp(g_gamemode ? std::max(sv_maxclients.Int(), 1) - 1 : 0, -1);
}

CEntity::~CEntity() {
	if (g_pEM && (m_dwState2 & ESB2_IN_HUD)) {
		const ClientFXRecord effect = ClientFXRecord(EFX_PLAYER_DELETE_ALARM).SetEntity(dwNumber);
		g_pEM->SendLasting({LFX_PICTURE, GetRef(), 0, effect}, true);
	}
	if (g_pEM) {
		g_pEM->UnregisterEntity(this);
	}
	ReleaseModel();
	FreeClientStamps();
	TaggedDelete(m_pszName);
	TaggedDelete(m_pszPropertyText);
	DeleteObject(m_pTags);
	DeleteObject(m_pVars);
}

void CEntity::Delete() {
	m_dwState |= ESB_DELETED;
	g_pEM->WakeEntity(this, AWAKE_UNTIL_REMOVED);
}

void CEntity::PrepareDelete() {
	g_pEM->UnlinkFromRoomLists(this);
}

void CEntity::PrepareRemoval() {
	g_pEM->UnlinkFromRoomLists(this);
	if (!(dwFlags & EF_NOT_SOLID)) {
		CPhysic::WakeAround(*GetWorldBoxCached()); // objects asleep on it must fall, also when it was hidden just before
	}
}

// --- Events and scripts

void CEntity::DebugPrintf(const char* format, ...) {
	char text[1024];
	va_list arguments;
	va_start(arguments, format);
	FormatTextV(text, sizeof text, format, arguments);
	va_end(arguments);
	gm->Printf("%s(%d) : %s", GetPrintName(), dwNumber, text);
}

void CEntity::ReadTriggerLink(CScript* script) {
	g_pEM->AddTriggerPair(dwNumber, script->ReadInt(), 0);
}

void CEntity::SetTriggered(CEntity* by, bool triggered) {
	SetBits(m_dwState, ESB_TRIGGERED, triggered);
}

// --- Names and numbers

void CEntity::SetName(const char* name, bool flag) {
	AssignOwnedText(m_pszName, name && *name ? name : nullptr, TAG_LEVEL);
	g_EntityNames.Renew(*this);
}

const char* CEntity::GetRoomName() {
	return room >= 0 && room < MAX_ROOMS ? g_pEM->m_Rooms[room].GetName() : "";
}

i32 CEntity::GetClientNum() const {
	return m_pClientRecord ? m_pClientRecord->clientNumber : NO_CLIENT;
}

// Also for a client beyond those that the server was set up for.
bool CEntity::MakeClientStamps(i32 count) {
	i32* stamps =
		count <= i32(std::size(m_OwnStamps)) ? m_OwnStamps : static_cast<i32*>(TaggedNew(sizeof(i32) * size_t(count), TAG_PERMANENT));
	if (!stamps) {
		return false;
	}
	if (stamps != m_pClientStamps) {
		std::copy_n(m_pClientStamps, m_nClientStamps, stamps);
		FreeClientStamps();
		m_pClientStamps = stamps;
	}
	std::fill(stamps + m_nClientStamps, stamps + count, -1);
	m_nClientStamps = count;
	return true;
}

void CEntity::FreeClientStamps() {
	if (m_pClientStamps != m_OwnStamps) {
		TaggedDelete(m_pClientStamps);
	}
}

// --- Placing and appearance

void CEntity::SetOrigin(const QVec3& position) {
	const QVec3 previous = std::exchange(origin, position);
	// Tags and bones must move along at once. Otherwise the box would reach from the old place to the new one and touch
	// everything in between.
	m_nTagStamp = -1;
	if (m_pTags) {
		m_pTags->Move(position - previous);
	}
	const CMonster* creature = GetMonster();
	if (creature && creature->m_pHitZones) {
		creature->m_pHitZones->m_nFrame = -1;
	}
	GetCenter(m_vProbePoint);
	DropWorldBox();
	TestRoomBox(previous);
	if (CPhysicShadow* mover = GetMover()) {
		mover->SetPosition(this, origin, {});
	}
}

static bool IsController(i32 controller) {
	if (controller == 0 || controller == 1) {
		return true;
	}
	gm->Printf("! CEntity::SetControllerTag : Incorrect bone controller index %d", controller);
	return false;
}

void CEntity::SetControllerTag(i32 controller, i32 tag) {
	if (IsController(controller)) {
		nBoneController[controller] = tag;
	}
}

void CEntity::SetControllerAngles(i32 controller, f32 a, f32 b, f32 c) {
	if (!IsController(controller)) {
		return;
	}
	aBoneController[controller] = {a, b, c};
	const QQuaternion turn = AnglesToQuaternion({a, b, c});
	f32* kept = m_qBoneController[controller];
	kept[0] = turn.x;
	kept[1] = turn.y;
	kept[2] = turn.z;
	kept[3] = turn.w;
	m_nTagStamp = -1;
}

void CEntity::SetTexBits(i32 bits) {
	dwRenderFlags = (dwRenderFlags & ~ERF_TEXTURE_MASK) | (u32(bits) << ERF_TEXTURE_SHIFT & ERF_TEXTURE_MASK);
}

i32 CEntity::GetModelId() {
	return m_pModel ? m_pModel->GetId() : -1;
}

// --- What only some kinds of entities can do

void CEntity::Drive(const void* command) {
	gm->Warning(0, "Only technics could be driven");
}

void CEntity::Mount(i32 driver) {
	gm->Warning(0, "Only technics could be mounted");
}

void CEntity::Dismount() {
	gm->Warning(0, "Only technics could be dismounted");
}

void CEntity::ResetVehicle() {
	gm->Warning(0, "Only technics could be reseted");
}

void CEntity::GetWeaponHudInfo(TWeaponStatusRecord* out) {
	memset(static_cast<void*>(out), 0, sizeof *out);
}

f32 CEntity::GetDamageTakenCoeff() {
	return GetPlayerDamageTakenCoeff();
}

void CEntity::GetForward(QVec3& out) {
	out = AngleForward(angles);
}

void CEntity::GetAttackStartPosition(QVec3& out) {
	GetTagPos(out, "tag_fire1", false);
}

i32 CEntity::AddLinkedToFramePass() {
	CEntity* owner = m_Owner.Get();
	return owner ? g_pEM->AddToFramePass(owner) : 0;
}

void CEntity::AddGameItem(const char* item) {
	gm->Printf("Error !, attemping to add entity to entity, bat entity has't CPlayerState.");
	gm->Printf("CEntity(\"%s\")::AddGameItem( %s )", GetPrintName(), item);
}

void CEntity::RemoveGameItem(const char* item) {
	gm->Printf("Error !, attemping to add entity to entity, bat entity has't CPlayerState.");
	gm->Printf("CEntity(\"%s\")::RemoveGameItem( %s )", GetPrintName(), item);
}

bool CEntity::HasGameItem(const char* item) {
	gm->Printf("Error !, requesting info about item, from entity, that has no CPlayerState.");
	gm->Printf("CEntity::HasGameItem( %s )", item);
	return false;
}

void CEntity::ActivateGameItem(const char* item) {
	gm->Printf("Error !, an attempt to activate item, from entity, that has no CPlayerState.");
	gm->Printf("CEntity::ActivateItem( %s )", item);
}

void CEntity::DeActivateGameItem(const char* item) {
	gm->Printf("Error !, an attempt to deactivate item, from entity, that has no CPlayerState.");
	gm->Printf("CEntity::DeActivateItem( %s )", item);
}
