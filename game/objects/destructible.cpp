#include "game/objects/destructible.h"

#include "engine/game_import.h"
#include "engine/model.h"
#include "engine/stream/media.h"
#include "engine/world.h"
#include "game/core/game_clock.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/core/resource_handles.h"
#include "game/effects/effects_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/hit_effect.h"
#include "game/weapons/shots/radius_damage.h"

static constexpr char UNKNOWN_EFFECT[] = "ERROR ! Error reading effect id for destructable object '%s'. Found unrecognized token '%s'";

const EventTable<CDestructible> CDestructible::s_Events = {
	{ET_InflictDamage, &CDestructible::EH_InflictDamage},
	{ET_DamageModel, &CDestructible::EH_DamageModel},
	{ET_DamageParms, &CDestructible::EH_DamageParms},
	{ET_SetExplosionType, &CDestructible::EH_SetExplosionType},
};

CDestructible::CDestructible() : m_nLastHitEffectTime(GetGameTime()) {
	m_dwType = ET_DESTRUCTIBLE;
	m_fHealth = 25;
	dwFlags |= EF_NO_MODEL_BOX;
	m_LinkLocker.Update(true);
}

// --- Settings

void CDestructible::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	CEntity::ReadPropertiesFromScript(settings, object);
	m_nIntactModel = nModel;
	if (room >= 0 && room < g_pEM->m_nRooms) {
		g_pEM->m_Rooms[room].AddRef(false);
	}
	PhysicQueueGeomSync(m_Contact, this);
	ReadHitEffect(*this, *settings, m_nHitEffectId, UNKNOWN_EFFECT);
	LockLinks();
}

// Its next update moves what physics and the soldiers know of it.
void CDestructible::SetOrigin(const QVec3& position) {
	CEntity::SetOrigin(position);
	m_dwState |= ESB_CHANGED_BY_EVENT;
}

void CDestructible::LockLinks() {
	static constexpr QVec3 MARGIN = {100, 100, 100};
	m_LinkLocker.Lock(*GetWorldBoxCached(), MARGIN);
}

void CDestructible::EH_DamageModel(CEvent* event) {
	const char* name = event->args.GetString(1);
	if (m_nDamageModels == MOST_DAMAGE_MODELS) {
		gm->Warning(0x10, "Couldn't add '%s' damage model, only %d damage models are allowed per single destructible entity", name,
		            MOST_DAMAGE_MODELS);
		return;
	}
	m_aDamageModels[m_nDamageModels++] = RegisterModel(name);
}

void CDestructible::EH_DamageParms(CEvent* event) {
	const char* model = m_pModel ? m_pModel->GetName() : "<unknown model>";
	if (event->args.count < 2) {
		gm->Error(0, "Incorrect arguments count in Destructible setting 'DamageParms' for model '%s'", model);
		return;
	}
	const char* effect = event->args.GetString(1);
	m_nHitEffectId = g_pEffMgr ? g_pEffMgr->GetEffectId(effect) : -1;
	if (m_nHitEffectId == -1) {
		gm->Error(0, UNKNOWN_EFFECT, model, effect);
	}
}

// --- Hit and destroyed

void CDestructible::EH_InflictDamage(CEvent* event) {
	if (!(dwFlags & EF_NOT_SOLID)) {
		CastHitEffect(*this, m_nHitEffectId, m_nLastHitEffectTime, event->args.GetVector(6), {});
		m_fHealth -= event->args.GetFloat(2);
		g_pEM->WakeEntity(this, 1); // a script may have told it directly
	}
}

i32 CDestructible::Update() {
	CEntity::Update();
	AdvanceModel();
	if (!(m_dwState & ESB_DYING) && m_fHealth <= 1) {
		Destroy();
	}
	if (m_dwState & ESB_CHANGED_BY_EVENT) {
		PhysicQueueGeomSync(m_Contact, this);
		if (!(m_dwState & ESB_DYING)) {
			LockLinks();
		}
	}
	return 1;
}

void CDestructible::Destroy() {
	m_LinkLocker.Unlock();
	SetAnim("default", 0);
	if (m_nDamageModels > 0) {
		ShowDamage();
	}
	SetFlags(true, EF_NOT_SOLID);
	PhysicQueueGeomSync(m_Contact, this);
	m_dwState |= ESB_DYING;
	LeaveTriggers();
	RadiusDamageAtEntity(m_fExplosionRadius, m_fExplosionDamage, m_fExplosionPush, MOD_HAZARDOUS_ENVIRONMENT, this, NO_ENTITY, -1, -1, -1);
	if (m_nDestroyEffectId != -1 && g_pEffMgr) {
		g_pEffMgr->CreateEffect(m_nDestroyEffectId, this);
	}
}

// Replaces the intact model by one of the damaged ones.
void CDestructible::ShowDamage() {
	const i32 chosen = m_nDamageModels == 1 ? 0 : Random() % m_nDamageModels;
	IModel* model = gm->pWorld->GetModel(m_aDamageModels[chosen]);
	if (!model) {
		return;
	}
	ReleaseModel();
	nModel = m_aDamageModels[chosen];
	m_pModel = model;
	dwFlags = model->GetPartCount(0) ? dwFlags & ~EF_NO_MODEL_ANIMATION : dwFlags | EF_NO_MODEL_ANIMATION;
	m_dwState &= ~(ESB_CHANNELS_PUSHED | ESB_LEVEL_MODEL);
	UpdateAnimStates(true);
	SetAnim("break", 0);
}

void CDestructible::Archive(CMedia& media) {
	MarkClass(media, "CDestructible");
	CEntity::Archive(media);
	m_Contact.Archive(media);
	media.ArchiveUnsigned(m_nDamageModels);
	if (!media.Require(m_nDamageModels >= 0 && m_nDamageModels <= MOST_DAMAGE_MODELS, "number of damage models")) {
		return;
	}
	for (i32 i = 0; i < m_nDamageModels; i++) {
		media.ArchiveUnsigned(m_aDamageModels[i]);
	}
	media.ArchiveUnsigned(m_nIntactModel);
	for (f32* value : {&m_fExplosionRadius, &m_fExplosionDamage, &m_fExplosionPush}) {
		media.Archive(*value);
	}
	ArchiveEffectId(media, m_nDestroyEffectId);
	ArchiveEffectId(media, m_nHitEffectId);
	ArchiveGameTime(media, m_nLastHitEffectTime);
	if (media.saving || media.failed) {
		return;
	}
	if (!(m_dwState & ESB_DYING)) {
		LockLinks();
	}
	if (!(m_dwState & ESB_DELETED)) {
		PhysicQueueGeomSync(m_Contact, this);
	}
}
