// The settings of a gun: lines of its model and its level object. Each line is an event whose first argument is the
// keyword.
#include <cfloat>
#include <cstring>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/model.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/core/events/event_names.h"
#include "game/core/game_clock.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/script_cache.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/vehicles/technics.h"
#include "game/effects/sound_cache.h"
#include "game/entities/event_arguments.h"
#include "game/physics/shadows/technic_shadow.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_manager.h"

const EventTable<CTechnics> CTechnics::s_Events = {
	{ET_ManualControl, &CTechnics::EH_Ignored},
	{ET_ForceMove, &CTechnics::EH_Ignored},
	{ET_Side, &CTechnics::EH_Side},
	{ET_VehicleType, &CTechnics::EH_VehicleType},
	{ET_VehicleDriverOffset, &CTechnics::EH_VehicleDriverOffset},
	{ET_VehicleCameraOffset, &CTechnics::EH_VehicleCameraOffset},
	{ET_VehicleLRBounds, &CTechnics::EH_VehicleLRBounds},
	{ET_VehicleUDBounds, &CTechnics::EH_VehicleUDBounds},
	{ET_VehicleWeapon, &CTechnics::EH_VehicleWeapon},
	{ET_VehicleAmmo, &CTechnics::EH_VehicleAmmo},
	{ET_VehicleHidesCrew, &CTechnics::EH_VehicleHidesCrew},
	{ET_VehiclePhysParms, &CTechnics::EH_VehiclePhysParms},
	{ET_VehicleMountDistance, &CTechnics::EH_VehicleMountDistance},
	{ET_VehicleLRBone, &CTechnics::EH_VehicleLRBone},
	{ET_VehicleUDBone, &CTechnics::EH_VehicleUDBone},
	{ET_VehicleIgnoreCollisions, &CTechnics::EH_VehicleIgnoreCollisions},
	{ET_VehicleUDInvert, &CTechnics::EH_VehicleUDInvert},
	{ET_VehicleCameraSmoothTime, &CTechnics::EH_VehicleCameraSmoothTime},
	{ET_VehicleDontShowUD, &CTechnics::EH_VehicleDontShowUD},
	{ET_VehicleRotateDriverXZ, &CTechnics::EH_VehicleRotateDriverXZ},
	{ET_InflictDamage, &CTechnics::EH_InflictDamage},
	{ET_DamageModel, &CTechnics::EH_DamageModel},
	{ET_ForceTarget, &CTechnics::EH_ForceTarget},
	{ET_DamageParms, &CTechnics::EH_DamageParms},
	{ET_LoadPhysicFile, &CTechnics::EH_LoadPhysicFile},
	{ET_WeaponProfile, &CTechnics::EH_WeaponProfile},
	{ET_Hide, &CTechnics::EH_Hide},
	{ET_PlaySound, &CTechnics::EH_PlaySound},
	{ET_NotUseMetalMark, &CTechnics::EH_NotUseMetalMark},
	{ET_PhysicControlTouchScanners, &CTechnics::EH_PhysicControlTouchScanners},
	{ET_ScriptActorTurn, &CTechnics::EH_ScriptActorTurn},
};

// --- The whole of them

void CTechnics::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	if (g_pAIManager) {
		g_pAIManager->RegisterMonster(this);
	}
	SetPhysicSurface(0);
	CMonster::ReadPropertiesFromScript(settings, object);
	m_LocalBox = localBox;
	DropWorldBox();
	UpdateAbsoluteBounds();
	BindBones();
	ParseAttachedItems();
	if (!m_pTechnicShadow) {
		m_pTechnicShadow = MakeObject<CTechnicShadow>(TAG_LEVEL);
	}
	if (m_pTechnicShadow) {
		m_pTechnicShadow->Load(this);
	}
	UpdateFireDirection();
	SetTechFlag(TEF_TOUCHES, settings->FindKeyword("touch_scanner", true) || Has(TEF_TOUCHES));
	LockLinks();
	MeasureBarrel();
	LoadNeutralProfile();
	SetTechFlag(TEF_NO_SHOOT_ANIMATION, !m_pModel || m_pModel->FindAnimation("shoot") == -1);
	QVec3 seat;
	m_fDriverSideOfs = GetSeat(seat, false) ? origin.y - seat.y : 0;
	SetTechFlag(TEF_NO_DAMAGE, settings->FindKeyword("not_inflict_damage", true));
}

