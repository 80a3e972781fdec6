#include "game/creatures/monster.h"

#include <cmath>
#include <cstdarg>
#include <cstdio>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/math/matrix.h"
#include "engine/render.h"
#include "engine/trace_records.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/core/ai_cvars.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/level_text.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/hit_zones.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/forces/telekinetic_storm.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/world/physic_cvars.h"
#include "game/weapons/weapon.h"

static constexpr u32 EF_CREATURE = 0x40000; // clients know its meaning

CMonster::CMonster()
	: m_fMaxHealth(ai_actorhealths.Float()), m_nAttackType(EAT_UNDEFINED), m_nBodySoundTime(GetGameTime()),
	  m_fFlameDamageLimit(game_cfg_actor_flame_damage_limit.Float()), m_fTouchForceStart(game_physic_touch_forcestart.Float()),
	  m_fViewAngleCos(f32(std::cos(m_fViewAngle * RADIANS_PER_DEGREE))) {
	dwFlags |= EF_CREATURE;
}

// The ragdoll of a creature that lies knocked down has already been returned (ReleaseLinkedObject).
CMonster::~CMonster() {
	UnregisterFromAI();
	DeleteObject(m_pAttackBrain);
	DeleteObject(m_pShadow);
	for (CWeapon*& weapon : m_pWeapons) {
		DeleteObject(weapon);
	}
	delete m_pRagdoll;
	m_pRagdoll = nullptr;
	DeleteObject(m_pStorm);
	RemoveSplinters();
	DeleteObject(m_pHitZones);
}

void CMonster::RemoveSplinters() {
	if (CRagdollPhysic* splinters = GetSplinterRagdoll()) {
		splinters->RemoveChain();
	}
	DeleteObject(m_pSplinter);
}

// --- Settings

void CMonster::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	CEntity::ReadPropertiesFromScript(settings, object);
	InitModelTags();
	m_dwHiddenWeapons |= 1u << EWI_MELEE;
	m_SpawnBox = BBoxMoved(*GetLocalBox(), origin);
	InitTagArray();
}

void CMonster::RunInitServer(const TShortString& modelName) {
	RemoveSplinters(); // the new model names its own
	CEntity::RunInitServer(modelName);
	InitModelTags();
	m_dwState &= ~ESB_CHANNELS_PUSHED;
	InitTagArray();
}

// --- Body, eyes and weapon, which are lower while the creature ducks

BBox* CMonster::GetLocalBox() {
	return m_pShadow && (m_pShadow->m_dwState & SHS_DUCKED) ? &m_DuckedBox : &localBox;
}

void CMonster::GetCenterOffset(QVec3& out) {
	out = m_vViewOffset + (m_vDuckedViewOffset - m_vViewOffset) * m_fDuckFraction;
}

// The offset turns with the look but stays level. An offset straight above the origin doesn't turn.
void CMonster::GetAttackStartPosition(QVec3& out) {
	const QVec3 offset = m_vWeaponOffset + (m_vDuckedWeaponOffset - m_vWeaponOffset) * m_fDuckFraction;
	QVec3 turned;
	if (offset.x != 0 || offset.z != 0) {
		QVec3 look, forward, side;
		GetForward(look);
		AngleVectors(VectorToAngles(look), &forward, nullptr, &side);
		turned = forward * offset.x + side * offset.z;
	}
	turned.y += offset.y;
	out = origin + turned;
}

CPhysicShadow* CMonster::GetMover() {
	return m_pShadow;
}

QMatrix4 CMonster::GetTagMatrix(i32 tag) {
	return IDENTITY_MATRIX;
}

// --- Movement

bool CMonster::IsMoving() {
	static constexpr f32 STANDING = 2500;
	return VectorLength(m_vVelocity) > STANDING;
}

bool CMonster::AIR_IsMoved() {
	return VectorLengthSquared(m_vVelocity) > 0;
}

// Adds the angles separately, without wrapping the result.
void CMonster::GetOrientationAngles(QEuler& out) {
	QVec3 look;
	GetForward(look);
	out = VectorToAngles(look);
	out.elevation -= angles.elevation;
	out.heading -= angles.heading;
	out.roll -= angles.roll;
}

// Reset at each call, because scripts may write to it.
QVec3& CMonster::AIR_LastEnemyPos() {
	static QVec3 nowhere;
	return nowhere = {};
}

// --- For developers

void CMonster::DebugPrintf(const char* format, ...) {
	const bool isHeard = m_dwType == ET_PLAYER || (m_dwType == ET_TECHNICS && (m_nParty == EAP_NEUTRAL || m_nParty == EAP_PLAYER));
	if (isHeard) {
		char text[1024];
		va_list arguments;
		va_start(arguments, format);
		std::vsnprintf(text, sizeof text, format, arguments);
		va_end(arguments);
		CEntity::DebugPrintf("%s", text);
	}
}

static void DrawSpot(const QVec3& at, f32 radius, u32 colour) {
	gm->pRender->DrawSphere(&at, radius, colour);
}

// Marks the place where a creature is stuck.
static void DrawStuckMark(CMonster& monster) {
	TraceResult where;
	g_pEM->TraceEx(&where, &monster, monster.origin, monster.origin, *monster.GetLocalBox(), 0, 0, true);
	if (where.startSolid) {
		DrawSpot(monster.origin, 2000, 0xFFFF0000);
	}
}

void CMonster::DebugDraw() {
	if (!gm->pRender || !(game_debugentities || game_draworigins || game_drawdynamiccollision)) {
		return;
	}
	const bool isAsleep = m_nAIIndex == -1;
	if (m_pShadow) {
		m_pShadow->DebugDraw();
	}
	if (isAsleep) {
		DrawStuckMark(*this);
	}
	for (const TVisibilityPoint& point : VISIBILITY_POINTS) {
		if ((m_dwVisibilityPoints & point.dwMask) && point.nId != BP_SCARE) {
			QVec3 at;
			GetOrigin(at, point.nId);
			DrawSpot(at, 100, 0xFF00FF00);
		}
	}
	CEntity::DebugDraw();
	DrawLevelText(origin, isAsleep ? "SLEEP %d" : "AWAKEN %d", GetRoomNumber());
	if (m_pRagdoll) {
		gm->pRender->DrawBox(m_pRagdoll->GetWorldBoxCached(), 0xFFFFFFFF, nullptr, false);
	}
}
