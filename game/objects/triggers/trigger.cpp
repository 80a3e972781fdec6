// The settings, saves and frames of triggers. What switches them is in trigger_switching.cpp.
#include "game/objects/triggers/trigger.h"
#include "game/core/bits.h"
#include "game/core/level_text.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/number_text.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/profile_section.h"
#include "game/core/text/tokenizer.h"
#include "game/effects/effects_manager.h"
#include "game/entities/entity_list.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_value.h"
#include "game/scripting/sm_vars.h"

static constexpr f32 START_HIT_POINTS = 30, HAZARD_HIT_POINTS = 50;

static constexpr const char* CAST_ORIGINS[] = {"random", "origin", "center", "line"};

i32 FindTriggerType(const char* name) {
	for (const NamedValue& type : TRIGGER_TYPES) {
		if (!std::strcmp(type.name, name)) {
			return type.value;
		}
	}
	return -1;
}

CTrigger::CTrigger() {
	m_dwType = ET_TRIGGER;
	dwFlags |= EF_NO_CLIENT | EF_NOT_SOLID;
	m_fHealth = START_HIT_POINTS;
}

// --- Settings by name

void CTrigger::SetTriggerType(const char* name) {
	m_nTriggerType = FindTriggerType(name);
	if (m_nTriggerType == -1) {
		m_nTriggerType = TRT_MULTI;
		gm->Printf("Установлен тип по умолчанию multi");
	}
	if (m_nTriggerType == TRT_EFFECT) {
		dwFlags &= ~EF_NO_CLIENT;
	}
}

void CTrigger::SetEffect(const char* name) {
	m_nEffectId = g_pEffMgr ? g_pEffMgr->GetEffectId(name) : -1;
	if (m_nEffectId == -1) {
		gm->Error(0, "CTrigger::SetEffect( \"%s\" )\nUnrecognized effect id passed to fuction\nEntityName \"%s\"", name, GetPrintName());
	}
}

void CTrigger::SetCastOrigin(const char* name) {
	m_nCastOrigin = TCO_RANDOM;
	for (i32 i = 0; i < i32(std::size(CAST_ORIGINS)); i++) {
		if (!std::strcmp(CAST_ORIGINS[i], name)) {
			m_nCastOrigin = i;
		}
	}
}

void CTrigger::SetActivatorsFromList(const char* keywords) {
	CVarsContainer list;
	list.Tokenize(keywords);
	m_dwActivators = g_pEM->GetTypeMaskFromList(&list);
}

const char* CTrigger::GetTriggerTypeName() const {
	return m_nTriggerType >= 0 && m_nTriggerType < i32(std::size(TRIGGER_TYPES)) ? TRIGGER_TYPES[m_nTriggerType].name : "UnknownType";
}

const char* CTrigger::GetEffectName() const {
	return g_pEffMgr && m_nEffectId != -1 ? g_pEffMgr->GetEffectName(m_nEffectId) : nullptr;
}

const char* CTrigger::GetCastOriginName() const {
	return CAST_ORIGINS[m_nCastOrigin >= 0 && m_nCastOrigin < i32(std::size(CAST_ORIGINS)) ? m_nCastOrigin : TCO_RANDOM];
}

// --- Settings of the level

static TShortString ReadWord(CScript& settings) {
	TShortString word;
	return settings.ReadString(word);
}

static TShortString ReadQuoted(CScript& settings) {
	TShortString text;
	return settings.ReadQuoted(text, '\'');
}

void CTrigger::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = object;
	if (settings->FindKeyword("trigger_type", true)) {
		const TShortString word = ReadWord(*settings);
		m_nTriggerType = FindTriggerType(word.text);
		if (m_nTriggerType == -1) {
			m_nTriggerType = TRT_MULTI;
			gm->Printf("WARNING !!! Unknown trigger type \"%s\" name \"%s\"", word.text, object ? object->GetName() : GetPrintName());
		}
	}
	CEntity::ReadPropertiesFromScript(settings, object);
	ReadTrack(*settings);
	ReadDamage(*settings);
	ReadEffect(*settings);
	if (settings->FindKeyword("sm_var", true)) {
		m_sSMVarName = ReadQuoted(*settings);
		if (g_pSMVars) {
			g_pSMVars->AddVar(m_sSMVarName.text, dwNumber);
		}
	}
	if (settings->FindKeyword("hide", true)) {
		SendHide(true);
	}
	if (settings->FindKeyword("activators", true)) {
		ReadActivators(*settings);
	}
	if (settings->FindKeyword("switched", true)) {
		ReadSwitched(*settings);
	}
	const BBox& box = *GetLocalBox();
	if (box.min == box.max) {
		gm->Warning(0x20, "Trigger '%s' in room %d has empty boundbox. Is this an intention?", GetPrintName(), room);
	}
	settings->ReadSetting("message", m_nMessage);
}

