// Events of physics objects during the game: pushes, pulls, hiding. Their settings are in physic_settings.cpp.
#include "engine/game_import.h"
#include "game/core/game_clock.h"
#include "game/core/units.h"
#include "game/effects/effects_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/joints/physic_joint.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/base/physic_extinguisher.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_ids.h"
#include "game/physics/world/stepper.h"
#include "game/scripting/lua/lua_script.h"

using namespace physics;

constinit const EventTable<CPhysic> CPhysic::s_Events{
	{ET_PushPhysics, &CPhysic::EH_PushPhysics},
	{ET_PullPhysics, &CPhysic::EH_PullPhysics},
	{ET_LoadPhysicFile, &CPhysic::EH_LoadPhysicFile},
	{ET_ApplyForcePhysics, &CPhysic::EH_ApplyForcePhysics},
	{ET_Delete, &CPhysic::EH_Delete},
	{ET_DisablePhysic, &CPhysic::EH_DisablePhysic},
	{ET_EnablePhysic, &CPhysic::EH_EnablePhysic},
	{ET_Healths, &CPhysic::EH_Healths},
	{ET_PhysicHealths, &CPhysic::EH_PhysicHealths},
	{ET_InflictDamage, &CPhysic::EH_InflictDamage},
	{ET_Hide, &CPhysic::EH_Hide},
	{ET_SetPosition, &CPhysic::EH_SetPosition},
	{ET_Teleport, &CPhysic::EH_Teleport},
	{ET_MoveablePhysic, &CPhysic::EH_MoveablePhysic},
	{ET_ShootableEntity, &CPhysic::EH_ShootableEntity},
	{ET_EnableLuaCallback, &CPhysic::EH_EnableLuaCallback},
	{ET_DetachTimer, &CPhysic::EH_DetachTimer},
	{ET_PhysicFlameSettings, &CPhysic::EH_PhysicFlameSettings},
	{ET_Flame, &CPhysic::EH_Flame},
	{ET_PhysicControlDestruction, &CPhysic::EH_PhysicControlDestruction},
	{ET_PhysicControlTouchScanners, &CPhysic::EH_PhysicControlTouchScanners},
	{ET_Blink, &CPhysic::EH_Blink},
	{ET_JointOverForce, &CPhysic::EH_JointOverForce},
	{ET_Mass, &CPhysic::EH_Mass},
	{ET_ContactDamage, &CPhysic::EH_ContactDamage},
	{ET_Extinguisher, &CPhysic::EH_Extinguisher},
	{ET_FirstEffect, &CPhysic::EH_FirstEffect},
	{ET_Active, &CPhysic::EH_Active},
	{ET_NoStorm, &CPhysic::EH_NoStorm},
	{ET_NoVelLimit, &CPhysic::EH_NoVelLimit},
	{ET_KickMass, &CPhysic::EH_KickMass},
	{ET_FullLockNode, &CPhysic::EH_FullLockNode},
	{ET_OnlyForcedPush, &CPhysic::EH_OnlyForcedPush},
	{ET_ClearCollideBits, &CPhysic::EH_ClearCollideBits},
};

bool CPhysic::PostToSelf(i32 id) {
	EventPtr event = NewEvent(id);
	const bool posts = event != nullptr;
	Post(std::move(event));
	return posts;
}

// While the physics stands still, nothing can be pushed.
static bool IsStepperHeld() {
	return !g_pPhysicThread || g_pPhysicThread->m_nPendingSteps == 0;
}

// --- Pushes

// A push on the body itself. The explosions and shots of some objects weigh more than those of others.
static void PushBody(dxBody* body, const QVec3& hit, const QVec3& impulse) {
	const QVec3 at = ToPhysic(hit);
	dVector3 point = {at.x, at.y, at.z, 0};
	const dVector3 force = {impulse.x, impulse.y, impulse.z, 0};
	dVector3 torque = {};
	dBodyGetTorqueOfForceAtPos(body, point, force, torque);
	if (dBodyAttachApplyLoad(body, force) && dBodyGetActiveGeom(body)) {
		dGeomEnable(dBodyGetActiveGeom(body));
	}
	dBodyAddForceAndTorque(body, force, torque);
}

