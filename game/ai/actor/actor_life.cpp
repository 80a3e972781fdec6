// How an actor comes into the level, begins a new life, and goes.
//
// Those of the level's objects are made, read their settings and then sleep, hidden, until a player comes near. Those that
// the game spawns while it runs are revived as well, which gives them their weapons and a squad at once.
#include <algorithm>
#include <utility>

#include "engine/game_import.h"
#include "engine/model.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior_registry.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/squads/tai_master.h"
#include "game/ai/tai_debugger.h"
#include "game/core/ai_cvars.h"
#include "game/core/attach_slots.h"
#include "game/core/game_cvars.h"
#include "game/core/level_state.h"
#include "game/core/random.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/hit_zones.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/limits.h"
#include "game/weapons/scripted_weapon.h"
#include "game/weapons/weapon.h"

// An array of the same value for all; null without memory.
template <class T>
static T* MakeFilledArray(i32 count, T value) {
	T* array = MakeArray<T>(TAG_LEVEL, count);
	if (array) {
		std::fill_n(array, count, value);
	}
	return array;
}

CActor::CActor() {
	m_dwType = ET_ACTOR;
	m_fMass = 90;
	m_fHealth = std::max(ai_actorhealths.Float(), 1.0f);
	dwFlags |= EF_NOT_COUNTED | EF_NO_MODEL_BOX | EF_TWO_CHANNELS;
	m_dwState |= ESB_TRACE_WATER;
	m_nMetaTypes = g_pAIManager ? g_pAIManager->m_Brain.m_nMetaMonsterTypes : 1;
	m_pMetaTypeMonsterTypes = MakeFilledArray<i16>(m_nMetaTypes, -1);
	m_pSubBehaviorEnabled = MakeFilledArray<i32>(BEHAVIOR_TYPE_COUNT, 1);
	m_Contact.SetMonsterOwner(this);
	m_pScriptedWeapon = CWeaponScripted::Create(EWI_TOTAL, this);
	SetTexBits(Random());
}

CActor::~CActor() {
	ForgetBehaviors();
	DeleteBehavior(std::exchange(m_pRootBehavior, nullptr)); // a script that heard of the end may have started another one
	ReleaseLinkedObject();
	if (g_pTAIDebugger && g_pTAIDebugger->m_nSelectedActor == m_nUID) {
		g_pTAIDebugger->m_nSelectedActor = EntityUid::None;
	}
	if (m_pMaster) {
		m_pMaster->ForgetActor(this);
	}
	TaggedDelete(m_pHearingDistances);
	TaggedDelete(m_pMetaTypeMonsterTypes);
	TaggedDelete(m_pSubBehaviorEnabled);
	while (TActorVariable* variable = m_pVariables) {
		m_pVariables = variable->pNext;
		AssignOwnedText(variable->pszName, nullptr, TAG_LEVEL);
		DeleteObject(variable);
	}
	TaggedDelete(m_pObstacleSensors);
	TaggedDelete(m_pSaferBounds);
	DeleteObject(m_pScriptedWeapon);
	DeleteObject(m_pLookLimits);
}

// --- Settings

void CActor::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	ResetAIState();
	if (!g_pGroundNodes || !g_pGroundNodes->loaded) {
		gm->Error(2, "Can't initialize Actor without nodes!");
	}
	if (!m_pShadow) {
		m_pShadow = MakeObject<CMonsterShadow>(TAG_LEVEL);
	}
	if (settings->FindKeyword("hide", true)) {
		if (EventPtr event = NewEvent(ET_ManualWakeUp)) {
			event->args.AddString("on");
			Send(std::move(event));
		}
	}
	if (settings->FindKeyword("not_drop_item", true)) {
		m_dwActorSettingsEx |= AIAPX_NOTDROPITEM;
	}
	CMonster::ReadPropertiesFromScript(settings, object);
	CreateBody();
	if (ai_actorhealths.Float() > 0) {
		m_fHealth = ai_actorhealths.Float();
	}
	SetEuler(angles);
	CheckMonsterTypes();
	if (!m_pszName || !*m_pszName) {
		char name[32];
		FormatText(name, sizeof name, "ACTOR#%d", i32(m_nUID));
		SetName(name, false);
	}
	CheckAnimations();
	if ((m_dwAnimAvailability & AIAA_HASBUTTKICK) && m_nMainGunId != EWI_TOTAL && !GetWeapon(EWI_BUTTOFWEAPON)) {
		AddWeapon(EWI_BUTTOFWEAPON);
	}
	PrecacheAssets();
	CreateBody();
	m_nEyeTag = m_pModel ? m_pModel->FindTag("eye") : -1;
	// This must come first, because it would clear the flag that the next lines set.
	if (m_dwInitialSettings == NO_SETTINGS) {
		Send(NewEvent(ET_BehaviorSettings));
	}
	if (!HasWeaponToLose()) {
		m_dwActorSettings |= AIAP_DISABLELOSEWEAPON;
		m_dwInitialSettings |= AIAP_DISABLELOSEWEAPON;
	}
	if (GetItemSlotWeaponId(eAttSlotSecondGun) != EWI_TOTAL) {
		m_dwMonsterFlags |= MNF_SECOND_GUN;
		m_dwActorSettings |= AIAP_SECONDGUN;
	}
	DrawAttachedItems();
	m_dwActorState |= AISS_INITIALIZED;
}