void CTrigger::ReadTrack(CScript& settings) {
	if (!settings.FindKeyword("track_name", true)) {
		return;
	}
	m_sTrackName = ReadQuoted(settings);
	if (m_nTriggerType != TRT_AUDIO_CTRL) {
		gm->Printf("Warning ! Audio Track Specified not for audio control trigger");
	}
}

// An amount below 0 turns any trigger into a hazard.
void CTrigger::ReadDamage(CScript& settings) {
	if (settings.FindKeyword("damage_amount", true)) {
		const f32 amount = settings.ReadFloat();
		m_fDamageAmount = std::fabs(amount);
		if (amount >= 0) {
			m_fHealth = amount;
		} else {
			m_fHealth = HAZARD_HIT_POINTS;
			m_nTriggerType = TRT_HAZARDOUS;
		}
	}
	if (settings.FindKeyword("period", true)) {
		m_fPeriod = settings.ReadFloat();
		if (m_nTriggerType != TRT_MULTIDAMAGE && m_nTriggerType != TRT_EFFECT && m_nTriggerType != TRT_HAZARDOUS) {
			DebugPrintf("WARNING: period specified for not a multidamage trigger");
		}
	}
}

void CTrigger::ReadEffect(CScript& settings) {
	const bool casts = m_nTriggerType == TRT_EFFECT;
	if (settings.FindKeyword("effect_id", true)) {
		const TShortString name = ReadQuoted(settings);
		SetEffect(name.text);
		if (!casts) {
			gm->Error(0, "Effect_id \"%s\" field specified for non effect trigger\nNo effects will be casted\nEntity \"%s\"", name.text,
			          GetPrintName());
		}
	}
	if (settings.FindKeyword("effect_cast_origin", true)) {
		if (!casts) {
			DebugPrintf("WARNING: effect_cast_origin specified for not a effect trigger");
		}
		SetCastOrigin(ReadWord(settings).text);
	}
	if (settings.FindKeyword("effect_cast_time", true)) {
		if (!casts) {
			DebugPrintf("WARNING: effect_cast_time specified for not a effect trigger");
		}
		m_nCastTime = std::max(FloatToInt(settings.ReadFloat()), 0);
	}
}

// A trigger for soldiers also accepts vehicles.
void CTrigger::ReadActivators(CScript& settings) {
	m_dwActivators = 0;
	settings.MatchToken("{");
	for (TShortString word = ReadWord(settings); !word.IsEmpty() && std::strcmp(word.text, "}") != 0; word = ReadWord(settings)) {
		if (!std::strcmp(word.text, "object_named")) {
			ReadWord(settings);
			continue;
		}
		m_dwActivators |= !std::strcmp(word.text, "actor") ? u32(ET_ACTOR) : g_pEM->GetTypeMaskByName(word.text);
		if (m_dwActivators & ET_ACTOR) {
			m_dwActivators |= ET_TECHNICS;
		}
	}
}

void CTrigger::ReadSwitched(CScript& settings) {
	const bool on = !std::strcmp(ReadWord(settings).text, "on");
	SetBits(m_dwState, ESB_ACTIVE, on);
	SetBits(m_dwSwitchState, 1, on);
	SetLightVariable(on);
}

void CTrigger::InitFromScriptTable(const CLuaValue& table) {
	if (const CLuaValue mask = table.GetField("objectmask"); mask.IsString()) {
		SetActivatorsFromList(mask.ToString());
	}
	if (const CLuaValue type = table.GetField("type"); type.IsString()) {
		SetTriggerType(type.ToString());
	}
	if (const CLuaValue effect = table.GetField("effect"); effect.IsString()) {
		SetEffect(effect.ToString());
	}
	CEntity::InitFromScriptTable(table);
}

// --- Frame

