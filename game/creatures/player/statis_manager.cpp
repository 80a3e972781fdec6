#include "game/creatures/player/statis_manager.h"

#include <algorithm>
#include <cmath>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/core/game_clock.h"
#include "game/core/linked_list.h"
#include "game/core/random.h"
#include "game/core/resource_handles.h"
#include "game/creatures/monster.h"
#include "game/effects/sound_channels.h"
#include "game/entities/entity_settings.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/objects/physic_bullet.h"
#include "game/physics/world/physic_cvars.h"
#include "game/scripting/lua/lua_script.h"

using BulletList = TLinkedList<CPhysicBullet, &CPhysicBullet::m_pNext, &CPhysicBullet::m_pPrev>;

CStatisManager* g_pStatisManager = nullptr;

// The models of caught objects: a bullet, then splinters.
static constexpr const char* MODELS[] = {"models/mifs/objects/bullet.mif", "models/mifs/objects/splinter1.mif",
                                         "models/mifs/objects/splinter2.mif", "models/mifs/objects/splinter3.mif"};

void CStatisManager::Reset() {
	m_pHead = m_pTail = nullptr;
	m_nState = STS_OFF;
	m_nStartTime = {};
	m_Owner = m_EnergyOwner = m_PendingOwner = {};
	m_Pending = {};
}

// --- Who holds the field

// The interface is a part of the owner.
CStatisOwner* CStatisManager::GetEnergySource() const {
	return m_EnergyOwner.Get() ? m_Parameters.m_pOwner : nullptr;
}

bool CStatisManager::HasEnoughEnergy() const {
	CStatisOwner* source = GetEnergySource();
	return source && source->GetEnergy() >= m_Parameters.m_fEnergyForReturn;
}

bool CStatisManager::Start(CEntity* owner, const CStatisParameters& parameters) {
	static constexpr f32 LEAST_ENERGY = 1;
	if (!owner || m_nState != STS_OFF) {
		return false;
	}
	if (!parameters.m_pOwner || parameters.m_pOwner->GetEnergy() < LEAST_ENERGY) {
		owner->PlaySound(CHAN_BODY, m_Sounds.noenergy);
		return false;
	}
	m_Parameters = parameters;
	m_Parameters.m_fSumWeight = m_Parameters.m_fHealths = 0;
	m_Owner = m_EnergyOwner = owner->GetRef();
	m_nStartTime = {};
	m_nState = STS_STARTING;
	owner->PlaySound(CHAN_BODY, m_Sounds.shield);
	return true;
}

void CStatisManager::QueueStart(CEntity* owner, const CStatisParameters& parameters) {
	if (m_PendingOwner.IsEmpty()) {
		m_PendingOwner = owner->GetRef();
		m_Pending = parameters;
	}
}

void CStatisManager::StartPending() {
	if (!m_PendingOwner.IsEmpty()) {
		Start(m_PendingOwner.Get(), m_Pending);
		m_PendingOwner = {};
	}
}

bool CStatisManager::StopFor(CEntity* owner) {
	if (m_nState == STS_OFF || !owner || m_Owner != owner->GetRef()) {
		return false;
	}
	m_nState = STS_STOPPING;
	return true;
}

// --- Frame

void CStatisManager::Update() {
	if (m_nState == STS_OFF) {
		StartPending();
	}
	CEntity* owner = GetOwner();
	if (m_nState == STS_OFF) {
		return;
	}
	if (!owner) {
		End(nullptr);
		return;
	}
	if (g_pEM->IsCutsceneCameraActive()) {
		m_nState = STS_STOPPING;
	}
	switch (m_nState) {
	case STS_STARTING:
		m_nStartTime = GetGameTime();
		m_nState = STS_UP;
		break;
	case STS_UP:
		if (!g_pEM->IsPausedMP()) {
			Drain(*owner);
		}
		ShowField(*owner);
		break;
	default: End(owner);
	}
}

// The script may change all parameters in this call.
void CStatisManager::Drain(CEntity& owner) {
	m_Parameters.m_fHealths = owner.GetHealth();
	CLuaScript::UpdateStatisParameters();
	CStatisOwner* source = GetEnergySource();
	if (source) {
		source->SetEnergy(source->GetEnergy() - g_pSysTimer->df * m_Parameters.m_fEnergyPerSecond);
	}
	if (!source || source->GetEnergy() <= 0) {
		m_nState = STS_EXHAUSTED;
	}
}

