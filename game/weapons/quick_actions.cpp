#include "game/weapons/quick_actions.h"

#include <cstring>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "engine/resources.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "engine/world.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/core/text/struct_parser.h"
#include "game/core/text/text_file.h"
#include "game/core/text/text_tools.h"
#include "game/creatures/player/emotion_types.h"
#include "game/creatures/player/player.h"
#include "game/effects/sound_cache.h"
#include "game/effects/sound_channels.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/saved_animation.h"
#include "game/weapons/shots/launch.h"
#include "game/weapons/weapon.h"

// --- Parameter files

namespace {

struct ParameterScript final : CStructParser {
	explicit ParameterScript(std::vector<TStructField> fields) : fields(std::move(fields)) {}
	std::vector<TStructField> GetTemplate() override { return fields; }
	CStructParser* ElementAt(i32 index) override { return this + index; }

	std::vector<TStructField> fields;
};

} // namespace

// A value that the file doesn't name, or that follows an error, stays unchanged.
static void ReadParameters(const char* file, std::vector<TStructField> fields) {
	char path[128];
	if (g_gamemode) {
		CopyText(path, MakeText("scripts\\multiplayer\\%s\\weapons\\%s.prm", g_game_cur_rules.Text(), file).text);
	} else {
		CopyText(path, MakeText("scripts\\player\\weapons\\%s.prm", file).text);
	}
	const TextPtr text = LoadTextFile(path, TAG_LEVEL);
	if (!text) {
		gm->Printf("DEZOZUDER: file %s not found", path);
		return;
	}
	try {
		ParameterScript(std::move(fields)).Parse(text.get());
	} catch (const CStructParser::CParserError& error) {
		gm->Printf("Parse script %s error, type %s; keyword %s", path, error.GetName(), error.GetDetail());
	}
}

// --- What knife and grenades share

QuickAction::~QuickAction() {
	if (m_pModel && m_pModel->GetAnimState(0) == &m_Animation) {
		m_pModel->SetAnimState(nullptr, 0);
	}
}

void QuickAction::BindModel() {
	if (m_pModel && m_pModel->GetAnimState(0) != &m_Animation) {
		m_pModel->SetAnimState(&m_Animation, 0);
	}
}

void QuickAction::LoadModel(const char* name) {
	ResName file;
	file.Set(name);
	gm->pCM->UnregisterModel(m_nModel);
	m_nModel = gm->pCM->RegisterModel(&file);
	m_pModel = m_nModel != -1 ? gm->pWorld->GetModel(m_nModel) : nullptr;
	SetState(IDLE);
}

void QuickAction::Play(const char* name) {
	m_pszAnimation = name;
	if (m_pModel) {
		BindModel();
		m_pModel->StartAnimation(name, 0);
	}
}

// An animation that can't run counts as over, so that nobody waits for it with empty hands.
bool QuickAction::IsAnimationOver() {
	return !m_pModel || m_Animation.finished || (m_pszAnimation && i32(m_Animation.animation) != m_pModel->FindAnimation(m_pszAnimation));
}

void QuickAction::SetState(u32 state) {
	Play(GetAnimationName(state));
	m_nState = state;
}

void QuickAction::StartMoving(u32 state) {
	m_nState = state;
	m_fStartTime = GetGameMoment();
}

f32 QuickAction::GetTimeInMove() const {
	return f32(GetGameMoment() - m_fStartTime);
}

f32 QuickAction::GetHiddenShare(f32 hideTime) const {
	if (m_nState != RAISING && m_nState != LOWERING) {
		return m_nState == IDLE ? 0.0f : 1.0f;
	}
	const f32 share = hideTime > 0 ? GetTimeInMove() / hideTime : 1.0f;
	return m_nState == RAISING ? share : 1 - share;
}

void QuickAction::Update() {
	const TAnimChannelState before = m_Animation;
	BindModel();
	Think();
	ProcessQueue(true);
	if (!m_pModel) {
		return;
	}
	m_pModel->Update(true);
	if (!g_gamemode || (m_pOwner && !(m_pOwner->m_dwState & ESB_DYING))) {
		RunModelInitServerEx(this, m_nModel, before, m_Animation);
	}
}

bool QuickAction::ShowModel(PlayerStateRecord& out) {
	if (g_pEM->IsCutsceneCameraActive()) {
		return false;
	}
	out.weapon.quickModel = m_nState == IDLE || m_nState == RAISING ? -1 : m_nModel;
	out.weapon.quickAnimation = m_Animation;
	if (out.weapon.quickModel != -1) {
		out.weapon.visible = 1;
	}
	if (m_nState >= UP && m_nState <= DOWN) {
		out.weapon.model = -1;
	}
	return m_nState != IDLE;
}

