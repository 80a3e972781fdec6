// The settings of physics objects. They come as events, mostly made from the lines of a model, where
// argument 0 is the keyword; scripts send the same.
#include <cstring>

#include "engine/game_import.h"
#include "game/core/bits.h"
#include "game/core/game_cvars.h"
#include "game/core/random.h"
#include "game/core/tagged_memory.h"
#include "game/effects/effects_manager.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/base/physic_extinguisher.h"

static constexpr const char* NO_MODEL = "unknow";

static bool HasArguments(const CEvent& event, i32 count, const char* setting) {
	if (event.args.count >= count) {
		return true;
	}
	gm->Error(1, "Incorrect arguments count in physic setting '%s'", setting);
	return false;
}

static bool HasArgumentsForModel(const CEvent& event, i32 count, const char* setting, const char* model) {
	if (event.args.count >= count) {
		return true;
	}
	gm->Error(1, "Incorrect arguments count in Physic setting '%s', model '%s'", setting, model);
	return false;
}

static bool IsWord(const CEvent& event, i32 argument, const char* word) {
	return event.args.count > argument && !std::strcmp(event.args.GetString(argument), word);
}

// False, with a report, when the argument is neither "on" nor "off".
static bool ReadSwitch(const CEvent& event, bool& on, const char* setting, const char* model) {
	on = IsWord(event, 1, "on");
	if (on || IsWord(event, 1, "off")) {
		return true;
	}
	gm->Error(1, "Incorrect arguments [on|off] allowed in Physic setting '%s', model '%s'", setting, model);
	return false;
}

// --- Damage

void CPhysic::EH_PhysicHealths(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (!HasArguments(*event, 2, "PhysicHealths")) {
		return;
	}
	if (args.GetInt(1) < 0) {
		gm->Error(1, "There is negativ argument number 1 in physic setting 'PhysicHealths'");
		return;
	}
	SetMaxHitPoints(args.GetFloat(1));
	m_fHealth = args.GetFloat(1);
	m_dwPhysicFlags |= EPHF_DESTRUCTIBLE;
	if (args.count > 2) {
		m_nDestructionEffect = g_pEffMgr ? g_pEffMgr->GetEffectId(args.GetString(2)) : -1;
		if (m_nDestructionEffect == -1) {
			gm->Error(0, "PhysicHealths effect name is invalid %s; mif %s", args.GetString(2), GetPrintName());
		}
	}
}

void CPhysic::EH_DetachTimer(CEvent* event) {
	if (!HasArguments(*event, 2, "DetachTimer")) {
		return;
	}
	if (event->args.GetInt(1) < 0) {
		gm->Error(1, "There is negativ argument number 1 in physic setting 'DetachTimer'");
		return;
	}
	m_nDetachSpread = event->args.GetInt(1);
}

void CPhysic::EH_PhysicFlameSettings(CEvent* event) {
	if (!HasArguments(*event, 2, "PhysicFlameSettings")) {
		return;
	}
	if (event->args.GetInt(1) < 0) {
		gm->Error(1, "There is a negativ argument number 1 in physic setting 'PhysicFlameSettings'");
		return;
	}
	m_nFlameDuration = event->args.GetInt(1);
	if (IsWord(*event, 2, "flamingalways")) {
		m_dwPhysicFlags |= EPHF_FLAMINGALWAYS;
	}
}

void CPhysic::EH_ContactDamage(CEvent* event) {
	if (event->args.count < 1) {
		gm->Warning(0, "Incorrect arguments count in physic setting 'ContactDamage'");
		return;
	}
	static constexpr f32 SETTLING = 100; // it may have been placed a little above what it stands on
	const CVarsContainer& args = event->args;
	const f32 height = args.Get(0).type == EVT_STRING ? -SETTLING : args.GetFloat(0);
	DeleteObject(m_pContactDamage);
	m_pContactDamage = MakeObject<PhysicContactDamage>(TAG_LEVEL, PhysicContactDamage{origin.y + height, 0});
}

void CPhysic::EH_Extinguisher(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (!HasArguments(*event, 6, "Extinguisher") || RandomPercent() >= args.GetInt(4)) {
		return;
	}
	if (!m_pExtinguisher) {
		m_pExtinguisher = MakeObject<PhysicExtinguisher>(TAG_LEVEL);
	}
	if (m_pExtinguisher) {
		m_pExtinguisher->state = PhysicExtinguisher::ARMED;
		m_pExtinguisher->thrust = args.GetFloat(1);
		m_pExtinguisher->longestTime = args.GetInt(2);
		m_pExtinguisher->shortestTime = args.GetInt(3);
		m_pExtinguisher->explodeChance = args.GetInt(5);
	}
}

