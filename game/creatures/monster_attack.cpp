// How a creature attacks: what its weapons can do now, where it aims, and who is in the way.
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior.h"
#include "game/core/ai_cvars.h"
#include "game/core/bits.h"
#include "game/core/random.h"
#include "game/creatures/monster.h"
#include "game/entities/event_arguments.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_manager.h"

// --- The weapons

CWeapon* CMonster::GetWeapon(i32 weapon) {
	const bool isCarried = weapon >= 0 && weapon < EWI_TOTAL && (m_dwWeaponMask & (1u << weapon));
	return isCarried ? m_pWeapons[weapon] : nullptr;
}

CWeapon* CMonster::GetCurrentWeapon() {
	return m_nCurrentWeapon >= 0 && m_nCurrentWeapon < EWI_TOTAL ? m_pWeapons[m_nCurrentWeapon] : nullptr;
}

i32 CMonster::GetCurrentWeaponType() {
	return g_pWeaponMgr ? g_pWeaponMgr->GetWeaponType(m_nCurrentWeapon) : EWT_NONE;
}

f32 CMonster::GetCurrentWeaponAmmoFilling() {
	CWeapon* weapon = GetCurrentWeapon();
	return weapon ? weapon->GetAmmoFilling() : 0;
}

bool CMonster::IsWeaponReady(i32 id, i32 fireMode) {
	CWeapon* weapon = GetWeapon(id);
	return weapon && weapon->IsFireModeUsable(fireMode);
}

bool CMonster::CanFireWeapon(i32 fireMode) {
	CWeapon* weapon = GetCurrentWeapon();
	return weapon && weapon->CanStartAttack(fireMode);
}

// The weapon may be empty, but there must be something left to load.
bool CMonster::IsReadyToFire() {
	CWeapon* weapon = GetCurrentWeapon();
	return weapon && weapon->GetClipAmmo() > 0 && weapon->IsIdle();
}

bool CMonster::IsCurrentWeaponSpecial() {
	CWeapon* weapon = GetCurrentWeapon();
	return weapon && weapon->IsAttackFinished();
}

bool CMonster::IsCurrentWeaponChangeReady() {
	CWeapon* weapon = GetCurrentWeapon();
	return !weapon || weapon->IsChangeWeaponReady();
}

bool CMonster::IsCurrentWeaponSwitching() {
	CWeapon* weapon = GetCurrentWeapon();
	return !weapon || weapon->IsSwitchComplete();
}

f32 CMonster::GetCurrentWeaponValue(i32 fireMode) {
	CWeapon* weapon = GetCurrentWeapon();
	return weapon ? weapon->GetMaxDist(fireMode) : 0;
}

i32 CMonster::GetCurrentWeaponState() {
	CWeapon* weapon = GetCurrentWeapon();
	return weapon ? i32(weapon->GetState()) : i32(EWST_NOT_READY);
}

f32 CMonster::GetWeaponValueA(i32 id, i32 fireMode) {
	CWeapon* weapon = GetWeapon(id);
	return weapon ? weapon->GetAttackDuration(fireMode) : 0;
}

f32 CMonster::GetWeaponValueB(i32 id, i32 fireMode) {
	CWeapon* weapon = GetWeapon(id);
	return weapon ? weapon->GetAttackMoveDistance(fireMode) : 0;
}

bool CMonster::IsCurrentWeaponOutOfAmmo() {
	CWeapon* weapon = GetCurrentWeapon();
	return weapon && weapon->IsOutOfAmmo();
}

// --- Aiming

QVec3 CMonster::GetAttackOrigin() {
	QVec3 start;
	GetAttackStartPosition(start);
	return start;
}

QVec3 CMonster::GetEyePosition() {
	QVec3 offset;
	GetCenterOffset(offset);
	return origin + offset;
}

void CMonster::ForwardToTargetOrigin(QVec3& out, CEntity* target, i32 point, i32 unused) {
	if (target) {
		target->GetOrigin(out, point);
	}
}

// Depends on how far the line of aim misses the point.
i32 CMonster::GetHitChanceAt(const QVec3& point, f32 radius) {
	QVec3 forward;
	GetAimForward(forward);
	const QVec3 start = GetAttackOrigin();
	const f32 distance = Distance(point, start + forward * std::max(Dot(point - start, forward), 0.0f));
	f32 chance = distance < radius ? (radius - distance) / radius * 100 : 0;
	// Creatures that aim well enough, but not perfectly, get some luck.
	const TAIDifficulty level = g_pAIManager && m_nParty < EAP_COUNT ? g_pAIManager->m_Difficulty[m_nParty] : TAIDifficulty();
	if (level.fEstimateNoise > 0 && (chance > 0 || distance < radius * level.fEstimateImprecision) && chance < level.fEstimateNoiseLimit) {
		chance += f32(RandomFloat(1 - chance, level.fEstimateNoise + 1));
	}
	return i32(std::clamp(chance, 0.0f, 100.0f));
}