void CPhysic::EH_PushPhysics(CEvent* event) {
	enum PushMode : i32 { BREAK = 2, CHOOSE_BODY = 3 };
	const CVarsContainer& args = event->args;
	const i32 mode = game_physic_push_mode.Int();
	if (mode == CHOOSE_BODY) {
		if (g_pPhysicThread) {
			g_pPhysicThread->m_pWatchedBody = m_pBody;
		}
		return;
	}
	if (IsStepperHeld() || (m_dwPhysicFlags & (EPHF_FAKE | EPHF_HIDDEN | EPHF_DESTROYED))) {
		return;
	}
	const f32 strength = args.GetFloat(1);
	const QVec3 hit = args.GetVector(2), source = args.GetVector(3);
	dxGeom* geom = args.count > 4 && args.GetInt(4) ? PhysicFindGeom(GetGeom(), args.GetInt(4)) : nullptr;
	const i32 flags = args.count > 5 ? args.GetInt(5) : 0;
	if ((m_dwPhysicFlags & EPHF_ONLYFORCEDPUSH) && !(flags & PPF_FORCED)) {
		return;
	}
	if (geom && m_pExtinguisher && m_pExtinguisher->state == PhysicExtinguisher::ARMED) {
		StartExtinguisher(hit, source);
	}
	if (m_dwPhysicFlags & EPHF_CONTROLLED) {
		return;
	}
	if (strength > m_fOverForce) {
		BreakJoints();
	} else if (m_dwPhysicFlags & EPHF_GRADUALOVERFORCE) {
		m_fOverForce -= strength;
	}

	if (!geom) {
		geom = GetGeom();
	}
	const bool awake = EnablePhysic();
	if (mode == BREAK) {
		if (geom) {
			dGeomConstructionHit(geom, nullptr);
		}
		return;
	}
	const QVec3 impulse = Normalized(hit - source) * strength;
	if (awake) {
		f32 factor = 1;
		if (flags & PPF_SPLASH) {
			factor = m_fSplashKickMass * game_physic_global_splash_kick_factor.Float();
		} else if (flags & PPF_BULLET) {
			factor = m_fBulletKickMass * game_physic_global_bullet_kick_factor.Float();
		}
		PushBody(m_pBody, hit, impulse * factor);
	}
	// The strength of a construction doesn't depend on how far it is pushed.
	if (geom) {
		const dxConstructionLoad load = {{impulse.x, impulse.y, impulse.z, 0}, {}};
		dGeomConstructionHit(geom, &load);
	}
}

static void TellDetached(CEntity* entity, const CEntity* other) {
	const CPhysic* physic = CPhysic::From(entity);
	if (physic && other && (physic->m_dwPhysicFlags & EPHF_LUACALLBACK)) {
		CLuaScript::OnJointDetached(entity->dwNumber, other->dwNumber);
	}
}

void CPhysic::BreakJoints() {
	nLoopSound = -1;
	for (const PhysicJointHandler* handler = m_pJointHandlers; handler; handler = handler->next) {
		if (CEntity* joint = g_pEM->GetEntityOfType(handler->joint, ET_PHYSICJOINT)) {
			const PhysicJointDesc& desc = static_cast<CPhysicJoint*>(joint)->m_Desc;
			CEntity* first = g_pEM->GetEntityAt(desc.body1);
			CEntity* second = g_pEM->GetEntityAt(desc.body2);
			TellDetached(first, second);
			TellDetached(second, first);
		}
	}
	DeleteJointHandlers();
}

// --- Pulls

void CPhysic::EH_PullPhysics(CEvent* event) {
	static constexpr f32 FOR_GOOD = 999999, ONE_FRAME = 0.01f;
	const CVarsContainer& args = event->args;
	if (IsStepperHeld()) {
		return;
	}
	const f64 now = GetGameMoment();
	if (args.count < 2) {
		EnablePhysic();
		m_pPullBody = m_pBody;
		m_vPullTarget = ToPhysic(origin);
		m_fPullEnd = now + (args.count == 1 ? args.GetFloat(0) : FOR_GOOD);
		return;
	}
	// This event has to be repeated in every frame to keep pulling.
	dxBody* body = PhysicFindBody(GetGeom(), args.GetInt(1));
	m_pPullBody = body && dBodyGetData(body) == static_cast<CPhysicBase*>(this) ? body : nullptr;
	if (m_pPullBody) {
		EnablePhysic();
		m_vPullTarget = ToPhysic(args.GetVector(0));
		m_fPullEnd = now + ONE_FRAME;
	}
}

// --- Waking and ending

void CPhysic::EH_DisablePhysic(CEvent* event) {
	if (m_dwPhysicFlags & EPHF_ENABLED) {
		DisablePhysic();
	}
}

// A hidden object stays asleep. Nothing would support it, and it would be gone when it is shown again.
void CPhysic::EH_EnablePhysic(CEvent* event) {
	if (!(dwFlags & EF_HIDDEN) && !(m_dwPhysicFlags & EPHF_ENABLED) && EnablePhysic() && event->args.count > 0 &&
	    event->args.GetInt(0) == 1) {
		dBodyResetAutoDisable(m_pBody);
	}
}

void CPhysic::EH_ClearCollideBits(CEvent* event) {
	u32 bits = 0;
	for (i32 i = 0; i < event->args.count; i++) {
		bits |= u32(event->args.GetInt(i));
	}
	dxGeom* geom = GetGeom();
	if (geom && (dGeomGetCollideBits(geom) & bits)) {
		dGeomSetCollideBits(geom, dGeomGetCollideBits(geom) & ~bits);
		dGeomUpdateCollideMask(geom);
	}
}

