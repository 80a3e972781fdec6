// Event handlers that players see or hear: effects, blood, and messages to clients.
#include <cstring>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/resources.h"
#include "engine/text.h"
#include "engine/world.h"
#include "game/clients/player_messages.h"
#include "game/core/game_clock.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/effects/effects_manager.h"
#include "game/entities/entity.h"
#include "game/entities/event_arguments.h"
#include "game/entities/manager/client_table.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/projectiles/projectile.h"
#include "game/weapons/shots/radius_damage.h"

static void SetFXCode(CEntity& entity, u32 code) {
	entity.dwFlags = (entity.dwFlags & ~EF_FX_CODE_MASK) | code << EF_FX_CODE_SHIFT;
}

// Also -1 without a manager.
static i32 GetEffectId(const char* name) {
	return g_pEffMgr ? g_pEffMgr->GetEffectId(name) : -1;
}

// --- Codes and marks

void CEntity::SendEffect(i32 code, i32 value) {
	if (!(dwFlags & (EF_HIDDEN | EF_NO_CLIENT))) {
		gm->WriteEventMessage(2, dwNumber, code, value, 0);
		gm->Multicast(2, &origin);
	}
}

void CEntity::SendEffectTo(i32 client, i32 code) const {
	if (!(dwFlags & (EF_HIDDEN | EF_NO_CLIENT))) {
		gm->WriteEventMessage(2, dwNumber, code, -1, 0);
		gm->Unicast(client, true);
	}
}

void CEntity::EH_SetEffect(CEvent* event) {
	if (!std::strcmp(event->args.GetString(1), "texbits")) {
		SetTexBits(event->args.GetInt(2));
	} else {
		SendEffect(ENTITY_FX_CHANGED, -1);
	}
}

void CEntity::EH_SetFX(CEvent* event) {
	static constexpr struct {
		const char* name;
		u32 code;
	} CODES[] = {{"bulletfx", 12}, {"grenade_smoke", 14}, {"statis_fx", 15}, {"marlek_fx", 16}, {"glasses", 18}};
	for (const auto& row : CODES) {
		if (!std::strcmp(row.name, event->args.GetString(1))) {
			SetFXCode(*this, row.code);
			SendEffect(ENTITY_FX_CODE_CHANGED, -1);
		}
	}
}

void CEntity::EH_Effect(CEvent* event) {
	SendEffect(event->args.GetInt(0), -1);
}

void CEntity::EH_RemoveMarks(CEvent* event) {
	gm->SendClientFX(ClientFXRecord(EFX_REMOVEMARKS, dwNumber));
}

void CEntity::EH_StopSpawnParticles(CEvent* event) {
	gm->SendClientFX(ClientFXRecord(EFX_STOPSPAWNPARTICLES, dwNumber));
}

void CEntity::EH_HitEffect(CEvent* event) {
	if (!HasArguments(*this, *event, 1, "ET_HitEffect")) {
		return;
	}
	QVec3 forward;
	GetForward(forward);
	gm->SendClientFX(ClientFXRecord(EFX_BULLET_HIT)
	                     .SetInfo(event->args.GetInt(0))
	                     .SetOrigin(origin)
	                     .SetAuxpos(origin - forward)
	                     .Mark(FXF_CLIENT | FXF_EXTRA));
}

void CEntity::SendToClient(const ClientFXRecord& effect) const {
	if (m_pClientRecord) {
		gm->SendUniClientFX(m_pClientRecord->clientNumber, effect);
	}
}

// --- Blood

void CEntity::EH_Bleed(CEvent* event) {
	QVec3 direction;
	direction.x = RandomSpan();
	direction.y = RandomSpan();
	direction.z = RandomSpan();
	Bleed(direction, origin, 1, NO_ENTITY);
}

void CEntity::Bleed(const QVec3& direction, const QVec3& position, u8 kind, i32 attacker) {
	static constexpr f32 INTERVAL = 0.05f;
	if (!(m_dwState & ESB_NO_BLOOD) && GetGameMoment() - m_fLastBleedTime > INTERVAL) {
		m_fLastBleedTime = GetGameMoment();
		SpawnBlood(direction, position, kind, attacker);
	}
}

void CEntity::SpawnBlood(const QVec3& direction, const QVec3& position, u8 kind, i32 attacker) {
	static constexpr u8 KIND_ON_CAMERA = 2; // spatters the screens of players this close
	gm->SendClientFX(ClientFXRecord(EFX_BLOOD, dwNumber).SetInfo(kind).SetOrigin(direction).SetAuxpos(position));
	const CEntity* other = kind == KIND_ON_CAMERA ? g_pEM->GetEntityAt(attacker) : nullptr;
	if (other) {
		other->SendToClient(ClientFXRecord(EFX_ONCAMERABLOOD, attacker));
	}
}

