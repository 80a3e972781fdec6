#include "game/creatures/player/player.h"

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/render.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/hit_zones.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/objects/items/item_helpers.h"
#include "game/physics/forces/telekinetic_storm.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/base/physic_pool.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/limits.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_manager.h"

static constexpr f32 FIELD_RADIUS = 10000, FIELD_INNER = 2000, FIELD_KICK = 2000; // at full energy
static constexpr u32 VISIBLE_POINTS = 0x9F;                                       // everything but the legs

CPlayer::CPlayer() : m_fScanItemRayLength(game_scan_item_ray_length.Float()) {
	for (UserCmd& command : m_UserCmds) {
		command = {};
		command.word = 0xFFFFFFFF;
	}
	m_dwType = ET_PLAYER;
	m_nParty = EAP_PLAYER;
	m_fMaxHealth = GetPlayerMaxHealth();
	dwFlags |= EF_TWO_CHANNELS | EF_NO_MODEL_BOX;
	m_dwVisibilityPoints = VISIBLE_POINTS;
	m_fFlameDamageLimit = game_cfg_player_fire_absorbed_damage.Float();
	m_Contact.SetPlayerOwner(this);
	m_pShadow = MakeObject<CMonsterShadow>(TAG_LEVEL);
	if (m_pShadow) {
		m_pShadow->m_bCanClimb = true;
	}

	m_bPlaysAlone = !g_gamemode;
	m_EmotionSystem.m_pPlayer = this;
	m_RPGStats.m_pOwner = this;
	const f32 energy = m_EmotionStatus.m_nMaxPsychicEnergy;
	m_EmotionSystem.m_fFactorKick = FIELD_KICK / energy;
	m_EmotionSystem.m_fFactorMaxRadius = FIELD_RADIUS / energy;
	m_EmotionSystem.m_fFactorMinRadius = FIELD_INNER / energy;

	m_Sway.m_fStart = GetGameMoment();
	m_QuickKnife.m_pOwner = m_QuickGrenades.m_pOwner = this;
	ReadQuickWeapons();
	ClearAnimations();
	if (g_gamemode) {
		SetTexBits(Random());
	}
	for (i32 grenade : {EWI_GRENADE_M39, EWI_MOLOTOV, EWI_GRENADE_STUN}) {
		if (g_pWeaponMgr) {
			g_pWeaponMgr->PrecacheWeaponModels(grenade);
		}
	}
}

CPlayer::~CPlayer() {
	FreeRagdolls();
	LeaveCarriedState();
	RestoreShockTimes();
}

// --- Settings

void CPlayer::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	CMonster::ReadPropertiesFromScript(settings, object);
	if (g_gamemode) {
		PrecacheAttachments();
	}
}

void CPlayer::RunInitServer(const TShortString& modelName) {
	ClearAnimations();
	if (g_gamemode) {
		DeleteObject(m_pHitZones);
		m_pHitZones = MakeObject<CHitZoneSet>(TAG_LEVEL);
		if (m_pHitZones) {
			m_pHitZones->m_pOwner = this;
		}
		CMonster::RunInitServer(modelName);
		PrecacheAttachments();
	} else {
		TShortString model;
		model.Set(game_cfg_single_playermodel.Text());
		CMonster::RunInitServer(model);
	}
	FindAnimations();
}

void CPlayer::InitModelTags() {
	CMonster::InitModelTags();
	if (m_pModel) {
		SetControllerTag(1, m_pModel->FindTag("Bip01_Spine1"));
	}
}

// Makes sure that the pools have room for everything the player may lose on his way.
void CPlayer::PrecacheAttachments() {
	ParseAttachedItems();
	CPhysicPool* pool = GetPhysicPool();
	for (i32 slot = 0; m_pModel && slot < eAttSlotTotal; slot++) {
		const char* item = m_pModel->GetSlotItem(GetItemSlotName(slot));
		if (!item || !g_pWeaponMgr) {
			continue;
		}
		g_pWeaponMgr->PrecacheWeapon(item);
		const i32 type = pool ? pool->FindType(GetItemsTableEntryModel(item), ET_PHYSICITEM | ET_PHYSICFETISH) : NO_PHYSIC_POOL;
		if (type != NO_PHYSIC_POOL) {
			pool->CheckPool(type);
		}
	}
}