void CStatisManager::ShowField(CEntity& owner) {
	static constexpr u32 SHOWN_AFTER = 10;
	static constexpr f32 OF_PLAYER = 1, OF_OTHERS = 2;
	if (GetGameTime() - m_nStartTime <= SHOWN_AFTER) {
		return;
	}
	QVec3 centre;
	GetCenter(centre);
	gm->SendClientFX(
		ClientFXRecord(EFX_STATIS)
			.SetOrigin(centre)
			.SetAuxpos({m_Parameters.m_fMinRadius, m_Parameters.m_fMaxRadius, owner.m_dwType == ET_PLAYER ? OF_PLAYER : OF_OTHERS}));
}

// This must work even without an owner. Otherwise nobody could raise another field.
void CStatisManager::End(CEntity* owner) {
	if (owner) {
		const bool sendsBack = m_Parameters.m_fSumWeight > 0 && HasEnoughEnergy();
		owner->PlaySound(CHAN_BODY, sendsBack ? m_Sounds.returnBullet : m_Sounds.shieldEnd);
	}
	gm->SendClientFX(ClientFXRecord(EFX_STATIS).SetAuxpos({0, 0, -1}));
	m_Owner = {};
	m_nStartTime = {};
	m_nState = STS_OFF;
}

// --- Where it is

void CStatisManager::GetCenter(QVec3& out) const {
	CEntity* owner = m_nState != STS_OFF ? GetOwner() : nullptr;
	out = {};
	if (owner) {
		owner->GetWorldBoxCached();
		out = owner->m_vWorldCenter;
	}
}

bool CStatisManager::IsWithin(const QVec3& point, f32 innerRadius) const {
	if (!GetOwner()) {
		return false;
	}
	QVec3 centre;
	GetCenter(centre);
	const f32 distance = Distance(centre, point);
	return distance > innerRadius && distance < m_Parameters.m_fMaxRadius;
}

i32 CStatisManager::CatchBullet(QVec3& point, const QVec3& direction) const {
	static constexpr f32 TOUCHES = 0.001f;
	enum Answer { PASSES, CAUGHT, LEAVES_INNER, ENTERS_OUTER };
	if (!GetOwner()) {
		return PASSES;
	}
	QVec3 centre;
	GetCenter(centre);
	const f32 distance = Distance(centre, point), inner = m_Parameters.m_fMinRadius, outer = m_Parameters.m_fMaxRadius;
	const bool isInside = distance < outer;
	if (isInside && distance > inner) {
		return CAUGHT;
	}
	const f32 ahead = Dot(centre - point, direction);
	if (!isInside && ahead <= 0) {
		return PASSES;
	}
	// The point of the line nearest to the centre, and half the length of the line inside the sphere.
	const QVec3 nearest = point + ahead * direction;
	const f32 height = Distance(centre, nearest);
	const auto half = [height](f32 radius) { return std::sqrt(std::max(radius * radius - height * height, 0.0f)); };
	if (isInside) {
		point = nearest + half(inner) * direction;
		return m_Parameters.m_nLevel ? CAUGHT : LEAVES_INNER;
	}
	if (height - outer > TOUCHES) {
		return PASSES;
	}
	point = height - outer <= -TOUCHES ? nearest - half(outer) * direction : nearest;
	return m_Parameters.m_nLevel ? CAUGHT : ENTERS_OUTER;
}

// --- Caught bullets

void CStatisManager::AllocateBullets() {
	// Each has a place in the table of entities, which others need as well.
	static constexpr i32 FEWEST = 2, MOST = MAX_ENTITIES / 4;
	m_Sounds.noenergy = RegisterSound("waves\\shield\\noenergy");
	m_Sounds.shield = RegisterSound("waves\\shield\\shield");
	m_Sounds.shieldEnd = RegisterSound("waves\\shield\\shield_end");
	m_Sounds.returnBullet = RegisterSound("waves\\shield\\shield_return_bullet");
	m_Sounds.pelletIn = RegisterSound("waves\\shield\\pellet_in");
	bool isMissing = false;
	for (const char* model : MODELS) {
		isMissing |= RegisterModel(model) == -1;
	}
	if (isMissing) {
		gm->DPrintf("Shields catch no bullets: a model of bullets or splinters is missing");
		return;
	}
	for (i32 left = std::clamp(game_physic_bullet_maxcount.Int(), FEWEST, MOST); left > 0; left--) {
		MakeBullet(MODELS[0]);
	}
}

