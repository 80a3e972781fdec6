#include "game/creatures/scripted_actor.h"

#include <cfloat>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/stream/media.h"
#include "engine/world.h"
#include "game/core/game_clock.h"
#include "game/core/means_of_death.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/tokenizer.h"
#include "game/entities/event_arguments.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/items/item_helpers.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/scripted_weapon.h"
#include "game/weapons/weapon_manager.h"

const EventTable<CScriptedActor> CScriptedActor::s_Events = {
	{ET_SetAnim, &CScriptedActor::EH_SetAnim},       {ET_TakeWeapon, &CScriptedActor::EH_TakeWeapon},
	{ET_ActorShoot, &CScriptedActor::EH_ActorShoot}, {ET_InflictDamage, &CScriptedActor::EH_InflictDamage},
	{ET_AttachItem, &CScriptedActor::EH_AttachItem}, {ET_DetachItem, &CScriptedActor::EH_DetachItem},
	{ET_AimAt, &CScriptedActor::EH_AimAt},
};

CScriptedActor::CScriptedActor() : m_pWeapon(CWeaponScripted::Create(EWI_TOTAL, this)), m_fShotInterval(FLT_MAX) {
	m_dwType = ET_SCRIPTEDACTOR;
	dwFlags |= EF_NO_MODEL_BOX | EF_TWO_CHANNELS;
	g_pEM->AddEntityToLists(this, RLB_PVS);
}

CScriptedActor::~CScriptedActor() {
	DeleteObject(m_pWeapon);
}

void CScriptedActor::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	static constexpr i32 BODY_SURFACE = 0x1300;
	if (!settings->FindKeyword("model", true)) {
		m_pModel = object;
	}
	CEntity::ReadPropertiesFromScript(settings, object);
	if (settings->FindKeyword("blood", true)) {
		m_dwState &= ~ESB_NO_BLOOD;
	}
	if (settings->FindKeyword("noblood", true)) {
		m_dwState |= ESB_NO_BLOOD;
	}
	if (settings->FindKeyword("alive", true)) {
		m_bAlive = true;
		SetPhysicSurface(BODY_SURFACE);
	}
	if (m_pModel && !HasLevelModel()) {
		const i32 spine = m_pModel->FindTag("Bip01_Spine2");
		SetControllerTag(0, spine != -1 ? spine : m_pModel->FindTag("Bip02_Spine2"));
	}
}

// --- Frame

i32 CScriptedActor::Update() {
	m_bFireTagValid = false;
	CEntity::Update();
	if (!HasLevelModel()) {
		AdvanceModel();
	}
	Fire();
	Aim();
	return 1;
}

// A figure that is a model of the level moves with that model.
bool CScriptedActor::Move() {
	if (m_pModel && HasLevelModel()) {
		QVec3 place;
		origin = BBoxCenter(*GetWorldBox());
		m_pModel->GetTransform(&place, &angles);
	}
	return true;
}

void CScriptedActor::Fire() {
	const f64 now = GetGameMoment();
	if (m_pWeapon && m_pWeapon->m_nWeapon != EWI_TOTAL && m_fShootUntil > now && m_fNextShotTime <= now) {
		m_pWeapon->Update();
		m_fNextShotTime = now + m_fShotInterval;
	}
}

// Turns the upper body.
void CScriptedActor::Aim() {
	QEuler turn;
	if (const CEntity* target = m_AimTarget.Get()) {
		turn = VectorToAngles(target->origin - origin);
		turn = {turn.elevation - angles.elevation, turn.heading - angles.heading, turn.roll - angles.roll};
	}
	SetControllerAngles(0, turn.elevation, turn.heading, turn.roll);
}

i32 CScriptedActor::GetHitZoneModFlags(const QVec3& point, i32 zone) {
	static constexpr f32 LEGS = 0.15f, HEAD = 0.8f;
	const BBox& box = *GetWorldBoxCached();
	const f32 height = (point.y - box.min.y) / (box.max.y - box.min.y);
	return height < LEGS ? MODF_LEGSSHOT : height >= HEAD ? MODF_HEADSHOT : 0;
}

// --- The start of shots, computed when it is first needed in a frame

// The muzzle is a tag of the figure itself, or of the weapon in its hand.
bool CScriptedActor::GetMuzzle(QMatrix4& out) {
	if (GetTagMatrixByName("tag_fire1", out, false)) {
		return true;
	}
	const i32 weapon = i32(dwFlags & EF_SHOWN_WEAPON_MASK) - 1;
	IModel* model = weapon >= 0 && g_pWeaponMgr ? gm->pWorld->GetModel(g_pWeaponMgr->GetFullModelIndex(weapon)) : nullptr;
	if (!model) {
		return false;
	}
	const i32 fireTag = model->FindTag("tag_fire1"), gripTag = model->FindTag("tag_weapon1");
	QMatrix4 fire, grip, hand;
	if (fireTag == -1 || gripTag == -1 || !model->GetTagMatrix(fireTag, &fire, true) || !model->GetTagMatrix(gripTag, &grip, true)) {
		return false;
	}
	if (!GetTagMatrixByName(g_pWeaponMgr->GetWeaponTagName(weapon), hand, false) &&
	    !GetTagMatrixByName(g_pWeaponMgr->GetWeaponTagName(EWI_NONE), hand, false)) {
		return false;
	}
	MatrixInverse(grip);
	out = MatrixMultiply(MatrixMultiply(fire, grip), hand);
	return true;
}