void CPlayer::OnRagdollLoaded(const PhysicSystemScript& description, CRagdollPhysic* ragdoll) {
	if (g_gamemode && m_pHitZones) {
		m_pHitZones->Build(description, ragdoll);
	}
}

void CPlayer::BlockSpecialAbilities(bool block) {
	if (block) {
		m_EmotionSystem.EndAllEmotions(); // nobody else would end them
	}
	SetPlayerFlag(PLF_ABILITIES_BLOCKED, block);
}

// --- Boxes, rooms and traces

BBox* CPlayer::GetWorldBox() {
	BBox box = BBoxMoved(*GetLocalBox(), origin + GetWayToGunnersPlace());
	if (m_pHitZones && m_pHitZones->m_nZones > 0) {
		if (m_pHitZones->IsStale()) {
			m_pHitZones->UpdateBounds();
		}
		BBoxAddBox(box, m_pHitZones->m_Bounds);
	}
	return TakeWorldBox(box);
}

static bool IsSeenFromOutside(const CPlayer& player) {
	return player.m_SpectatorCamera.m_bValid && player.m_nCameraMode != PCM_OWN;
}

BBox& CPlayer::GetViewBox(BBox& out) {
	static constexpr QVec3 CAMERA_SIZE = {100, 100, 100};
	if (!IsSeenFromOutside(*this)) {
		return CMonster::GetViewBox(out);
	}
	return out = {m_SpectatorCamera.m_vPosition - CAMERA_SIZE, m_SpectatorCamera.m_vPosition + CAMERA_SIZE};
}

i32 CPlayer::GetRoomNumber() {
	return IsSeenFromOutside(*this) ? m_SpectatorCamera.m_nRoom : room;
}

i32 CPlayer::GetCameraEntity() {
	if (g_pEM->m_nCutsceneCamera != NO_ENTITY) {
		return g_pEM->m_nCutsceneCamera;
	}
	if (m_nCameraEntity.Get()) {
		return m_nCameraEntity.GetIndex();
	}
	// A spectator needs the surroundings of the player he follows.
	return m_nSpectatorTarget.Get() ? m_nSpectatorTarget.GetIndex() : dwNumber;
}

void CPlayer::TraceAgainst(TraceRequest& request) {
	if (g_gamemode && (m_dwState & ESB_DYING)) {
		return; // the body on the ground is his ragdoll, and nobody sees him watch
	}
	if (g_gamemode && m_pHitZones) {
		m_pHitZones->TraceAgainst(request, false);
	} else {
		CEntity::TraceAgainst(request);
	}
}

BBox CPlayer::GetTraceBounds() {
	return g_gamemode && m_pHitZones ? BBoxMoved(*GetLocalBox(), origin) : CEntity::GetTraceBounds();
}

i32 CPlayer::GetHitZoneModFlags(const QVec3& point, i32 zone) {
	return m_pHitZones && m_pHitZones->m_nZones > 0 ? i32(m_pHitZones->GetZoneMask(zone)) : CMonster::GetHitZoneModFlags(point, zone);
}

QMatrix4 CPlayer::GetTagMatrix(i32 tag) {
	QMatrix4 place;
	return CMonster::GetTagMatrix(tag, place, false) ? place : CMonster::GetTagMatrix(tag);
}

// --- Movement and aim

i32 CPlayer::GetMovementFlags() {
	static constexpr f32 MOVES = 100;
	i32 movement = m_dwMonsterFlags & MNF_ON_GROUND ? 0 : PMV_IN_AIR;
	const bool runs = m_dwButtons & UB_RUN;
	if (VectorLength(m_vVelocity) > MOVES) {
		movement |= runs ? PMV_RUNS : PMV_WALKS;
	}
	if ((m_dwMonsterFlags & MNF_DUCKED) && !(movement & PMV_RUNS)) {
		movement |= PMV_DUCKED;
	}
	return movement;
}

