#include "game/ai/behaviours/reactions/reloading.h"

#include "engine/event_args.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/actor/cover_tactics.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior_events.h"
#include "game/ai/behaviours/cover/leaving_cover.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/near_tp_criteria.h"
#include "game/ai/navigation/search/path_length.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"
#include "game/physics/shadows/physic_shadow.h"
#include "game/scripting/lua_machines/lua_sm_event.h"
#include "game/weapons/weapon.h"

CTAIBReloading::CTAIBReloading() : m_vPlace(m_pActor->origin), m_nWeaponId(EWI_TOTAL) {}

void CTAIBReloading::SetParametrs(const CVarsContainer& words) {
	ReadNumber(words, 1, m_fCoverDistance, -1, 60000);
	ReadNumber(words, 2, m_fTimeLimit, 2, 60);
	if (words.count > 3) {
		m_vPlace = words.GetVector(3);
	}
}

// --- What he could do

bool CTAIBReloading::CanGoToCover() const {
	static constexpr f32 SHORTEST = 500;
	return m_pActor->HasEnemy() && !(m_pActor->m_dwActorSettings & AIAP_NOMOVEFORRELOAD) && m_fTimeLimit >= 0 &&
	       m_fCoverDistance >= SHORTEST;
}

bool CTAIBReloading::HasWallPoses() const {
	return m_pActor->m_dwAnimAvailability & AIAA_HASWALLSTAY;
}

bool CTAIBReloading::CanSwitchToPistol() const {
	static constexpr f32 PISTOL_RANGE = 20000;
	const CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	return m_bHasPistol && brain.IsTypeReady(EAT_PISTOL) && brain.IsTypeEnabled(EAT_PISTOL) && m_pActor->m_nMoveType != EMT_MOVE_ROPEDOWN &&
	       KnowsEnemyPlace() && m_pActor->AIR_DistToEnemy() <= PISTOL_RANGE;
}

// The enemy must be near, on his own level, and within reach on foot.
bool CTAIBReloading::CanMelee(bool isStraight) {
	if (!m_pActor->AIR_LastEnemyTrue() || !m_pActor->AIR_CanMeleeAttack() || !IsEnemyAtNode()) {
		return false;
	}
	const f32 distance = isStraight ? Distance(m_pActor->origin, m_pActor->AIR_GetEnemyPtr()->origin) : m_pActor->AIR_DistToEnemy();
	const f32 limit = m_pActor->m_MeleeDistances[1] * m_fMeleeFactor;
	if (distance >= limit || !CanReachEnemyDirectly()) {
		return false;
	}
	TNavNode *here = m_pActor->GetFrameNode(), *there = m_pActor->AIR_LastEnemyNode();
	const f32 way = here && there ? PathLength(here, there, false) : -1;
	return way >= 0 && way <= limit;
}

bool CTAIBReloading::SubCondition_CTAIBContactMain(u32 permission) {
	return m_nState == ersMelee && m_pActor->m_nMoveType != EMT_MOVE_ROPEDOWN;
}

bool CTAIBReloading::SubCondition_CTAIBPistolUse(u32 permission) {
	return m_nState == ersPistol && m_pActor->m_nMoveType != EMT_MOVE_ROPEDOWN;
}

// --- Beginning and end

bool CTAIBReloading::Begin() {
	static constexpr u32 PISTOL_CHANGE = AIAA_HASALTERNATIVE | AIAA_HASPISTOLCHANGE;
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	if (!weapon || weapon->GetClipAmmo() < 1 || m_pActor->GetCurrentWeaponId() != brain.m_nWeaponId) {
		return End(ebrResultError);
	}
	m_nWeaponId = u32(brain.m_nWeaponId);
	// Whose gun is a pistol already would only stand there with it.
	m_bHasPistol = weapon->GetWeaponType() != EWT_PISTOL && m_pActor->FindWeaponByType(EWT_PISTOL) &&
	               (m_pActor->m_dwAnimAvailability & PISTOL_CHANGE) == PISTOL_CHANGE;
	if (m_fCoverDistance < 0) {
		m_fCoverDistance = m_pActor->m_fReloadDistance;
	}
	m_bWasEmpty = m_pActor->IsCurrentWeaponOutOfAmmo();
	brain.m_dwFlags |= ABF_NO_RELOAD;
	m_EnabledTypes.Keep(brain.m_dwEnabledTypes);
	brain.m_dwEnabledTypes = brain.m_nAttackType < EAT_COUNT ? 1u << brain.m_nAttackType : 0;
	if (CanGoToCover()) {
		GoToCover();
	} else if (!m_pActor->AIR_LastEnemyNoDoubt()) {
		StayHere();
	} else if (!m_bWasEmpty) {
		DelayReloading(); // he still can shoot
		return false;
	} else {
		ChooseStateWithoutCover();
	}
	m_bMayDuck = m_pActor->AIR_CanDuck();
	m_pActor->SendBehaviorEvent({LUA_SCR_EV_START_RELOADING, m_pActor->dwNumber});
	return true;
}