namespace {

// The path of a shot, to test whether friends are in the way.
struct LineOfFire {
	// Whether the friend stands in the way.
	bool Meets(CMonster& friendly) const;
	// Whether an enemy is so near that no shot passes him.
	bool EndsAt(CEntity& enemy) const;
	f32 GetScatter(f32 along) const { return along * f32(std::tan(f64(std::max(angleLimit, 0.0f)) * RADIANS_PER_DEGREE)); }

	QVec3 start, direction, target;
	QVec3 offset; // from a creature's origin to the start of its shots
	f32 safeRadius;
	f32 angleLimit; // degrees; a value below 0 in these three is ignored
	f32 distanceLimit;
	f32 widestMargin;
	f32 cosineLimit;
};

// How a line passes a creature.
struct Passage {
	Passage(const LineOfFire& line, CEntity& other) {
		const BBox& box = *other.GetWorldBoxCached();
		const QVec3 centre = BBoxCenter(box);
		along = Dot(centre - line.start, line.direction);
		const QVec3 nearest = line.start + line.direction * along;
		aside = std::hypot(nearest.x - centre.x, nearest.z - centre.z);
		above = std::max(nearest.y - box.max.y, box.min.y - nearest.y);
		girth = (box.max.x - box.min.x) / 2;
	}
	f32 along;
	f32 aside; // from his middle
	f32 above; // his head, or below his feet; negative in between
	f32 girth;
};

} // namespace

bool LineOfFire::Meets(CMonster& friendly) const {
	static constexpr f32 TOO_CLOSE = 100, ROOM = 100;
	const QVec3 place = friendly.origin + offset;
	if (Distance(target, place) <= safeRadius) {
		return true;
	}
	const QVec3 way = place - start;
	const f32 distance = VectorLength(way);
	if (distance < TOO_CLOSE) {
		return true;
	}
	if (distanceLimit >= 0 && distance > distanceLimit) {
		return false;
	}
	const f32 along = Dot(way, direction), cosine = std::clamp(along / distance, -1.0f, 1.0f);
	if (cosine <= cosineLimit) {
		return false;
	}
	if (angleLimit >= 0 && f64(std::acos(cosine)) * DEGREES_PER_RADIAN < f64(angleLimit)) {
		return true;
	}
	if (along > Distance(start, target) && Distance(place, start + direction * along) <= safeRadius) {
		return true;
	}
	// Near the muzzle a shot needs little more room than his body, and farther away it scatters. With the widest margin everywhere somebody
	// would watch for ever how an enemy strikes a friend, because another one is at his side.
	const Passage passage(*this, friendly);
	const f32 margin = std::min(passage.girth + ROOM + GetScatter(passage.along), widestMargin);
	return passage.above < margin && passage.aside < margin;
}

bool LineOfFire::EndsAt(CEntity& enemy) const {
	static constexpr f32 MOMENT = 0.1f; // from the pull of the trigger until the shot arrives
	const Passage passage(*this, enemy);
	const f32 farthest = passage.aside + GetScatter(passage.along) + VectorLength(enemy.m_vVelocity) * MOMENT;
	return angleLimit >= 0 && passage.along > 0 && passage.above < 0 && farthest < passage.girth && !(enemy.m_dwState & ESB_DYING);
}

bool CMonster::IsLineOfFireClear(const QVec3& direction, const QVec3& target, f32 safeRadius, f32 angleLimit, f32 distanceLimit,
                                 f32 widestMargin, f32 cosineLimit) {
	if (!g_pAIManager) {
		return true;
	}
	const QVec3 start = GetAttackOrigin();
	LineOfFire line = {start, direction, target, start - origin, safeRadius, angleLimit, distanceLimit, widestMargin, cosineLimit};
	CEntity* enemy = AIR_GetEnemyPtr();
	if (enemy && line.EndsAt(*enemy)) {
		const f32 distance = Distance(start, enemy->origin + line.offset); // who stands behind him is safe
		line.distanceLimit = distanceLimit < 0 ? distance : std::min(distance, distanceLimit);
	}
	const CEntity* driver = m_Link.Get(); // a tank is linked to the soldier who moves it, and stands where he does
	for (i32 slot : g_pAIManager->m_Monsters) {
		CMonster& other = *g_pAIManager->m_Monsters[slot];
		const bool isNeutralVehicle = (other.m_dwType & ET_TECHNICS) && other.m_nParty == EAP_NEUTRAL;
		if (&other != this && &other != driver && !(other.m_dwState & ESB_DYING) && IsFriendParty(i32(other.m_nParty), i32(m_nParty)) &&
		    !isNeutralVehicle && !other.IsHitZoneBoxLow() && line.Meets(other)) {
			return false;
		}
	}
	return true;
}