// --- Fire

void CPhysic::EH_Flame(CEvent* event) {
	const CVarsContainer& args = event->args;
	const i32 wanted = args.GetInt(0);
	SetOnFire(wanted > 0 ? wanted : SpreadTime(m_nFlameDuration), args.count <= 1 || args.GetInt(1) != 0);
	if (args.count > 2) {
		m_nDestructionEffect = g_pEffMgr ? g_pEffMgr->GetEffectId(args.GetString(2)) : -1;
		if (m_nDestructionEffect == -1) {
			gm->Error(0, "Flame effect name is invalid '%s'", args.GetString(2));
		}
		m_dwPhysicFlags |= EPHF_DESTRUCTIBLE | EPHF_TOUCHSCANNERS;
	}
}

// --- Hiding

void CPhysic::WakeAround(const BBox& worldBox) {
	static constexpr QVec3 REACH = {200, 200, 200};
	g_pEM->PostEventInBox({worldBox.min - REACH, worldBox.max + REACH}, ET_ODEPHYSIC | ET_MONSTER, MakeEvent(ET_EnablePhysic, 1), 0);
}

void CPhysic::PrepareRemoval() {
	WakeAround(*GetWorldBoxCached());
	ReleaseJointHandlers();
}

// What hung on it falls, too.
void CPhysic::LeaveWorld() {
	DeleteJointHandlers();
	if (dxGeom* geom = GetGeom()) {
		dGeomDisable(geom);
	}
	Hide(false);
}

void CPhysic::ShowObject(bool show) {
	if (bool(dwFlags & EF_HIDDEN) == show) {
		WakeAround(*GetWorldBoxCached()); // what lies on it falls, and what lies where it appears gives way
	}
	HideInPlace(!show);
	if (dxGeom* geom = GetGeom()) {
		if (show) {
			dGeomEnable(geom);
		} else {
			dGeomDisable(geom);
		}
	}
	// Without its shape nothing would support it, and it would fall out of the level.
	if (m_pBody && show) {
		dBodyUnfreeze(m_pBody);
		EnablePhysic();
	} else if (m_pBody) {
		dBodyFreeze(m_pBody);
	}
}

// For a part of a construction that isn't its master: lets the master handle the event, or waits for the
// next frame while the construction sorts itself out. False when the object can do it itself.
bool CPhysic::CopyEventToMaster(CEvent* event) {
	CPhysic* owner = GetOwner(m_pBody);
	if (!owner) {
		gm->DPrintf("Attempt to unhide unstable construction pospond to next frame ");
		Post(event->Clone());
		return true;
	}
	if (IsMaster()) {
		return false;
	}
	if (owner->IsMaster()) {
		owner->Post(event->Clone());
	} else {
		gm->DPrintf("Attempt to unhide unstable construction (not a master) pospond to next frame ");
		Post(event->Clone());
	}
	return true;
}

void CPhysic::EH_Hide(CEvent* event) {
	const bool show = event->args.GetInt(1) == 0;
	const bool isPart = m_dwPhysicFlags & EPHF_CONSTRUCTIONPART;
	if (show && (m_dwPhysicFlags & (EPHF_HIDDEN | EPHF_FAKE))) {
		if (!Unhide()) {
			CopyEventToMaster(event);
		}
	} else if (!show && !isPart && (m_dwPhysicFlags & EPHF_FIRSTUPDATE)) {
		// The object is still being built, and will come into the world hidden.
		SetFlags(true, EF_HIDDEN);
		m_dwPhysicFlags |= EPHF_HIDDEN;
	} else if (!isPart) {
		if (bool(dwFlags & EF_HIDDEN) == show) {
			ShowObject(show);
		}
	} else if (!CopyEventToMaster(event)) {
		ShowObject(show);
		ForEachLinked([show](CPhysic& part) { part.ShowObject(show); });
	}
}

void CPhysic::EH_PhysicControlDestruction(CEvent* event) {
	if (m_dwState & ESB_DELETED) {
		return;
	}
	const bool on = event->args.count > 0 && event->args.GetInt(0) != 0;
	if (!(m_dwPhysicFlags & EPHF_CONSTRUCTIONPART)) {
		SetPhysicFlags(EPHF_CONTROLLED, on);
		return;
	}
	CPhysic* owner = GetOwner(m_pBody);
	if (!owner || !GetGeom()) {
		gm->Warning(0, "Attempt to control of unstable construction...");
		return;
	}
	dGeomSetConstructionGround(GetGeom(), on);
	owner->SetPhysicFlags(EPHF_CONTROLLED, on);
	owner->ForEachLinked([on](CPhysic& part) { part.SetPhysicFlags(EPHF_CONTROLLED, on); });
}