// His limbs and their hit zones are those of the old model, so the lines of the new one must make others.
void CActor::RunInitServer(const TShortString& modelName) {
	StandUpAtOnce();
	if (m_pRagdollForBackUp) {
		EndGetUp(); // he is already rising
	}
	delete m_pRagdoll;
	m_pRagdoll = nullptr;
	DeleteObject(m_pHitZones);
	CMonster::RunInitServer(modelName);
	CheckAnimations();
	ParseAttachedItems();
	DrawAttachedItems();
	m_nEyeTag = m_pModel ? m_pModel->FindTag("eye") : -1;
	m_nLastAnimIndexHi = m_nLastAnimIndexLo = -1;
}

void CActor::CreateBody() {
	if (m_pShadow) {
		m_pShadow->CreatePhysic(this);
	}
}

void CActor::CheckMonsterTypes() {
	if (!g_pAIManager) {
		return;
	}
	const i32 types = g_pAIManager->m_Brain.m_MonsterTypes.GetCount();
	if (m_nMonsterType < 0 || m_nMonsterType >= types) {
		gm->Error(1, "Monster type for actor not set");
	}
	for (i32 i = 0; m_pMetaTypeMonsterTypes && i < m_nMetaTypes; i++) {
		i16& type = m_pMetaTypeMonsterTypes[i];
		if (type < 0 || type >= types) {
			type = i16(m_nMonsterType);
		}
	}
}

// After a hit in the hand an actor drops a pistol or a submachine gun, but no other weapon.
bool CActor::HasWeaponToLose() {
	CWeapon* gun = FindWeaponByType(EWT_MGUN);
	const i32 id = gun ? gun->GetWeaponId() : EWI_TOTAL;
	return FindWeaponByType(EWT_PISTOL) || (id >= EWI_K98 && id <= EWI_B41) || id == EWI_MP40;
}

// Chooses the items that he wears at the start. The harder the game, the fewer actors carry medikits.
void CActor::DrawAttachedItems() {
	static constexpr i32 LOST_MEDIKITS[] = {15, 40, 70, 101, 101}; // chance out of 101, by difficulty
	for (i32 slot : {eAttSlotGasMask, eAttSlotBackWeapon1, eAttSlotBackWeapon2, eAttSlotBackWeapon3, eAttSlotSecondGun}) {
		dwAttachedItems &= ~(1u << slot);
	}
	const i32 difficulty = GetDifficultyLevel();
	if (difficulty >= 0 && difficulty < i32(std::size(LOST_MEDIKITS)) && Random() % 101 < LOST_MEDIKITS[difficulty]) {
		dwAttachedItems &= ~(1u << eAttSlotMedikit);
	}
	if (game_grenade_attach_probability.Float() < RandomShare() * 100) {
		dwAttachedItems &= ~(1u << eAttSlotGrenade);
	}
}

// --- First values

void CActor::ResetSeenEntities() {
	m_dwFrameCache = 0;
	std::fill(std::begin(m_SeenTable), std::end(m_SeenTable), TSeenEntity());
	m_nSeenState = 2;
}

// The common initial state of new and revived actors.
void CActor::ForgetFormerLife() {
	m_dwActorControl = 0;
	m_fRunTime = 0;
	m_nJumpState = AJS_NONE;
	m_fCorpseTimer = FLT_MAX;
	m_fReserved1 = m_fReserved4 = 0;
	m_nHumorIndex = m_nPainIndex = 0;
	m_fHumorTime = 0;
	ResetAlarmState();
	m_fAlarmExpiry = m_fAlarmValue = 0;
	std::fill(std::begin(m_fNextHearTime), std::end(m_fNextHearTime), 0.0f);
	m_EnemyMemory.vPosition = origin;
	m_nTurnPhase = 2;
	std::fill(std::begin(m_nVisibilityWork), std::end(m_nVisibilityWork), 0u);
	m_fMemoryRadius = 0;
	m_nShellShockKind = m_nDeathShockState = 0;
	m_fPainLevel = 0;
	m_nSignificantPainAnim = -1;
	m_nCurrentWeapon = EWI_TOTAL;
}