// --- Attack types, for the minds of the AI

// Adds to the text what the creature was about to do.
static void Complain(CMonster& monster, const char* text, const char* name) {
	char line[256];
	FormatText(line, sizeof line, text, name);
	gm->Printf("%s", line);
	gm->Printf("%s", monster.GetAIDebugText());
	gm->Printf("%s", monster.GetBehaviorTreeText());
	if (!ai_disableforceattackpopup) {
		gm->Warning(0x10, "%s", line);
	}
}

void CMonster::SetAttackType(i32 type) {
	if (type == EAT_UNDEFINED || (m_pAttackBrain && type >= 0 && type < EAT_COUNT && m_pAttackBrain->IsTypeReady(type))) {
		m_nAttackType = type;
		return;
	}
	if (!m_pAttackBrain) {
		return;
	}
	gm->Printf("Attack type '%s' is not exist !!!", GetAttackTypeName(type));
	gm->Printf("%s", GetAIDebugText());
	gm->Printf("%s", GetBehaviorTreeText());
	if (!ai_disableforceattackpopup) {
		gm->Warning(0x10, "Attack type '%s' not exist !!!", GetAttackTypeName(type));
	}
}

// An attack type that the brain knows. Otherwise EAT_UNDEFINED, after a message.
i32 CMonster::ReadAttackType(const CEvent& event) {
	const char* name = event.args.GetString(1);
	const i32 type = GetAttackTypeByName(name);
	if (type < EAT_COUNT) {
		return type;
	}
	Complain(*this, "Attempt to force unknown attack type '%s'!!!", name);
	return EAT_UNDEFINED;
}

void CMonster::EnableAttackType(const CEvent& event, bool on) {
	if (!HasLeastArguments(event, 2, 1, "Monster", on ? "EnableAttackType" : "DisableAttackType")) {
		return;
	}
	const i32 type = m_pAttackBrain ? ReadAttackType(event) : EAT_UNDEFINED;
	if (type == EAT_UNDEFINED) {
		return;
	}
	const u32 bit = 1u << type;
	SetBits(m_pAttackBrain->m_dwEnabledTypes, bit, on);
	// It must last when a behaviour that restricts them for a while, such as reloading, puts the others back.
	CBehavior* behavior = m_dwType == ET_ACTOR ? static_cast<CActor*>(this)->m_pRootBehavior : nullptr;
	for (; behavior; behavior = behavior->m_pSubBehavior) {
		SetBits(behavior->m_EnabledTypes.Get(), bit, on);
	}
}

void CMonster::EH_WeaponTiming(CEvent* event) {
	static constexpr f32 LONGEST = 60;
	if (!HasLeastArguments(*event, 3, 1, "Monster", "WeaponTiming")) {
		return;
	}
	const i32 type = m_pAttackBrain ? ReadAttackType(*event) : EAT_UNDEFINED;
	if (type != EAT_UNDEFINED) {
		m_pAttackBrain->m_aAttackTypes[type].m_fShotDelay = std::clamp(event->args.GetFloat(2), 0.0f, LONGEST);
	}
}

void CMonster::EH_DisableAttacking(CEvent* event) {
	if (m_pAttackBrain) {
		m_pAttackBrain->m_dwFlags |= ABF_HOLD_FIRE;
	}
}

void CMonster::EH_EnableAttacking(CEvent* event) {
	if (m_pAttackBrain) {
		m_pAttackBrain->m_dwFlags &= ~ABF_HOLD_FIRE;
	}
}

void CMonster::EH_EnableAiming(CEvent* event) {
	if (!m_pAttackBrain) {
		return;
	}
	if (event->args.count < 2 || event->args.GetInt(1) != 0) {
		m_pAttackBrain->m_dwFlags &= ~ABF_DISABLED;
	} else {
		m_pAttackBrain->m_dwFlags |= ABF_DISABLED;
	}
}

void CMonster::EH_SetForcedAttack(CEvent* event) {
	const char* name = event->args.GetString(0);
	const i32 type = GetAttackTypeByName(name);
	if (type == EAT_UNKNOWN) {
		Complain(*this, "Attempt to force UNKNOWN attack type '%s'!!!", name);
	} else {
		SetAttackType(type);
	}
}