void CEntity::SpawnBloodPool(const QVec3& position, bool large) {
	m_fLastBleedTime = GetGameMoment();
	gm->SendClientFX(ClientFXRecord(EFX_BLOODPOOL, dwNumber).SetInfo(large).SetOrigin(position));
}

// --- What players read and hear

void CEntity::EH_AddToDiary(CEvent* event) {
	if (HasArguments(*this, *event, 2, "ET_AddToDiary")) {
		gm->pCM->AddDiaryEntry(event->args.GetString(1));
		gm->SendClientFX(ClientFXRecord(EFX_OBTAIN_DIARYNOTE, dwNumber));
	}
}

// An entity that doesn't know its last activator tells all players.
template <class Tell>
static void TellActivator(CEntity& entity, Tell tell) {
	if (const TEntityRef* activator = entity.GetLastActivator()) {
		if (const CEntity* player = activator->Get(); player && player->m_pClientRecord) {
			tell(*player);
		}
		return;
	}
	for (const CEntity* player : g_pEM->m_pClients->GetPlayers()) {
		tell(*player);
	}
}

void CEntity::EH_MsgToLastActivator(CEvent* event) {
	TellActivator(*this, [&args = event->args](const CEntity& player) { SendMessageTo(player, args.GetInt(0), args.GetString(1)); });
}

void CEntity::EH_RadioToLastActivator(CEvent* event) {
	TellActivator(*this, [&args = event->args](const CEntity& player) { SendRadioTo(player, args.GetString(0), 0); });
}

void CEntity::EH_DipictInHUD(CEvent* event) {
	const CVarsContainer& args = event->args;
	ClientFXRecord picture = ClientFXRecord(args.GetInt(0)).SetEntity(dwNumber);
	if (picture.type == EFX_PLAYER_DELETE_ALARM) {
		m_dwState2 &= ~ESB2_IN_HUD;
	} else {
		picture.SetInfo(args.count <= 2 || args.GetInt(2) != 0).SetText(args.GetString(1));
		m_dwState2 |= ESB2_IN_HUD;
	}
	g_pEM->SendLasting({LFX_PICTURE, GetRef(), 0, picture}, !(m_dwState2 & ESB2_IN_HUD));
}

// --- Effects of the effects manager

// A line in an animation frame arrives once for each of the two channels. The optional argument names the channel that
// counts: 0 the first, 1 the second.
static bool ComesFromOtherChannel(const CEvent& event, i32 argument) {
	if (event.args.count <= argument) {
		return false;
	}
	const i32 channel = event.args.GetInt(argument);
	return ((event.source & EVS_CHANNEL_ONE) && channel == 1) || ((event.source & EVS_CHANNEL_TWO) && channel == 0);
}

void CEntity::EH_Explosion(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (!HasArguments(*this, *event, 5, "ET_Explosion")) {
		return;
	}
	RadiusDamageAtEntity(args.GetFloat(2), args.GetFloat(3), args.GetFloat(4), MOD_HAZARDOUS_ENVIRONMENT, this, NO_ENTITY, -1.0f, -1.0f,
	                     -1.0f);
	const i32 effect = GetEffectId(args.GetString(0));
	if (effect == -1) {
		gm->Printf("[Explosion]: Can't create effect \"%s\"", args.GetString(0));
	} else {
		g_pEffMgr->CreateEffect(effect, this);
	}
}

static QVec3 GetRandomPoint(CEntity& entity) {
	const BBox& box = *entity.GetWorldBoxCached();
	const QVec3 size = box.max - box.min;
	QVec3 point = BBoxCenter(box);
	point.x += size.x * (RandomShare() - 0.5f);
	point.y += size.y * (RandomShare() - 0.5f);
	point.z += size.z * (RandomShare() - 0.5f);
	return point;
}

void CEntity::EH_CastEffect(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (ComesFromOtherChannel(*event, 2)) {
		return;
	}
	const char* name = args.GetString(1);
	const i32 effect = GetEffectId(name);
	if (effect == -1) {
		gm->Printf("[CastEffect]: Can't create effect \"%s\"", name);
		return;
	}
	// In lines of models and state-machine scripts the keyword stands here; it tells how the effect is cast.
	const std::string_view mode = args.GetString(0);
	if (mode == "casteffect") {
		g_pEffMgr->CreateEffect(effect, this);
	} else if (mode == "casteffect_here") {
		g_pEffMgr->CreateEffect(effect, GetRoomNumber(), origin);
	} else if (mode == "casteffect_slave_entity") {
		if (CEntity* other = g_pEM->GetEntityAt(g_pEM->FindEntityIndexByName(args.GetString(2)))) {
			const QVec3 from = GetRandomPoint(*this);
			g_pEffMgr->CreateEffect(effect, GetRoomNumber(), from, GetRandomPoint(*other));
		}
	} else {
		QVec3 forward;
		GetForward(forward);
		g_pEffMgr->CreateEffect(effect, this, QVec3{}, forward, 0);
	}
}