void CActor::ResetAIState() {
	// The squad would keep a member that doesn't know it.
	if (m_pMaster) {
		m_pMaster->ForgetActor(this);
	}
	ResetEnemy();
	m_pMaster = nullptr;
	m_nMasterSlot = -1;
	m_dwActorState = 0;
	m_dwActorSettings = AIAP_ENEMYDETECTOR | AIAP_ALLOWSPEED;
	m_dwInitialSettings = m_dwInitialSettingsEx = NO_SETTINGS;
	ForgetFormerLife();
	if (!m_pAttackBrain) {
		m_pAttackBrain = MakeObject<CAttackBrain>(TAG_LEVEL, this);
	}
	dwAttachedItems = 0;
	ResetMovement();
	ResetPain();
	ResetPerception();
	const i32 ammo = g_gamemode ? 0 : 10000000;
	std::fill(std::begin(m_nAmmo), std::end(m_nAmmo), ammo);
	ResetSeenEntities();
}

void CActor::ResetMovement() {
	m_fExactRunWindow[0] = m_fExactRunWindow[1] = 0;
	m_PathfinderSettings[1] = 1;
	m_fAttackAfterMoveTime = 0;
	m_fReloadDistance = 30000;
	m_nReloadPosture = m_nReportedReloadPosture = ARP_NONE;
	m_nPrevWeaponInput = 0;
	m_flVelocity = m_fOwnSpeedEstimate = m_fSpeedDropTime = 0;
	m_JumpParameters[0] = m_JumpParameters[1] = 8000;
	m_JumpParameters[2] = 3000;
	m_vSwayAngles = {};
	m_qOrientation[0] = m_qOrientation[1] = m_qOrientation[2] = 0;
	m_qOrientation[3] = 1;
	m_BodyYaw = m_LegsYaw = m_AimPitch = {};
	m_BodyYaw.speed = m_AimPitch.speed = 160;
	m_LegsYaw.speed = 270;
	m_fTopRotateLimit[0] = 30;
	m_fTopRotateLimit[1] = 15;
	m_fTopRotateLimit3 = 20;
	m_fYawRotateLimit[0] = m_fYawRotateLimit[1] = 60;
	m_fMoveStopAngle = 120;
}

void CActor::ResetPain() {
	m_fShellShockMinTime = 0.5f;
	m_fShellShockAllowedTime = g_fAITime;
	m_fShellShockPause = 3;
	m_fShellShockThreshold = 100;
	m_fShellShockStart = 0;
	m_fPainDecay = 60;
	m_fPainThreshold = 20;
	m_fSignificantPainChance = 80;
	m_fLoseWeaponChance = 50;
	m_nHumorCount = m_nPainCount = m_nDuckDeathCount = m_nFrontDeathCount = m_nBackDeathCount = 0;
}

void CActor::ResetPerception() {
	SetViewHalfAngle(70);
	m_fVisibilityParameters[0] = 1;
	m_fVisibilityParameters[1] = 2;
	m_nVisibilityHigh = 20;
	m_nVisibilityLow = 10;
	m_fVisibilityFactor = m_fVisibilityGoal = -1;
	m_fHearHigh = 0.8f;
	m_fHearLow = 0.1f;
	m_fSleepCandidateTime = 0;
	m_fReactionTime = 0.5f;
	m_fMemoryTime = 1.5f;
	m_fReactionFullDelayTime = 10;
	m_fReactionNoDelayTime = 2;
	m_fReactionTimeScale = 1;
	m_fMemoryRadiusBase = 7000;
	m_fKeepSeeingDistance = 10000;
	m_fMinMemoryRadius = 2000;
	m_fMemoryRadiusJitter = 1000;
}

// --- A new life

void CActor::Revive() {
	static constexpr u32 PAIN = AIAP_DISABLEPAIN | AIAP_DISABLESIGNPAIN;
	CMonster::Revive();
	m_dwActorSettings = (m_dwActorSettings & ~PAIN) | (m_dwInitialSettings & PAIN); // who dies slowly feels none
	m_dwMonsterFlags &= ~MNF_BUILT_IN_WEAPON;
	m_dwActorState = AISS_INITIALIZED | AISS_REVIVED;
	for (i32 type = 0; type < AMMO_TOTAL; type++) {
		m_nAmmo[type] = CLimits::GetDefAmmo(type);
	}
	m_fArmor = GetPlayerDefaultArmor();
	m_dwWeaponMask = 0;
	for (CWeapon* weapon : m_pWeapons) {
		if (weapon) {
			weapon->ResetRuntimeState();
		}
	}
	std::fill(std::begin(m_nSlotWeapon), std::end(m_nSlotWeapon), i32(EWI_TOTAL));
	m_nMainGunId = m_nSecondGunId = EWI_TOTAL;
	m_nWantedWeaponSlot = EWS_NONE;
	if (m_pAttackBrain) {
		m_pAttackBrain->Reset();
	}
	ResetEnemy();
	m_vSwayAngles.x = 0;
	ForgetFormerLife();
	if (m_pMaster) {
		m_pMaster->RestartTemplates();
	} else {
		CreateMaster(nullptr);
	}
	m_fHealth = std::max(m_fMaxHealth, 1.0f); // the initial value, unless a maximum was set
	if (m_pShadow) {
		m_pShadow->SetMoveMode(MSJM_GROUND_MOVING); // the dead stay where they are
	}
}