void CTechnics::BindBones() {
	if (!m_pModel) {
		return;
	}
	const i32 spine = m_pModel->FindTag("Bip01_Spine1");
	for (i32 controller = 0; controller < 2; controller++) {
		if (!Has(controller ? TEF_UD_BONE_NAMED : TEF_LR_BONE_NAMED)) {
			SetControllerTag(controller, spine);
		}
		SetControllerAngles(controller, 0, 0, 0);
	}
	PreUpdate();
}

// The distance between the line and an axis: the part of the way that is perpendicular to both the axis and the barrel.
static f32 GetBarrelOffset(const QVec3& way, const QVec3& axis, f32 angle) {
	const QVec3 beside = way - axis * Dot(way, axis);
	return VectorLength(beside) * f32(std::sin(angle * RADIANS_PER_DEGREE));
}

// Measures where the barrel points at rest, and its distance from the bones that turn it.
void CTechnics::MeasureBarrel() {
	QVec3 aim;
	GetAimDirection(aim);
	m_fAimYawOffset = WrapDegreesSigned(VectorYaw(aim) - angles.heading);
	m_fAimPitchOffset = VectorPitch(aim) - angles.elevation;

	const QVec3 muzzle = GetAttackOrigin();
	QMatrix4 bone;
	if (CEntity::GetTagMatrix(nBoneController[1], bone, false)) {
		const QVec3 place = MatrixGetTranslation(bone), way = muzzle - place;
		m_fUDBarrelOfs =
			GetBarrelOffset(way, Normalized(Matrix3FromMatrix4(bone).rows[1]), VectorPitch(way) - m_fAimPitchOffset - angles.elevation);
		m_vUDBoneOfs = place - origin;
	}
	if (CEntity::GetTagMatrix(nBoneController[0], bone, false)) {
		const QVec3 place = MatrixGetTranslation(bone), way = muzzle - place;
		m_fLRBarrelOfs =
			GetBarrelOffset(way, Normalized(Matrix3FromMatrix4(bone).rows[0]), VectorYaw(way) - m_fAimYawOffset - angles.heading);
		m_vLRBoneOfs = place - origin;
	}
}

// --- Kind, movement and looks

// Checks for the keyword and that many values.
static bool HasValues(const CTechnics& vehicle, const CEvent& event, i32 values, const char* eventName) {
	return HasArguments(vehicle, event, values + 1, eventName);
}

void CTechnics::EH_VehicleType(CEvent* event) {
	const char* type = event->args.GetString(1);
	if (!std::strcmp(type, "stationary")) {
		m_eTechKind = ETK_STATIONARY;
	} else if (!std::strcmp(type, "vehicle")) {
		m_eTechKind = ETK_VEHICLE;
	}
}

// These two have been replaced by tags of the model.
void CTechnics::EH_VehicleDriverOffset(CEvent* event) {
	HasValues(*this, *event, 1, "ET_VehicleDriverOffset");
}

void CTechnics::EH_VehicleCameraOffset(CEvent* event) {
	HasValues(*this, *event, 1, "ET_VehicleCameraOffset");
}

void CTechnics::EH_VehicleLRBounds(CEvent* event) {
	static constexpr f32 ALL_ROUND = 179.99989f;
	if (HasValues(*this, *event, 2, "ET_VehicleLRBounds")) {
		const f32 low = event->args.GetFloat(1), high = event->args.GetFloat(2);
		m_fLRMin = high > low ? low : -ALL_ROUND;
		m_fLRMax = high > low ? high : ALL_ROUND;
		UpdateAbsoluteBounds();
	}
}

void CTechnics::EH_VehicleUDBounds(CEvent* event) {
	if (HasValues(*this, *event, 2, "ET_VehicleUDBounds")) {
		m_fUDMin = event->args.GetFloat(1);
		m_fUDMax = event->args.GetFloat(2);
		UpdateAbsoluteBounds();
	}
}

