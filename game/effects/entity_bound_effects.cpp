// Effects that change the entity on which they are cast. All but the light need one.
#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "game/core/random.h"
#include "game/effects/effect_classes.h"
#include "game/effects/flame.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/forces/physic_force_lines.h"
#include "game/weapons/weapon.h"

static constexpr QVec3 UP = {0, 1, 0};

// --- Shot

std::vector<TStructField> CShootEffect::GetTemplate() {
	std::vector<TStructField> fields = GetSoundFields(Naming::Free);
	for (const TStructField& field : {
			 MakeField("shoteffect", m_ShotEffect),
			 MakeField("riceffect", m_RicochetEffect),
			 MakeField("mod", m_ModName),
			 MakeField("entity", m_Target),
			 MakeField("aim_angle", m_fAimAngle),
			 MakeField("damage", m_fDamage),
			 MakeField("kick", m_fKick),
			 MakeField("hspread", m_fHorizontalSpread),
			 MakeField("vspread", m_fVerticalSpread),
			 MakeField("fin_damage", m_fFinalDamage),
			 MakeField("max_dist", m_fRange),
		 }) {
		fields.push_back(field);
	}
	return fields;
}

void CShootEffect::OnParsed() {
	m_nMod = ReadEffectMod(m_ModName, m_nMod);
}

void CShootEffect::Execute(const EffectCast& cast) {
	static constexpr i32 RICOCHETS = 2;
	if (AreEffectsSilenced() || !cast.entity) {
		return;
	}
	CStdEffect::Execute(cast);
	CEntity& entity = *cast.entity;
	QVec3 origin = entity.origin;
	QVec3 direction = AngleForward(entity.angles);
	entity.SendEffect(ENTITY_FX_FLAK_FIRE, cast.info.value_or(-1));
	if (cast.info) {
		origin = cast.origin.value_or(origin);
		direction = cast.direction.value_or(UP);
	}
	if (const CEntity* target = m_Target.IsEmpty() ? nullptr : g_pEM->FindEntityByName(m_Target.text)) {
		const QVec3 way = target->origin - origin;
		if (m_fAimAngle * VectorLength(way) < Dot(way, direction)) {
			direction = Normalized(way);
		}
	}
	TShotValues values;
	values.damage = m_fDamage;
	values.force = m_fKick;
	values.hitEffect = EFX_BULLET_HIT;
	values.ricochetEffect = EFX_BULLET_RICOCHET;
	values.horizontalSpread = m_fHorizontalSpread;
	values.verticalSpread = m_fVerticalSpread;
	values.range = m_fRange;
	values.carried = m_fFinalDamage;
	values.ricochets = RICOCHETS;
	values.meansOfDeath = m_nMod;
	values.flags = ESF_TRACER_ALWAYS | ESF_PLANE_HIT | ESF_TRACER_STYLE3;
	TLeadShot shot;
	shot.Init(&entity, origin, direction, values);
	CWeapon::AddLeadShot(shot);
}

// --- Fire

std::vector<TStructField> CFlameEffect::GetTemplate() {
	std::vector<TStructField> fields = GetSoundFields(Naming::Free);
	for (const TStructField& field : {
			 MakeField("modelname", m_Model),
			 MakeField("maxbbox", m_BoxMax),
			 MakeField("minbbox", m_BoxMin),
			 MakeField("healthsonsecond", m_fDamagePerSecond),
			 MakeField("ttl", m_dwLifeTime),
		 }) {
		fields.push_back(field);
	}
	return fields;
}

void CFlameEffect::Precache(const char* mapName, const TClientRecord* client) {
	if (NeedsPrecache(mapName, client)) {
		m_nModel = RegisterOwnModel(m_Model);
		CStdEffect::Precache(mapName, client);
	}
}

void CFlameEffect::Execute(const EffectCast& cast) {
	if (AreEffectsSilenced() || !cast.entity) {
		return;
	}
	CStdEffect::Execute(cast);
	CFlame* flame = CFlame::IgniteAt(cast.origin.value_or(cast.entity->origin), cast.room, i32(m_dwLifeTime), m_fDamagePerSecond, m_nModel,
	                                 cast.entity->m_nGroundEntity);
	if (!flame) {
		return;
	}
	flame->Send(MakeEvent(ET_BoundBox, "boundbox", m_BoxMin.m_vValue, m_BoxMax.m_vValue));
}