void CScriptedActor::FindMuzzle() {
	if (m_bFireTagValid) {
		return;
	}
	m_bFireTagValid = true;
	QMatrix4 muzzle;
	if (GetMuzzle(muzzle)) {
		m_vFirePos = MatrixGetTranslation(muzzle);
		m_vFireDir = Matrix3FromMatrix4(muzzle).rows[0];
	} else {
		m_vFirePos = origin;
		GetForward(m_vFireDir);
	}
}

void CScriptedActor::GetAimDirection(QVec3& out) {
	FindMuzzle();
	out = m_vFireDir;
}

void CScriptedActor::GetAttackStartPosition(QVec3& out) {
	FindMuzzle();
	out = m_vFirePos;
}

// --- What scripts tell it

void CScriptedActor::EH_SetAnim(CEvent* event) {
	if (HasArguments(*this, *event, 1, "ET_SetAnim")) {
		SetAnim(event->args.GetString(0), 0);
		SetAnim(event->args.GetString(0), 1);
	}
}

void CScriptedActor::EH_TakeWeapon(CEvent* event) {
	if (!HasArguments(*this, *event, 3, "ET_TakeWeapon") || !m_pWeapon) {
		return;
	}
	m_pWeapon->m_nWeapon = g_pWeaponMgr->GetWeaponIdByName(event->args.GetString(0));
	m_pWeapon->m_fHorizontalSpread = event->args.GetFloat(1);
	m_pWeapon->m_fVerticalSpread = event->args.GetFloat(2);
	dwFlags &= ~EF_SHOWN_WEAPON_MASK;
	if (m_pWeapon->m_nWeapon != EWI_TOTAL) {
		dwFlags |= u32(m_pWeapon->m_nWeapon + 1);
	}
}

void CScriptedActor::EH_ActorShoot(CEvent* event) {
	// Shows the fire of the weapon and the trace of the bullet, or only one of them.
	static constexpr u32 WITHOUT_TRACE = ESF_FIREARM & ~ESF_TRACER_ALWAYS;
	static constexpr u32 SHOT_MODES[] = {WITHOUT_TRACE | ESF_NO_FIRE_EFFECTS, ESF_FIREARM, WITHOUT_TRACE};
	if (!HasArguments(*this, *event, 3, "ET_ActorShoot")) {
		return;
	}
	m_fNextShotTime = GetGameMoment();
	m_fShootUntil = m_fNextShotTime + event->args.GetFloat(0);
	m_fShotInterval = event->args.GetFloat(1);
	const i32 mode = event->args.GetInt(2);
	if (m_pWeapon && mode >= 0 && mode < i32(std::size(SHOT_MODES))) {
		m_pWeapon->m_dwShotFlags = SHOT_MODES[mode];
	}
}

void CScriptedActor::EH_InflictDamage(CEvent* event) {
	const CVarsContainer& args = event->args;
	const i32 meansOfDeath = args.GetInt(3);
	const QVec3 point = args.count > 6 ? args.GetVector(6) : QVec3{};
	Bleed(args.GetVector(4), point, meansOfDeath & MODF_HEADSHOT ? 0 : 1, NO_ENTITY);
	const CEntity* attacker = g_pEM->GetEntityAt(args.GetInt(1));
	CLuaScript::OnDamage(dwNumber, attacker ? attacker->dwNumber : NO_ENTITY, -1, u32(meansOfDeath & ~MODF_MASK), args.GetFloat(2));
}

// The bit of the slot that the event names; 0, with a complaint, when there is none of that name.
static u32 FindSlot(const CEvent& event, const char* action) {
	const char* name = event.args.GetString(0);
	const i32 slot = GetItemSlotByName(name);
	if (slot >= 0 && slot < 32) {
		return 1u << slot;
	}
	if (event.args.count > 0) {
		gm->Printf("Unknown item %s to %s", name, action);
	}
	return 0;
}

void CScriptedActor::EH_AttachItem(CEvent* event) {
	dwAttachedItems |= FindSlot(*event, "attach");
}

void CScriptedActor::EH_DetachItem(CEvent* event) {
	dwAttachedItems &= ~FindSlot(*event, "detach");
}

void CScriptedActor::EH_AimAt(CEvent* event) {
	const CEntity* target = g_pEM->FindEntityByName(event->args.GetString(0));
	m_AimTarget = target ? target->GetRef() : TEntityRef();
}

// --- Saving

void CScriptedActor::Archive(CMedia& media) {
	MarkClass(media, "CScriptedActor");
	CEntity::Archive(media);
	ArchiveGameSeconds(media, m_fShootUntil);
	ArchiveGameSeconds(media, m_fNextShotTime);
	media.Archive(m_fShotInterval);
	media.Archive(m_bAlive);
	ArchiveRef(m_AimTarget, media);
	media.Archive(m_bFireTagValid);
	media.Archive(m_vFirePos);
	media.Archive(m_vFireDir);
	if (m_pWeapon) {
		m_pWeapon->Archive(media);
		m_pWeapon->m_pOwner = this; // whatever the save says
		media.Require(m_pWeapon->m_nWeapon >= 0 && m_pWeapon->m_nWeapon <= EWI_TOTAL, "weapon of a scripted actor");
	} else {
		media.Require(false, "weapon of a scripted actor");
	}
}