void CStatisManager::MakeBullet(const char* model) {
	CPhysicBullet* bullet = static_cast<CPhysicBullet*>(g_pEM->Create(ET_BULLET));
	if (!bullet) {
		return;
	}
	bullet->MarkFromMap();
	BulletList::Prepend(m_pHead, m_pTail, *bullet);
	ReadModelSetting(*bullet, model);
	bullet->DisablePhysic(); // they are all in the same place
}

CPhysicBullet* CStatisManager::AllocateCaughtBullet(bool splinter) {
	CPhysicBullet* bullet = m_pHead;
	if (!bullet || bullet->IsFlying()) {
		return nullptr;
	}
	if (bullet != m_pTail) {
		BulletList::Remove(m_pHead, m_pTail, *bullet);
		BulletList::Append(m_pHead, m_pTail, *bullet);
	}
	if (!bullet->IsParked()) {
		bullet->ReturnToPool();
	}
	bullet->m_dwPhysicFlags |= EPHF_CONTROLLED;
	TShortString model;
	SetText(model, MODELS[splinter ? 1 + Random() % 3 : 0]);
	bullet->RunInitServer(model);
	bullet->m_bSplinter = splinter;
	return bullet;
}

void CStatisManager::ReleaseCaughtBullet(CPhysicBullet* bullet) {
	if (bullet->m_pPrev) {
		BulletList::Remove(m_pHead, m_pTail, *bullet);
		BulletList::Prepend(m_pHead, m_pTail, *bullet);
	}
	bullet->Release();
}

void CStatisManager::PlayCatchSound(CEntity* bullet) {
	static constexpr u32 INTERVAL = 100;
	if (GetGameTime() < m_nNextCatchSound) {
		return;
	}
	if (bullet) {
		bullet->PlaySound(CHAN_BODY, m_Sounds.pelletIn);
	}
	m_nNextCatchSound = GetGameTime() + INTERVAL;
}

// --- Saves

static void ArchiveListEnd(CMedia& media, CPhysicBullet*& end) {
	i32 index = end ? end->dwNumber : NO_ENTITY;
	media.Archive(index);
	if (!media.saving) {
		CEntity* entity = g_pEM->GetEntityAt(index);
		end = entity && entity->m_dwType == ET_BULLET ? static_cast<CPhysicBullet*>(entity) : nullptr;
	}
}

static void ArchiveParameters(CMedia& media, CStatisParameters& p) {
	for (f32* value :
	     {&p.m_fEnergyForReturn, &p.m_fEnergyPerSecond, &p.m_fHealths, &p.m_fKick, &p.m_fMaxRadius, &p.m_fMinRadius, &p.m_fSumWeight}) {
		media.Archive(*value);
	}
	media.ArchiveUnsigned(p.m_nLevel);
}

static CStatisOwner* FindEnergySource(CEntity* owner) {
	const bool isCreature = owner && (owner->m_dwType & ET_MONSTER);
	return isCreature ? static_cast<CMonster*>(owner)->GetShieldOwnerInterface() : nullptr;
}

void CStatisManager::Archive(CMedia& media) {
	media.Mark("CStatisManager");
	for (i32* sound : {&m_Sounds.shield, &m_Sounds.noenergy, &m_Sounds.shieldEnd, &m_Sounds.returnBullet, &m_Sounds.pelletIn}) {
		media.ArchiveUnsigned(*sound);
	}
	ArchiveParameters(media, m_Parameters);
	ArchiveGameTime(media, m_nStartTime);
	ArchiveSignedRef(m_Owner, media);
	media.Archive(m_nState);
	media.Require(m_nState <= STS_UP, "state of the shield");
	ArchiveGameTime(media, m_nNextCatchSound);
	ArchiveListEnd(media, m_pHead);
	ArchiveListEnd(media, m_pTail);
	if (!media.saving) {
		m_Parameters.m_pOwner = FindEnergySource(GetOwner());
		m_EnergyOwner = m_Owner;
	}
}

void CStatisManager::ArchivePending(CMedia& media) {
	media.Mark("PendingField");
	if (!g_pStatisManager) {
		return;
	}
	CStatisManager& field = *g_pStatisManager;
	ArchiveRef(field.m_PendingOwner, media);
	ArchiveParameters(media, field.m_Pending);
	if (!media.saving) {
		field.m_Pending.m_pOwner = FindEnergySource(field.m_PendingOwner.Get());
	}
}