bool CTrigger::IsWaitingForReset() const {
	return m_fHealth <= 0 && (m_nTriggerType == TRT_DAMAGE || m_nTriggerType == TRT_MULTIDAMAGE);
}

i32 CTrigger::Update() {
	static constexpr i32 WHILE_OCCUPIED = 3000, WHILE_BUSY = 1000;
	static constexpr f32 SHORTEST_PERIOD = 0.005f;
	const ProfileSection section("CTrigger::Update");
	const QVec3 before = origin;
	if (!m_aActivators.IsEmpty() || !m_Followed.IsEmpty()) {
		g_pEM->WakeEntity(this, WHILE_OCCUPIED);
	}
	if (m_nTriggerType == TRT_EFFECT && IsActive()) {
		g_pEM->WakeEntity(this, WHILE_BUSY);
		if (m_fPeriod > SHORTEST_PERIOD) {
			UpdateEffectCast();
		}
	}
	CEntity::Update();
	if (m_nTriggerType == TRT_HAZARDOUS && !IsActive()) {
		HarmActivators();
	}
	if (IsWaitingForReset() && !(m_dwState & ESB_DELETED)) {
		g_pEM->WakeEntity(this, WHILE_BUSY); // it must run even where nobody sees it
		UpdateReset();
	}
	if (HasLevelModel()) {
		SetOrigin(BBoxCenter(*GetWorldBoxCached()));
		if (m_pModel) {
			m_pModel->GetTransform(nullptr, &angles);
		}
	}
	if (origin != before) {
		CheckInside();
	}
	return 1;
}

bool CTrigger::Move() {
	if (const CEntity* followed = m_Followed.Get()) {
		SetOrigin(followed->origin);
	} else if (!m_Followed.IsEmpty()) {
		m_Followed = {};
		Delete();
	}
	return false;
}

// It follows after its update.
void CTrigger::FollowLink() {
	const QVec3 before = origin;
	CEntity::FollowLink();
	if (origin != before) {
		CheckInside();
	}
}

// For a trigger that has moved: it can't wait for others to walk into it, or out of it.
void CTrigger::CheckInside() {
	if (dwFlags & EF_HIDDEN) {
		return; // it counts everybody when it is shown
	}
	const BBox area = *GetWorldBoxCached();
	ForgetAbsent(area);
	TEntityList inside;
	FindPresent(area, m_dwActivators, inside);
	for (CEntity* entity : inside) {
		if (entity->IsPresentIn(*GetWorldBoxCached())) { // the scripts that this calls may have moved either
			OnAppear(*entity);
		}
	}
}

void CTrigger::DebugDraw() {
	CEntity::DebugDraw();
	if (!game_debugentities) {
		return;
	}
	DrawLevelText(origin, IsActive() ? "active" : "inactive");
	DrawLevelText(origin + QVec3{0, 200, 0}, "Type \"%s\"", FindTriggerType(GetTriggerTypeName()) == -1 ? "INVALID" : GetTriggerTypeName());
	if (m_nTriggerType == TRT_HEAVYDAMAGE) {
		DrawLevelText(origin + QVec3{0, 100, 0}, "Damage Amount %f, HitPoints %f", f64(m_fDamageAmount), f64(m_fHealth));
	}
}

// --- Saves

void CTrigger::Archive(CMedia& media) {
	MarkClass(media, "CTrigger");
	CEntity::Archive(media);
	media.ArchiveUnsigned(m_nTriggerType);
	media.Archive(m_dwActivators);
	media.Archive(m_bToggled);
	media.ArchiveSigned(m_dwSwitchState);
	media.Archive(m_bUserControl);
	ArchiveIndex(m_LastActivator, media);
	media.Archive(m_fDamageAmount);
	ArchiveGameSeconds(media, m_fResetTime);
	media.Archive(m_fPeriod);
	media.Archive(m_sTrackName);
	media.Archive(m_sSMVarName);
	ArchiveEffectId(media, m_nEffectId);
	ArchiveGameTime(media, m_nLastCastTime);
	media.ArchiveUnsigned(m_nCastOrigin);
	ArchiveUnsignedIndex(m_Followed, media);
	media.Archive(m_vLineStart);
	media.ArchiveUnsigned(m_nCastTime);
	media.ArchiveUnsigned(m_nMessage);
	m_aActivators.Archive(media);
	m_aControlled.Archive(media);
	m_aUniqueActivators.Archive(media);
}