// --- Push

std::vector<TStructField> CPushEffect::GetTemplate() {
	std::vector<TStructField> fields = GetNameFields(Naming::Free);
	fields.push_back(MakeField("dir", m_Direction));
	fields.push_back(MakeField("force", m_fForce));
	fields.push_back(MakeField("randomangle", m_fRandomAngle));
	fields.push_back(MakeField("global", m_bGlobal));
	return fields;
}

void CPushEffect::OnParsed() {
	m_Direction.m_vValue = Normalized(m_Direction.m_vValue);
	m_fRandomAngle = std::clamp(m_fRandomAngle, 0.0f, 89.0f);
}

// A direction at that angle to another one, turned at random around it.
static QVec3 TurnAway(const QVec3& direction, f32 angle) {
	QEuler upward = VectorToAngles(direction);
	upward.elevation += 90;
	const QVec3 u = Normalized(AngleForward(upward));
	const QVec3 v = Normalized(Cross(u, direction));
	const QVec3 w = Normalized(Cross(v, u)); // the direction itself
	const f32 round = f32(Random()) / f32(RANDOM_MAX) * 359.99f;
	const QVec3 share = AngleForward({90 - angle, round, 0});
	return u * share.x + w * share.y + v * share.z;
}

void CPushEffect::Execute(const EffectCast& cast) {
	static constexpr i32 MEANS = 18;
	if (AreEffectsSilenced() || !cast.entity) {
		return;
	}
	CStdEffect::Execute(cast);
	CEntity& entity = *cast.entity;
	const QVec3& given = m_Direction.m_vValue;
	const QVec3 direction = TurnAway(m_bGlobal ? given : RotateVector(given, AxesFromAngles(entity.angles)), m_fRandomAngle);
	PhysicDrawForce(entity.origin, direction * 10000, 0xff00ff00);
	entity.Post(MakeEvent(ET_PushPhysics, entity.dwNumber, m_fForce, entity.origin, entity.origin - direction * 100, 0, MEANS));
}

// --- Model

std::vector<TStructField> CChangeModelEffect::GetTemplate() {
	std::vector<TStructField> fields = GetNameFields(Naming::Free);
	fields.push_back(MakeField("modelname", m_Model));
	return fields;
}

void CChangeModelEffect::Precache(const char* mapName, const TClientRecord* client) {
	if (NeedsPrecache(mapName, client)) {
		m_nModel = RegisterOwnModel(m_Model);
		CStdEffect::Precache(mapName, client);
	}
}

void CChangeModelEffect::Execute(const EffectCast& cast) {
	CStdEffect::Execute(cast);
	if (!AreEffectsSilenced() && cast.entity && m_nModel != -1) {
		cast.entity->RunInitServer(m_Model);
	}
}

// --- Light

std::vector<TStructField> CDynamicLightEffect::GetTemplate() {
	return {
		MakeField("life_time", m_fLifeTime), MakeField("start_radius", m_fStartRadius), MakeField("end_radius", m_fEndRadius),
		MakeField("color_r", m_vColour.x),   MakeField("color_g", m_vColour.y),         MakeField("color_b", m_vColour.z),
		MakeField("offset", m_Offset),
	};
}

void CDynamicLightEffect::Execute(const EffectCast& cast) {
	CStdEffect::Execute(cast);
	if (AreEffectsSilenced()) {
		return;
	}
	const QVec3& offset = m_Offset.m_vValue;
	QVec3 place = cast.origin.value_or(QVec3{}) + offset;
	if (cast.entity) {
		QVec3 forward, up, side;
		AngleVectors(cast.entity->angles, &forward, &up, &side);
		place = cast.entity->origin + forward * offset.x + side * offset.y + up * offset.z;
	}
	gm->SendClientFX(
		ClientFXRecord(EFX_DYNAMIC_LIGHT).SetOrigin(place).SetAuxpos(m_vColour).SetExtra(m_fLifeTime, m_fStartRadius, m_fEndRadius));
}