void CTAIBReloading::EndPosture() {
	if (IsAtWall()) {
		StopPointApproach();
	}
}

void CTAIBReloading::Stop() {
	CTAIBaseBehavior::Stop();
	if (!m_EnabledTypes.IsKept()) {
		return;
	}
	m_EnabledTypes.PutBack(m_pActor->m_pAttackBrain->m_dwEnabledTypes);
	if (m_pActor->HasEnemy()) {
		m_pActor->AIC_LegsYawToEnemy();
	}
	EndPosture();
	m_pActor->AIC_ForceAnimation("");
}

bool CTAIBReloading::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_deathshock},
	                            {behavior_shellshock},
	                            {behavior_fleefromprojectile},
	                            {behavior_firing},
	                            {behavior_contactmain,
	                             [](CBehavior& behavior) -> TText {
									 const f32 distance = behavior.m_pActor->m_MeleeDistances[3];
									 return MakeText("%f", f64(distance * static_cast<CTAIBReloading&>(behavior).m_fMeleeFactor));
								 }},
	                            {behavior_movetosaferexact,
	                             [](CBehavior& behavior) -> TText {
									 const auto& self = static_cast<CTAIBReloading&>(behavior);
									 return MakeText("1 (%f %f %f) 0 %f reload", f64(self.m_vPlace.x), f64(self.m_vPlace.y),
		                                             f64(self.m_vPlace.z), f64(self.m_fCoverDistance));
								 }},
	                            {behavior_pistoluse}});
}

// --- Choosing a way

void CTAIBReloading::GoToCover() {
	m_nState = ersMoveToSafer;
	m_fStateTime = g_fAITime;
}

void CTAIBReloading::ChooseStateWithoutCover() {
	if (CanMelee(false)) {
		m_nState = ersMelee;
	} else if (CanSwitchToPistol()) {
		m_nState = ersPistol;
	} else {
		StayHere();
	}
}

void CTAIBReloading::StayHere() {
	TNavNode* node = HasWallPoses() ? m_pActor->GetFrameNode() : nullptr;
	for (i32 i = 0; node && (node->flags & NNF_COVER) && i < node->tacticCount; i++) {
		if (node->tactics[i].flags & NTF_WALL_SAFER) {
			m_pCoverNode = node;
			m_nTactic = i;
			EnterWallCover();
			return;
		}
	}
	m_nState = ersWaitWeapon;
}

void CTAIBReloading::EnterWallCover() {
	m_nState = ersWaitWeaponOnAnimSafer;
	m_bMayDuck = true;
	PlayWallAnimation();
}

const TNavTactic* CTAIBReloading::GetTactic() const {
	return m_pCoverNode && m_nTactic >= 0 && m_nTactic < m_pCoverNode->tacticCount ? &m_pCoverNode->tactics[m_nTactic] : nullptr;
}

// He turns his back to the side from which the enemy would come.
void CTAIBReloading::PlayWallAnimation() {
	const TNavTactic* tactic = GetTactic();
	const u32 sides = tactic ? tactic->flags & (NTF_LEFT | NTF_RIGHT) : 0;
	if (!sides || m_pActor->AIR_ProcessAttacking() || m_pActor->AIR_ProcessReloading()) {
		return;
	}
	bool isRight = sides == NTF_LEFT;
	if (sides == (NTF_LEFT | NTF_RIGHT)) {
		const QVec3 side = AngleSideVector(VectorToAngles(tactic->dir)) * tactic->distance, &enemy = m_pActor->AIR_LastEnemyPos();
		isRight =
			PathLengthToPosition(m_pCoverNode->pos - side, enemy, false) < PathLengthToPosition(m_pCoverNode->pos + side, enemy, false);
	}
	const char* animation = isRight ? "stay_wall_right" : "stay_wall_left";
	m_pActor->AIC_ForceAnimation(animation);
}