void CTechnics::EH_VehicleHidesCrew(CEvent* event) {
	if (HasValues(*this, *event, 1, "ET_VehicleHidesCrew")) {
		SetMonsterFlag(MNF_HIDES_CREW, event->args.GetInt(1) != 0);
	}
}

void CTechnics::EH_VehiclePhysParms(CEvent* event) {
	f32* const values[] = {&m_fAimSpeed, &m_fMaxTurnSpeed, &m_fTurnAccelTime, &m_fLaunchDelay, &m_fReloadTime};
	for (i32 i = 0; i < i32(std::size(values)) && i + 1 < event->args.count; i++) {
		*values[i] = event->args.GetFloat(i + 1);
	}
}

void CTechnics::EH_VehicleMountDistance(CEvent* event) {
	if (HasValues(*this, *event, 1, "ET_VehicleMountDistance")) {
		const f32 distance = event->args.GetFloat(1);
		m_fMountDistSq = distance * distance;
	}
}

void CTechnics::EH_VehicleLRBone(CEvent* event) {
	if (HasValues(*this, *event, 1, "ET_VehicleLRBone") && m_pModel) {
		SetControllerTag(0, m_pModel->FindTag(event->args.GetString(1)));
		SetTechFlag(TEF_LR_BONE_NAMED, true);
		m_fShownLR = FLT_MAX; // so that the bones are turned again
	}
}

void CTechnics::EH_VehicleUDBone(CEvent* event) {
	if (HasValues(*this, *event, 1, "ET_VehicleUDBone") && m_pModel) {
		SetControllerTag(1, m_pModel->FindTag(event->args.GetString(1)));
		SetTechFlag(TEF_UD_BONE_NAMED, true);
		m_fShownLR = FLT_MAX; // so that the bones are turned again
	}
}

void CTechnics::EH_VehicleCameraSmoothTime(CEvent* event) {
	if (HasValues(*this, *event, 4, "ET_VehicleCameraSmoothTime")) {
		m_ViewFilter.m_nPlaceInterval = event->args.GetInt(1);
		m_ViewFilter.m_nLagInterval = event->args.GetInt(2);
		m_ViewFilter.m_fPlaceWeight = event->args.GetFloat(3);
		m_ViewFilter.m_fLagWeight = event->args.GetFloat(4);
	}
}

void CTechnics::EH_Side(CEvent* event) {
	if (event->args.count < 2) {
		gm->Error(1, "Incorrect arguments count in Technic setting 'Side'");
		return;
	}
	m_uSide = GetPartyByName(event->args.GetString(1));
	if (m_uSide == EAP_UNKNOWN) {
		gm->Error(1, "Incorrect value in Actor setting 'Side'");
	} else {
		m_nParty = u32(m_uSide);
	}
}

void CTechnics::EH_LoadPhysicFile(CEvent* event) {
	if (event->args.count < 2) {
		gm->Error(1, "Incorrect arguments count in Physic setting 'LoadPhysicFile'");
		return;
	}
	m_PhysicFile.Set(event->args.GetString(1));
}

void CTechnics::EH_PlaySound(CEvent* event) {
	static constexpr i32 CHANNEL = 1;
	const i32 sound = g_CommonSoundCache.Precache(event->args.GetString(2));
	CEntity* source = GetDriver();
	(source ? source : this)->PlaySound(CHANNEL, sound);
}

// In a line of settings the keyword comes first. It counts as 0 when something follows.
void CTechnics::EH_NotUseMetalMark(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (args.count == 0 || (args.count == 1 && !std::strcmp(args.GetString(0), g_pEventNames->GetEventName(ET_NotUseMetalMark)))) {
		SetTechFlag(TEF_NO_METAL_MARKS, true);
	} else if (args.GetInt(0) == 0) {
		SetTechFlag(TEF_NO_METAL_MARKS, false);
	}
}

void CTechnics::EH_PhysicControlTouchScanners(CEvent* event) {
	const bool on = event->args.count > 1 && event->args.GetInt(1) != 0;
	SetTechFlag(TEF_TOUCHES, on);
	if (!on) {
		m_LinkLocker.Unlock();
	}
}