void QuickAction::Archive(CMedia& media) {
	media.ArchiveUnsigned(m_nModel);
	ArchiveAnimation(media, m_Animation);
	if (!media.saving) {
		m_pModel = m_nModel != -1 ? gm->pWorld->GetModel(m_nModel) : nullptr;
		m_pszAnimation = nullptr;
	}
	media.ArchiveSigned(m_dwButtons);
	media.Archive(m_nState);
	ArchiveGameSeconds(media, m_fStartTime);
	if (!media.Require(m_nState <= LOWERING, "quick action of a player")) {
		m_nState = IDLE;
	}
}

void QuickAction::ArchiveMoment(CMedia& media) {
	CEvtTarget::Archive(media);
	ArchiveMissedTime(media, m_Animation);
}

constexpr EventTable<QuickAction> QuickAction::s_Events = {
	{ET_PlaySound, &QuickAction::EH_PlaySound},
	{ET_Loopsound, &QuickAction::EH_Loopsound},
	{ET_PrecacheSound, &QuickAction::EH_PrecacheSound},
};

void QuickAction::EH_PlaySound(CEvent* event) {
	if (m_pOwner) {
		m_pOwner->PlaySound(CHAN_WEAPON, g_WeaponSoundCache.Precache(event->args.GetString(2)));
	}
}

void QuickAction::EH_Loopsound(CEvent* event) {
	const char* name = event->args.GetString(1);
	if (!m_pOwner) {
		return;
	}
	if (std::strcmp(name, "none") == 0) {
		m_pOwner->SetLoopTimer({}); // the next update ends it
	} else {
		m_pOwner->nLoopSound = g_WeaponSoundCache.Precache(name);
		m_pOwner->SetLoopTimer(NEVER);
	}
}

void QuickAction::EH_PrecacheSound(CEvent* event) {
	g_WeaponSoundCache.Precache(event->args.GetString(1));
}

// --- The knife

void QuickKnifeAction::ReadParameters(const char* model) {
	LoadModel(model);
	ReadParameterFile();
}

void QuickKnifeAction::ReadParameterFile() {
	::ReadParameters("knife", {MakeField("damage", m_Parameters.damage), MakeField("v_damage", m_Parameters.v_damage),
	                           MakeField("kick", m_Parameters.kick), MakeField("max_dist", m_Parameters.max_dist),
	                           MakeField("hide_time", m_Parameters.hide_time)});
}

void QuickKnifeAction::Archive(CMedia& media) {
	QuickAction::Archive(media);
	if (!media.saving) {
		ReadParameterFile();
	}
}

bool QuickKnifeAction::IsBerserk() const {
	return m_pOwner && m_pOwner->m_EmotionSystem.IsEmotionActive(EET_BERSERK);
}

const char* QuickKnifeAction::GetAnimationName(u32 state) {
	switch (state) {
	case UP: return "up";
	case ATTACKING: return Random() & 1 ? "attack_loop1" : "attack_loop2";
	case DOWN: return "down";
	default: return "default";
	}
}

void QuickKnifeAction::PlayAttack() {
	if (IsBerserk()) {
		Play(Random() & 1 ? "berserk_attack1" : "berserk_attack2");
	} else {
		Play(GetAnimationName(ATTACKING));
	}
}

void QuickKnifeAction::Think() {
	const bool isHeld = m_dwButtons & UB_KNIFE;
	if (m_nState == IDLE) {
		if (isHeld) {
			StartMoving(RAISING);
		}
		return;
	}
	if (!IsAnimationOver()) {
		return;
	}
	switch (m_nState) {
	case RAISING:
		if (HasMoved(m_Parameters.hide_time)) {
			SetState(UP);
		}
		break;
	case UP: SetState(isHeld ? ATTACKING : DOWN); break;
	case ATTACKING:
		if (isHeld) {
			Play(GetAnimationName(UP)); // so that the next attack starts the animation again
			PlayAttack();
		} else if (IsBerserk()) {
			Play("default");
			m_nState = DOWN;
		} else {
			SetState(DOWN);
		}
		break;
	case DOWN: // in berserk the knife stays up
		if (!IsBerserk()) {
			StartMoving(LOWERING);
		} else if (isHeld) {
			m_nState = ATTACKING;
			PlayAttack();
		} else {
			Play("default");
		}
		break;
	default:
		if (HasMoved(m_Parameters.hide_time)) {
			SetState(IDLE);
		}
		break;
	}
}

constexpr EventTable<QuickKnifeAction> QuickKnifeAction::s_Events = {
	{ET_Fire, &QuickKnifeAction::EH_Fire},
};