i32 CTAIBReloading::FindCoverTactic(const TNavNode& node) {
	if (m_pActor->AIR_IsNodeOccupied(node)) {
		return -1;
	}
	return m_pActor->HasEnemy() ? m_pActor->AIR_FindNodeTactic(node, nullptr, NTF_SAFERS) : FindFreeTactic(node, NTF_SAFERS);
}

bool CTAIBReloading::ChangeGoal() {
	TNodeSearch<TNearTPMovement> search;
	search.SetActor(*m_pActor, 2);
	search.m_fMinTravel = 0;
	search.m_nTacticMask = NTF_RELOAD_SAFER | NTF_WALL_SAFER | NTF_DUCK_SAFER;
	return TakeGoal(search.SearchNode());
}

// --- What others do for him

void CTAIBReloading::OnSubBehaviorStart() {
	EndPosture();
	if (m_pSubBehavior->GetType() == behavior_movetosaferexact) {
		m_fMeleeReturnTime = g_fAITime + 3 + 2 * RandomShare();
	}
}

void CTAIBReloading::OnSubBehaviorFailed(u32 result) {
	if (m_pSubBehavior->GetType() == behavior_movetosaferexact && result == ebrPathNotFound && !m_bWasEmpty) {
		m_bAbort = true;
		DelayReloading();
	}
}

void CTAIBReloading::RestoreAfterSubBehavior() {
	const u32 result = m_pSubBehavior->m_dwResult;
	switch (m_pSubBehavior->GetType()) {
	case behavior_movetosaferexact: TakeCover(); break;
	case behavior_contactmain: GoOnAfterMelee(result); break;
	case behavior_pistoluse:
		if (CanGoToCover()) {
			GoToCover();
		} else {
			m_nState = CanMelee(false) ? ersMelee : ersWaitWeapon;
		}
		break;
	default: break;
	}
}

void CTAIBReloading::TakeCover() {
	static constexpr f32 SAME_SIDE = 0.7071f;
	m_pCoverNode = m_pActor->GetFrameNode();
	m_nTactic = m_pCoverNode ? FindCoverTactic(*m_pCoverNode) : -1;
	if (const TNavTactic* place = GetTactic(); place && (place->flags & NTF_RELOAD_SAFER)) {
		for (i32 i = 0; i < m_pCoverNode->tacticCount; i++) {
			const TNavTactic& other = m_pCoverNode->tactics[i];
			if (&other != place && (other.flags & NTF_WALL_SAFER) && Dot(other.dir, place->dir) > SAME_SIDE) {
				m_nTactic = i;
			}
		}
	}
	const TNavTactic* tactic = GetTactic();
	if (tactic && (tactic->flags & NTF_WALL_SAFER) && HasWallPoses()) {
		EnterWallCover();
	} else if (m_pSubBehavior->m_dwResult == ebrGoalReached) {
		m_nState = CanMelee(true) ? ersMelee : ersWaitWeapon;
	} else {
		m_nState = CanMelee(false) ? ersMelee : CanSwitchToPistol() ? ersPistol : ersWaitWeapon;
	}
}

void CTAIBReloading::GoOnAfterMelee(u32 result) {
	const f32 distance = m_pActor->AIR_DistToEnemy();
	bool mayGo = CanGoToCover();
	if (result == ebrEnemyGetingAway) {
		if (!m_pActor->AIR_LastEnemyTrue()) {
			m_nState = ersWaitWeapon;
			return;
		}
		const bool isFar = distance > m_pActor->m_MeleeDistances[3] * m_fMeleeFactor;
		mayGo = mayGo && (isFar || (distance > m_pActor->m_MeleeDistances[2] * m_fMeleeFactor && g_fAITime > m_fMeleeReturnTime));
	}
	if (mayGo) {
		GoToCover();
	} else {
		m_nState = CanSwitchToPistol() ? ersPistol : ersWaitWeapon;
	}
}

// --- A frame

bool CTAIBReloading::HasMovedTooLong() const {
	return g_fAITime - m_fStateTime > m_fTimeLimit;
}