// Keeps the barrel in its direction as long as the event is repeated.
void CTechnics::EH_ScriptActorTurn(CEvent* event) {
	m_uLookUntil = GetGameTime() + 1;
}

// --- The weapon

void CTechnics::EH_VehicleWeapon(CEvent* event) {
	static constexpr i32 PLENTY = 50000;
	const CVarsContainer& args = event->args;
	if (args.count < 2) {
		HasValues(*this, *event, 1, "ET_VehicleWeapon");
		return;
	}
	const char* name = args.GetString(1);
	const i32 id = g_pWeaponMgr ? g_pWeaponMgr->GetWeaponIdByName(name) : i32(EWI_TOTAL);
	if (id == EWI_TOTAL) {
		gm->Error(2, "Weapon of type \"%s\" can not be added to vicle \"%s\"", name, GetPrintName());
		return;
	}
	if (!CanAddWeapon(id)) {
		gm->Warning(0, "Can't add weapon '%s' for a technic", name);
		return;
	}
	AddWeapon(id, args.count > 2 ? args.GetString(2) : nullptr);
	SelectWeapon(g_pWeaponMgr->GetWeaponSlot(id));
	CWeapon* weapon = GetWeapon(id);
	if (!weapon) {
		return;
	}
	const i32 ammo = weapon->GetAmmoType(EWM_PRIMARY);
	if (ammo >= 0 && ammo < AMMO_TOTAL) {
		m_nAmmo[ammo] = PLENTY;
	}
	SetMonsterFlag(MNF_VEHICLE_WEAPON, false);
	if (m_pAttackBrain) {
		m_pAttackBrain->AddWeaponAttacks(id, weapon);
	}
	m_nCurrentWeapon = id;
	SelectPreferredWeapon();
}

void CTechnics::EH_VehicleAmmo(CEvent* event) {
	if (event->args.count < 2) {
		HasValues(*this, *event, 1, "ET_VehicleAmmo");
		return;
	}
	const i32 count = event->args.GetInt(1);
	if (m_eTechKind == ETK_VEHICLE) {
		m_iTorpedoes = count;
		return;
	}
	CWeapon* weapon = GetCurrentWeapon();
	if (!weapon) {
		gm->Warning(0, m_nCurrentWeapon == EWI_TOTAL ? "No selected weapon for EH_VehicleAmmo event"
		                                             : "Weapon ptr is NULL for EH_VehicleAmmo event");
		return;
	}
	const i32 ammo = weapon->GetAmmoType(EWM_PRIMARY);
	if (ammo >= 0 && ammo < AMMO_TOTAL) {
		m_nAmmo[ammo] = count;
	}
	SetMonsterFlag(MNF_VEHICLE_WEAPON, true);
}

// Only a readable file is accepted.
static bool TakeProfile(TShortString& profile, const char* path) {
	CScript parameters;
	if (!g_ScriptCache.Get(path, parameters)) {
		profile.Set("");
		return false;
	}
	profile.Set(path);
	return true;
}

void CTechnics::EH_WeaponProfile(CEvent* event) {
	if (event->args.count < 3) {
		gm->Error(1, "Incorrect arguments count in Technics setting 'AddWeapon'");
		return;
	}
	const i32 party = GetPartyByName(event->args.GetString(1));
	if (party == EAP_UNKNOWN) {
		gm->Error(1, "Incorrect party name in Technics setting 'AddWeapon'");
		return;
	}
	char path[128];
	FormatText(path, sizeof path, "scripts/%s", event->args.GetString(2));
	if (!TakeProfile(m_WeaponProfiles[party], path)) {
		gm->Warning(0, "Warning! can't open weapon profile '%s'", path);
	}
}

void CTechnics::LoadNeutralProfile() {
	CWeapon* weapon = GetCurrentWeapon();
	TShortString& profile = m_WeaponProfiles[EAP_NEUTRAL];
	if (!weapon || !profile.IsEmpty()) {
		return;
	}
	char path[128];
	FormatText(path, sizeof path, "scripts/%s/weapons/%s.prm", GetPartyName(EAP_NEUTRAL), weapon->GetWeaponName());
	if (!TakeProfile(profile, path)) {
		gm->Warning(0, "Warning! can't open neutral weapon profile '%s'", path);
	}
}