// Stays true for a second after he has stopped.
bool CPlayer::IsMoving() {
	static constexpr f32 MOVES = 2500;
	static constexpr u32 AFTERWARDS = 1000;
	QVec3 velocity;
	GetMoveVelocity(velocity);
	const TMoment now = GetGameTime();
	if (VectorLength(velocity) > MOVES) {
		m_nMovingUntil = now + AFTERWARDS;
		return true;
	}
	return m_nMovingUntil > now;
}

void CPlayer::GetViewForward(QVec3& out) const {
	out = AngleForward({-m_fLastPitch, -m_fLastYaw, 0});
}

void CPlayer::GetAimDirection(QVec3& out) {
	CMonster::GetAimDirection(out);
	if (CWeapon* weapon = GetCurrentWeapon()) {
		QVec3 offset, up, side;
		weapon->GetFireOffset(offset);
		AngleVectors({-m_fLastPitch, -m_fLastYaw, 0}, nullptr, &up, &side);
		out = Normalized(out + side * offset.x + up * offset.y);
	}
}

// The origin of a gunner is at the camera of his gun, but he stands behind it. Zero for everybody else.
QVec3 CPlayer::GetWayToGunnersPlace() const {
	CEntity* vehicle = m_nVehicle.Get();
	if (!vehicle || vehicle->m_dwType != ET_TECHNICS || static_cast<CTechnics*>(vehicle)->m_eTechKind != ETK_STATIONARY) {
		return {};
	}
	QMatrix4 place;
	const bool isKnown =
		vehicle->GetTagMatrixByName("monster_offset", place, false) || vehicle->GetTagMatrixByName("mount_tag", place, false);
	return isKnown ? MatrixGetTranslation(place) - origin : QVec3{};
}

void CPlayer::GetOrigin(QVec3& out, i32 point) {
	CMonster::GetOrigin(out, point);
	out += GetWayToGunnersPlace();
}

f32 CPlayer::GetDamageFactor(i32 mod) {
	const f32 factor = CMonster::GetDamageFactor(mod);
	switch (GetPlainMod(mod)) {
	case MOD_GRENADE_M39: return factor * game_cfg_grenade_self_damage_mult.Float();
	case MOD_ROCKET:
	case MOD_ROCKET_SPLASH: return factor * game_cfg_rocket_self_damage_mult.Float();
	default: return factor;
	}
}

void CPlayer::HeadshotBlood(const QVec3& direction, const QVec3& position, u8 kind, i32 attacker) {
	static constexpr f32 SPREAD = 1.0f / 3;
	if (!(m_dwState & ESB_NO_BLOOD) && f32(GetGameMoment()) > m_fNextHeadBlood) {
		m_fNextHeadBlood = f32(GetGameMoment()) + RandomAround(game_player_headshot_timeout.Float() * 0.001f, SPREAD);
		SpawnBlood(direction, position, kind, attacker);
	}
}

// --- The player's own client

void CPlayer::SendCrosshair(i32 id) {
	if (const CWeapon* weapon = GetWeapon(id)) {
		SendToClient(ClientFXRecord(EFX_CROSSHAIR_LINE_LENGTH, i32(std::lround(weapon->m_fCrosshairLineLength))));
	}
}

// --- For developers

void CPlayer::DebugDraw() {
	static constexpr f32 CENTRE = 100;
	static constexpr u32 WHITE = 0xFFFFFFFF, RED = 0xFFFF0000;
	CMonster::DebugDraw();
	if (gm->pRender && m_pStorm && m_pStorm->m_bEnabled) {
		gm->pRender->DrawSphere(&m_pStorm->m_vOrigin, CENTRE, WHITE);
		gm->pRender->DrawSphere(&m_pStorm->m_vOrigin, m_pStorm->m_fRadius, RED);
	}
	if (m_pHitZones) {
		m_pHitZones->DebugDraw();
	}
}