bool CTAIBReloading::Evaluate() {
	if (m_bAbort) {
		return End(ebrReady);
	}
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
	if (!WatchSubBehavior()) {
		return End(ebrReady);
	}
	if (GetTactic() && (m_nState == ersMoveToSafer || IsAtWall())) {
		g_pGroundNodes->OccupyNodes(m_pCoverNode, 1000, m_pActor, true);
	}
	if (UpdateSubBehavior()) {
		return !m_bAbort || End(ebrReady);
	}
	switch (m_nState) {
	case ersWaitWeaponOnAnimSafer:
		if (HasNothingToLoad()) {
			return End(ebrReady);
		}
		TurnToWall();
		if (!m_pActor->AIR_ProcessReloading()) {
			m_pActor->AIC_CancelAttack();
			if (!m_pActor->IsReadyToFire()) {
				break;
			}
			m_pActor->AIC_RequestReload();
		}
		m_nState = ersReloadOnAnimSafer; // an empty gun also loads itself, and cancelling would finish that at once
		m_pActor->AIC_ForceAnimation("");
		break;
	case ersReloadOnAnimSafer: TurnToWall(); return m_pActor->AIR_ProcessReloading() || End(ebrReady);
	case ersMoveToSafer:
		if (HasMovedTooLong()) {
			m_nState = ersWaitWeapon;
		}
		break;
	case ersReload:
		if (!m_pActor->AIR_ProcessReloading()) {
			return End(ebrReady);
		}
		FaceWhileReloading();
		m_pActor->AIC_SetDucked(m_bMayDuck);
		break;
	case ersWaitWeapon:
		if (HasNothingToLoad()) {
			return End(ebrReady);
		}
		if (m_pActor->IsReadyToFire()) {
			StartReload();
		}
		FaceWhileReloading();
		break;
	default: break;
	}
	return true;
}

// An empty gun also loads itself. When that takes the last of his ammunition, he would wait for ever.
bool CTAIBReloading::HasNothingToLoad() const {
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	return !weapon || (weapon->GetClipAmmo() < 1 && !m_pActor->AIR_ProcessReloading());
}

// False when he has nothing more to do.
bool CTAIBReloading::WatchSubBehavior() {
	if (m_nState == ersPistol) {
		WatchPistol();
	} else if (m_nState == ersMelee) {
		WatchMelee();
	} else if (m_nState == ersMoveToSafer && HasMovedTooLong()) {
		const bool hasEnded = EndSubBehavior(STOP_NOW, false);
		if (!m_pActor->IsCurrentWeaponOutOfAmmo()) {
			return !hasEnded;
		}
		ChooseStateWithoutCover();
	}
	return true;
}

// Ends the fight with the pistol as soon as he can do something better.
void CTAIBReloading::WatchPistol() {
	static constexpr f32 PERIOD = 2;
	static constexpr u32 HAS_BUTT_KICK = 0x1;
	const bool mayMove = !(m_pActor->m_dwActorSettings & AIAP_NOMOVEFORRELOAD);
	if (!CanSwitchToPistol()) {
		if (!m_pSubBehavior) { // that one has seen it before
			ChooseStateWithoutCover();
			return;
		}
		EndSubBehavior(mayMove && ChangeGoal() ? STOP_FOR_COVER : STOP_FOR_WEAPON, false);
		return;
	}
	if (mayMove && g_fAITime > m_fNextCoverSearch) {
		m_fNextCoverSearch = g_fAITime + PERIOD;
		if (ChangeGoal()) {
			EndSubBehavior(STOP_FOR_COVER, false);
		}
	}
	const bool isEmpty = m_pActor->IsCurrentWeaponOutOfAmmo();
	if (!m_bCheckMelee && !isEmpty) {
		CWeapon* weapon = m_pActor->GetCurrentWeapon();
		m_bCheckMelee = true;
		if (weapon && weapon->GetWeaponType() == EWT_PISTOL) {
			m_fMeleeFactor = 1;
		}
	}
	if (!(m_pActor->m_dwAltAttackAnims & HAS_BUTT_KICK) && isEmpty && m_bCheckMelee) {
		m_fMeleeFactor = 2;
		if (CanMelee(false)) {
			EndSubBehavior(STOP_TO_STRIKE, false);
		}
		m_bCheckMelee = false;
	}
}

void CTAIBReloading::WatchMelee() {
	if (m_pActor->m_EnemyMemory.m_nEnemyMemoryState == EMS_NONE) {
		return;
	}
	const f32 distance = m_pActor->AIR_DistToEnemy();
	const bool isFar = distance > m_pActor->m_MeleeDistances[3] * m_fMeleeFactor;
	if (isFar || (distance > m_pActor->m_MeleeDistances[2] * m_fMeleeFactor && g_fAITime > m_fMeleeReturnTime && CanGoToCover())) {
		EndSubBehavior(STOP_NOW, false);
	}
}