void QuickKnifeAction::EH_Fire(CEvent* event) {
	static constexpr f32 DEADLY = 10000;
	if (!m_pOwner) {
		return;
	}
	TMeleeStrike strike{.damage = m_Parameters.damage + m_Parameters.v_damage * RandomSpan(),
	                    .kickForce = m_Parameters.kick,
	                    .reach = m_Parameters.max_dist,
	                    .meansOfDeath = MOD_KNIFE,
	                    .effect = EFX_KNIFE_HIT,
	                    .flags = ESF_FIREARM};
	if (IsBerserk() && f32(Random() % 100) < m_pOwner->m_EmotionSystem.m_fBerserkDeathHitChance) {
		strike.damage = DEADLY;
	}
	m_pOwner->GetAttackStartPosition(strike.start);
	m_pOwner->GetAimDirection(strike.direction);
	CWeapon::FireMeleeTrace(m_pOwner, strike);
}

void QuickKnifeAction::FillView(PlayerStateRecord& out) {
	static constexpr f32 HIDDEN_DEPTH = -550, FOV = 60;
	if (ShowModel(out)) {
		const f32 share = GetHiddenShare(m_Parameters.hide_time);
		out.weapon.viewOffset.y += HIDDEN_DEPTH * share;
		out.fov = (1 - share) * out.fov + share * FOV;
	}
}

// --- A grenade

bool QuickGrenadeAction::IsWanted() const {
	return m_nState == IDLE && (m_dwButtons & UB_GRENADE);
}

void QuickGrenadeAction::Think() {
	if (!IsAnimationOver()) {
		return;
	}
	if (m_nState == RAISING && HasMoved(m_Parameters.hide_time)) {
		SetState(UP);
	} else if (m_nState == UP) {
		StartMoving(LOWERING);
	} else if (m_nState == LOWERING && HasMoved(m_Parameters.hide_time)) {
		SetState(IDLE);
	}
}

constexpr EventTable<QuickGrenadeAction> QuickGrenadeAction::s_Events = {
	{ET_Fire, &QuickGrenadeAction::EH_Fire},
};

void QuickGrenadeAction::EH_Fire(CEvent* event) {
	CWeapon* grenade = m_pOwner ? m_pOwner->GetQuickGrenadeWeapon() : nullptr;
	if (grenade && grenade->GetAmmo() > 0) {
		grenade->Launch(EWM_PRIMARY);
	}
}

void QuickGrenadeAction::FillView(PlayerStateRecord& out) {
	if (ShowModel(out)) {
		const TQuickGrenadeParams& hide = m_Parameters;
		const f32 share = GetHiddenShare(hide.hide_time);
		out.weapon.viewOffset += QVec3{hide.hide_x, hide.hide_y, hide.hide_z} * share;
		out.weapon.viewAngles += QVec3{hide.hide_yaw, hide.hide_pitch, hide.hide_roll} * share;
	}
}

// --- The kinds of grenades

void QuickGrenadeHolder::ReadParameters(const char* m39, const char* stun, const char* molotov) {
	const char* models[] = {m39, stun, molotov};
	for (i32 kind = 0; kind < 3; kind++) {
		m_Grenades[kind].LoadModel(models[kind]);
	}
	m_nCurrent = 0;
	ReadParameterFile();
}

void QuickGrenadeHolder::ReadParameterFile() {
	TQuickGrenadeParams& hide = m_Parameters;
	::ReadParameters("quick_grenade",
	                 {MakeField("hide_time", hide.hide_time), MakeField("hide_x", hide.hide_x), MakeField("hide_y", hide.hide_y),
	                  MakeField("hide_z", hide.hide_z), MakeField("hide_yaw", hide.hide_yaw), MakeField("hide_pitch", hide.hide_pitch),
	                  MakeField("hide_roll", hide.hide_roll)});
}

void QuickGrenadeHolder::Archive(CMedia& media) {
	for (QuickGrenadeAction& grenade : m_Grenades) {
		grenade.Archive(media);
	}
	u32 current = m_nCurrent;
	media.Archive(current);
	if (!media.saving) {
		if (current < 3) {
			m_nCurrent = current;
		}
		ReadParameterFile();
	}
}

void QuickGrenadeHolder::ChooseGrenade() {
	const CWeapon* held = m_pOwner->GetCurrentWeapon();
	if (held && held->m_nWeaponSlot == EWS_GRENADE) {
		return; // he already has one in his hand
	}
	CWeapon* grenade = m_pOwner->GetQuickGrenadeWeapon();
	if (!grenade || grenade->GetAmmo() <= 0) {
		return;
	}
	switch (grenade->GetWeaponId()) {
	case EWI_GRENADE_M39: m_nCurrent = 0; break;
	case EWI_GRENADE_STUN: m_nCurrent = 1; break;
	case EWI_MOLOTOV: m_nCurrent = 2; break;
	default: break;
	}
	GetCurrent().Start();
}

void QuickGrenadeHolder::Update() {
	if (m_pOwner && GetCurrent().IsWanted()) {
		ChooseGrenade();
	}
	GetCurrent().m_pOwner = m_pOwner;
	GetCurrent().Update();
}