void CPhysic::EH_FirstEffect(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (!HasArguments(*event, 5, "FirstEffect")) {
		return;
	}
	m_nFirstEffect = -1;
	m_nFirstBurnTime = 0;
	if (args.GetInt(4) > RandomPercent()) {
		m_nFirstEffect = g_pEffMgr ? g_pEffMgr->GetEffectId(args.GetString(1)) : -1;
		m_nFirstBurnTime = RandomBetween(args.GetInt(2), args.GetInt(3));
	}
}

// --- Pushes and joints

void CPhysic::EH_JointOverForce(CEvent* event) {
	if (!HasArgumentsForModel(*event, 2, "JointOverForce", GetModelNameOr(NO_MODEL))) {
		return;
	}
	m_fOverForce = event->args.GetFloat(1);
	if (IsWord(*event, 2, "gradual")) {
		m_dwPhysicFlags |= EPHF_GRADUALOVERFORCE;
	}
}

void CPhysic::EH_Mass(CEvent* event) {
	if (!HasArguments(*event, 2, "Mass")) {
		return;
	}
	m_fDamageMass = event->args.GetFloat(1);
	if (g_developer) {
		gm->Printf("set damage mass %f for '%s'", m_fDamageMass, GetModelNameOr("no model"));
	}
}

void CPhysic::EH_KickMass(CEvent* event) {
	if (!HasArguments(*event, 3, "KickMass")) {
		return;
	}
	m_fSplashKickMass = event->args.GetFloat(1);
	m_fBulletKickMass = event->args.GetFloat(2);
	if (g_developer) {
		gm->Printf("set splash kick mass %f; bullet kick mass %f  for '%s'", m_fSplashKickMass, m_fBulletKickMass,
		           GetModelNameOr("no model"));
	}
}

void CPhysic::EH_NoVelLimit(CEvent* event) {
	if (IsWord(*event, 1, "off")) {
		m_dwPhysicFlags2 &= ~EPHF2_NOVELLIMIT;
	} else {
		m_dwPhysicFlags2 |= EPHF2_NOVELLIMIT;
	}
	ApplyVelocityLimit();
}

// The library's mark of bodies on navigation nodes also lets them be as fast as they like.
void CPhysic::ApplyVelocityLimit() {
	if (!m_pBody) {
		return;
	}
	if (m_dwPhysicFlags2 & EPHF2_NOVELLIMIT) {
		physics::dBodySetLockNode(m_pBody);
	} else {
		physics::dBodyClearLockNode(m_pBody);
	}
}

// --- Who notices the object

void CPhysic::EH_MoveablePhysic(CEvent* event) {
	const char* model = GetModelNameOr(NO_MODEL);
	bool moves;
	if (!HasArgumentsForModel(*event, 2, "MoveablePhysic", model) || !ReadSwitch(*event, moves, "MoveablePhysic", model)) {
		return;
	}
	SetPhysicFlags(EPHF_FACTOCCUPYNODE | EPHF_OCCUPYNODEFREE, !moves);
	SetPhysicFlags(EPHF_OCCUPYNODEINCONSTRUCTION, IsWord(*event, 2, "nomove"));
}

void CPhysic::EH_FullLockNode(CEvent* event) {
	if (!HasArguments(*event, 2, "FullLockNode")) {
		return;
	}
	const bool on = IsWord(*event, 1, "on");
	if (!on && !IsWord(*event, 1, "off")) {
		gm->Error(1, "Incorrect argument '%s' in physic setting 'FullLockNode'", event->args.GetString(1));
		return;
	}
	m_dwPhysicFlags |= EPHF_FULLLOCKSET;
	SetPhysicFlags(EPHF_FULLLOCK, on);
}

void CPhysic::EH_ShootableEntity(CEvent* event) {
	const char* model = GetModelNameOr(NO_MODEL);
	bool on;
	if (!HasArgumentsForModel(*event, 2, "ShootableEntity", model) || !ReadSwitch(*event, on, "ShootableEntity", model)) {
		return;
	}
	SetPhysicFlags(EPHF_SHOOTABLE, on);
	SetShootable(on);
	SetPhysicFlags(EPHF_NOSHOTINCONSTRUCTION, IsWord(*event, 2, "noshot"));
}

void CPhysic::EH_PhysicControlTouchScanners(CEvent* event) {
	if (HasArgumentsForModel(*event, 2, "PhysicControlTouchScanners", GetModelNameOr(NO_MODEL))) {
		SetPhysicFlags(EPHF_TOUCHSCANNERS, event->args.GetInt(1) != 0);
	}
}

void CPhysic::EH_Blink(CEvent* event) {
	SetBits(m_dwState, ESB_BLINKING_ITEM, event->args.GetInt(1));
}