void CEntity::EH_CastEffectTag(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (ComesFromOtherChannel(*event, 3)) {
		return;
	}
	const char* name = args.GetString(1);
	const i32 effect = GetEffectId(name);
	if (effect == -1) {
		gm->Printf("[CastEffect_Tag]: Can't create effect \"%s\"", name);
		return;
	}
	if (!m_pModel) {
		return;
	}
	const char* tagName = args.GetString(2);
	const i32 tag = m_pModel->FindTag(tagName);
	if (tag == -1) {
		gm->Printf("[CastEffect_Tag]: Can't find tag \"%s\"", tagName);
		return;
	}
	QMatrix4 place;
	if (GetTagMatrix(tag, place, false)) {
		const f32 way = args.count > 4 ? f32(args.GetInt(4)) : 1.0f;
		g_pEffMgr->CreateEffect(effect, this, MatrixGetTranslation(place), Matrix3FromMatrix4(place).rows[0] * way, tag);
	}
}

void CEntity::EH_StopEffect(CEvent* event) {
	if (!HasArguments(*this, *event, 2, "ET_StopEffect")) {
		return;
	}
	const char* name = event->args.GetString(1);
	const i32 effect = GetEffectId(name);
	if (effect == -1) {
		gm->Printf("[StopEffect]: What the fucking effect's name \"%s\"???", name);
	} else {
		g_pEffMgr->StopEffect(effect, this);
	}
}

// --- The torpedo that a model carries at one of its tags

static void ArmTorpedo(CProjectile& torpedo, const CEntity& launcher, i32 tag) {
	static constexpr f32 FORCE = 5000.0f; // for damage, radius and push
	static constexpr f32 LIFETIME = 30.0f;
	torpedo.m_Info.m_nKind = EPK_TORPEDO;
	torpedo.m_Info.m_fRadius = FORCE;
	torpedo.m_fDamage = FORCE;
	torpedo.m_fSplashDamage = FORCE;
	torpedo.m_fImpactForce = FORCE;
	torpedo.m_fSplashPush = -1.0f;
	torpedo.m_dwKindParam = u32(tag);
	torpedo.m_nGroundEntity = launcher.GetRef();
	torpedo.m_nDamageMod = MOD_ROCKET;
	torpedo.m_nSplashMod = MOD_ROCKET_SPLASH;
	torpedo.m_fTimer = LIFETIME;
	torpedo.m_fHealth = 30.0f;
	torpedo.m_fGravityFactor = 1.0f;
	torpedo.m_nExplosionEffect = GetEffectId("grenade_explosion");
}

static void GiveTorpedoModel(CProjectile& torpedo) {
	ResName file;
	file.Set("mifs/physic/sub/torpeda.mif");
	torpedo.nModel = gm->pCM->RegisterModel(&file);
	torpedo.localBox = {{-200, -200, -200}, {200, 200, 200}};
	if (IModel* model = gm->pWorld->GetModel(torpedo.nModel)) {
		model->GetBounds(2, &torpedo.localBox);
	}
}

void CEntity::EH_SpawnTorpedo(CEvent* event) {
	static constexpr u32 FX_CODE_TORPEDO = 2;
	const char* tagName = event->args.GetString(0);
	const i32 tag = m_pModel ? m_pModel->FindTag(tagName) : -1;
	if (tag == -1) {
		gm->Printf("[SpawnTorpedo]: Can't find tag \"%s\"", tagName);
		return;
	}
	QMatrix4 place;
	if (!GetTagMatrix(tag, place, false)) {
		return;
	}
	CProjectile* torpedo = static_cast<CProjectile*>(g_pEM->Create(ET_PROJECTILE));
	if (!torpedo) {
		return;
	}
	char name[256];
	FormatText(name, sizeof name, "%s_%s", GetPrintName(), event->args.GetString(1));
	torpedo->SetName(name, false);
	ArmTorpedo(*torpedo, *this, tag);

	torpedo->origin = MatrixGetTranslation(place);
	torpedo->angles = Matrix4ToAngles(place);
	torpedo->dwFlags &= ~EF_NOT_SOLID;
	SetFXCode(*torpedo, FX_CODE_TORPEDO);
	torpedo->m_dwState |= ESB_TRACE_WATER;
	GiveTorpedoModel(*torpedo);
	torpedo->room = room;
	g_pEM->LinkToRooms(torpedo);
	torpedo->m_Info.UpdateOwner(torpedo);
}