void CTAIBReloading::StartReload() {
	static constexpr f32 FULL = 0.99f;
	m_nState = ersReload;
	if (m_pActor->GetCurrentWeaponAmmoFilling() > FULL) {
		return;
	}
	m_pActor->AIC_StopMove();
	m_pActor->CountAsStanding();
	m_pActor->AIC_RequestReload();
	if (m_pActor->HasEnemy()) {
		m_pActor->AIC_LegsYawToEnemy();
		m_pActor->AIC_BodyYawToLegs();
	}
	if (m_bMayDuck) {
		m_pActor->m_nReloadPosture = ARP_DUCKED;
		m_pActor->AIC_Duck();
	} else {
		m_pActor->AIC_StandUp();
	}
}

// In cover he turns his side to the enemy.
void CTAIBReloading::FaceWhileReloading() {
	static constexpr f32 NEAR = 1000;
	CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	m_nTactic = m_pCoverNode ? FindCoverTactic(*m_pCoverNode) : -1;
	const TNavTactic* tactic = GetTactic();
	if (!tactic || !m_pActor->HasEnemy()) {
		if (m_pActor->HasEnemy()) {
			m_pActor->AIC_LegsYawToEnemy();
			m_pActor->AIC_BodyYawToLegs();
		}
		return;
	}
	f32 yaw = m_pActor->m_LegsYaw.current;
	const u32 sides = tactic->flags & (NTF_LEFT | NTF_RIGHT);
	if (sides) {
		const QVec3 side = AngleSideVector(VectorToAngles(tactic->dir));
		const QVec3 toEnemy = m_pActor->AIR_LastEnemyPos() - m_pCoverNode->pos;
		const bool isOther = sides == NTF_RIGHT || (sides != NTF_LEFT && Dot(side, toEnemy) < 0);
		yaw = VectorYaw(side) + (isOther ? 180 : 0);
	}
	const f32 ahead = enemy ? Dot(enemy->origin - m_pActor->origin, AngleForward({0, yaw, 0})) : -1;
	yaw += ahead > 0 && ahead < NEAR ? 180 : 0;
	m_pActor->AIC_SetLegsYaw(WrapDegrees(yaw), 0);
	m_pActor->AIC_BodyYawToLegs();
}

void CTAIBReloading::TurnToWall() {
	const TNavTactic* tactic = GetTactic();
	if (!tactic || IsCarriedOff(*m_pActor, *m_pCoverNode)) {
		StopPointApproach();
		return;
	}
	m_pActor->AIC_SetLegsYaw(WrapDegrees(VectorYaw(-tactic->dir)), 0);
	m_pActor->AIC_BodyYawToLegs();
	HoldAt(m_pCoverNode->pos);
	if (m_bMayDuck) {
		m_pActor->m_nReloadPosture = ARP_DUCKED;
	}
}

// --- Debugging and saving

TText CTAIBReloading::GetDebugInfo() {
	static constexpr const char* STATES[] = {
		"", "ersMoveToSafer", "ersReload", "ersWaitWeapon", "ersWaitWeaponOnAnimSafer", "ersReloadOnAnimSafer", "ersMelee", "ersPistol"};
	const bool isInSafer = m_pActor->m_nMoveType == EMT_MOVE_WALLATTACK || m_pActor->m_nMoveType == EMT_MOVE_WALLARMATTACK;
	return MakeText("%s\n%s\ninsafe:%s; checkmelee:%s", CTAIBaseBehavior::GetDebugInfo().text, STATES[m_nState],
	                isInSafer ? "true" : "false", m_bCheckMelee ? "true" : "false");
}

void CTAIBReloading::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_nState);
	media.Archive(m_fReserved);
	media.Archive(m_bMayDuck);
	media.Archive(m_bAbort);
	media.Archive(m_bWasEmpty);
	media.Archive(m_fTimeLimit);
	media.Archive(m_fStateTime);
	media.Archive(m_fCoverDistance);
	media.Archive(m_vPlace);
	media.Archive(m_fMeleeReturnTime);
	media.ArchiveUnsigned(m_nTactic);
	m_EnabledTypes.Archive(media, *this, &CMedia::ArchiveSigned);
	media.Archive(m_bHasPistol);
	media.Archive(m_bCheckMelee);
	media.Archive(m_fMeleeFactor);
	media.Archive(m_fNextCoverSearch);
	media.Archive(m_nWeaponId);
	g_pGroundNodes->ArchiveNodeRef(media, m_pCoverNode);
	media.Require(m_nState <= ersPistol, "state of a reload");
}
