// How entities answer the events that all of them know. An event made from a line of text holds its own keyword as argument
// 0, so most handlers read from argument 1 on. Handlers of events that only scripts and code send read from 0 on.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/game_import.h"
#include "engine/model.h"
#include "engine/resources.h"
#include "game/core/bits.h"
#include "game/core/events/event_names.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/effects/sound_cache.h"
#include "game/entities/entity.h"
#include "game/entities/event_arguments.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"
#include "game/scripting/lua_machines/lua_sm_storage.h"
#include "game/scripting/sm_vars.h"

constinit const EventTable<CEntity> CEntity::s_Events{
	{ET_Test, &CEntity::EH_Test},
	{ET_PlaySound, &CEntity::EH_PlaySound},
	{ET_SetEffect, &CEntity::EH_SetEffect},
	{ET_PrecacheSound, &CEntity::EH_PrecacheSound},
	{ET_BoundBox, &CEntity::EH_BoundBox},
	{ET_Loopsound, &CEntity::EH_Loopsound},
	{ET_Mass, &CEntity::EH_Mass},
	{ET_Healths, &CEntity::EH_Healths},
	{ET_Shoot, &CEntity::EH_Shoot},
	{ET_SetVariable, &CEntity::EH_SetVariable},
	{ET_SetEntityName, &CEntity::EH_SetEntityName},
	{ET_AddToDiary, &CEntity::EH_AddToDiary},
	{ET_SetFX, &CEntity::EH_SetFX},
	{ET_Hide, &CEntity::EH_Hide},
	{ET_Autorotate, &CEntity::EH_Autorotate},
	{ET_SetPhysicSurface, &CEntity::EH_SetPhysicSurface},
	{ET_TemplateScript, &CEntity::EH_TemplateScript},
	{ET_Delete, &CEntity::EH_Delete},
	{ET_ShootableEntity, &CEntity::EH_ShootableEntity},
	{ET_TeleportPlayerToThis, &CEntity::EH_TeleportPlayerToThis},
	{ET_Bleed, &CEntity::EH_Bleed},
	{ET_Explosion, &CEntity::EH_Explosion},
	{ET_SetTexBits, &CEntity::EH_SetTexBits},
	{ET_Pause, &CEntity::EH_Pause},
	{ET_SetAnim, &CEntity::EH_SetAnim},
	{ET_SetPosition, &CEntity::EH_SetPosition},
	{ET_SetUpdateInterval, &CEntity::EH_SetUpdateInterval},
	{ET_Solid, &CEntity::EH_Solid},
	{ET_MsgToLastActivator, &CEntity::EH_MsgToLastActivator},
	{ET_RadioToLastActivator, &CEntity::EH_RadioToLastActivator},
	{ET_Effect, &CEntity::EH_Effect},
	{ET_CastEffect, &CEntity::EH_CastEffect},
	{ET_CastEffectTag, &CEntity::EH_CastEffectTag},
	{ET_Unfreeze, &CEntity::EH_Unfreeze},
	{ET_StopEffect, &CEntity::EH_StopEffect},
	{ET_LinkEntity, &CEntity::EH_LinkEntity},
	{ET_HitEffect, &CEntity::EH_HitEffect},
	{ET_Teleport, &CEntity::EH_Teleport},
	{ET_LuaEventUse, &CEntity::EH_LuaEventUse},
	{ET_SpawnBloodPool, &CEntity::EH_SpawnBloodPool},
	{ET_RemoveMarks, &CEntity::EH_RemoveMarks},
	{ET_StopSpawnParticles, &CEntity::EH_StopSpawnParticles},
	{ET_AlwaysBlink, &CEntity::EH_AlwaysBlink},
	{ET_SpawnTorpedo, &CEntity::EH_SpawnTorpedo},
	{ET_ChangeModel, &CEntity::EH_ChangeModel},
	{ET_SetLuaSM, &CEntity::EH_SetLuaSM},
	{ET_SendLuaSMEvent, &CEntity::EH_SendLuaSMEvent},
	{ET_NoRender, &CEntity::EH_NoRender},
	{ET_DipictInHUD, &CEntity::EH_DipictInHUD},
	{ET_EnableShadow, &CEntity::EH_EnableShadow},
};

static CEntity* FindEntity(const char* name) {
	return g_pEM->GetEntityAt(g_pEM->FindEntityIndexByName(name));
}

// With two channels the same line stands in the frames of both, but it may count only once.
static bool IsRepeatedByOtherChannel(const CEntity& entity, const CEvent& event) {
	return (entity.dwFlags & EF_TWO_CHANNELS) && (event.source & EVS_CHANNEL_ONE);
}

// --- Sound

void CEntity::PlaySound(i32 channel, i32 sound) {
	if (!(dwFlags & (EF_HIDDEN | EF_NO_CLIENT))) {
		gm->WriteEventMessage(3, 2, dwNumber, channel, sound);
		gm->Multicast(4, &origin);
	}
}

void CEntity::EH_PlaySound(CEvent* event) {
	if (!IsRepeatedByOtherChannel(*this, *event)) {
		PlaySound(event->args.GetInt(1), g_CommonSoundCache.Precache(event->args.GetString(2)));
	}
}

void CEntity::EH_PrecacheSound(CEvent* event) {
	g_CommonSoundCache.Precache(event->args.GetString(1));
}

// A timer that is running already is kept.
void CEntity::SetLoopTimer(TMoment time) {
	if (m_dwLoopTimer == NEVER || time == NEVER) {
		m_dwLoopTimer = time;
	}
}

void CEntity::EH_Loopsound(CEvent* event) {
	const char* name = event->args.GetString(1);
	if (std::strcmp(name, "none") != 0) {
		ResName sound;
		sound.Set(name);
		nLoopSound = gm->pCM->RegisterSound(&sound);
		if ((m_dwState & ESB_LEVEL_MODEL) && nLoopSound != -1) {
			g_pEM->AddEntityToLists(this, RLB_PVS);
		}
	} else if (event->args.count > 2) {
		// The first update after that time ends it.
		const i32 delay = event->args.GetInt(2);
		SetLoopTimer(GetGameTime() + delay);
		g_pEM->WakeEntity(this, i32(u32(delay) + 1));
	} else {
		nLoopSound = -1;
	}
}

// --- Model and animation

void CEntity::SetAnim(const char* name, i32 channel) {
	if (m_pModel) {
		PrepareAnimation();
		m_pModel->StartAnimation(name, channel);
	}
}

void CEntity::AnimControl(i32 animation, u32 control) {
	if (m_pModel) {
		PrepareAnimation();
		m_pModel->SetAnimation(animation, control);
	}
}

void CEntity::EH_Pause(CEvent* event) {
	static constexpr u32 PAUSE = 0x10000, GO_ON = 0x20000;
	AnimControl(0, event->args.GetInt(0) ? PAUSE : GO_ON);
}

void CEntity::EH_SetAnim(CEvent* event) {
	SetAnim(event->args.GetString(0), 0);
}

void CEntity::EH_ChangeModel(CEvent* event) {
	if (event->args.count < 2) {
		gm->Error(0, "Invalid arguments count in EH_ChangeModel");
		return;
	}
	TShortString name;
	name.Set(event->args.GetString(1));
	RunInitServer(name);
}

// --- Appearance

// Rooms count their entities by these flags, so the entity must be counted anew.
void CEntity::SetFlags(bool set, u32 bits) {
	g_pEM->UnlinkFromRoomLists(this);
	SetBits(dwFlags, bits, set);
	g_pEM->LinkToRooms(this);
}

void CEntity::HideInPlace(bool hide) {
	const bool wasHidden = dwFlags & EF_HIDDEN;
	SetFlags(hide, EF_HIDDEN);
	if (hide && !wasHidden) {
		LeaveTriggers();
	} else if (!hide && wasHidden) {
		RescanTriggers();
	}
}

void CEntity::EH_Hide(CEvent* event) {
	const bool hide = event->args.GetInt(1);
	m_dwState |= ESB_CHANGED_BY_EVENT;
	SetHidden(hide);
	SetFlags(hide, EF_HIDDEN);  // who is hidden for a scene stays in the trigger that began it, or it would begin anew
	g_pEM->WakeEntity(this, 1); // the update tells physics, and must run even where nobody sees the entity
}

void CEntity::EH_Solid(CEvent* event) {
	m_dwState |= ESB_CHANGED_BY_EVENT;
	SetFlags(event->args.GetInt(0) == 0, EF_NOT_SOLID);
	g_pEM->WakeEntity(this, 1);
}

void CEntity::EH_SetTexBits(CEvent* event) {
	SetTexBits(event->args.GetInt(0));
}

void CEntity::EH_NoRender(CEvent* event) {
	if (event->args.count == 0) {
		gm->Error(1, "Incorrect arguments count in setting 'NoRender'");
		return;
	}
	SetBits(dwFlags, EF_NO_RENDER, event->args.GetInt(0));
}

void CEntity::EH_EnableShadow(CEvent* event) {
	SetBits(dwRenderFlags, ERF_NO_SHADOW, event->args.count > 0 && event->args.GetInt(0) == 0);
}

void CEntity::EH_AlwaysBlink(CEvent* event) {
	const CVarsContainer& args = event->args;
	const bool isBareLine = args.count == 1 && !std::strcmp(args.GetString(0), g_pEventNames->GetEventName(ET_AlwaysBlink));
	const bool on = args.count == 0 || isBareLine;
	if (on || args.GetInt(0) == 0) {
		SetBits(dwRenderFlags, ERF_ALWAYS_BLINKING, on);
		SetBits(m_dwState, ESB_ALWAYS_BLINKING, on);
	}
}

// --- Body

void CEntity::EH_BoundBox(CEvent* event) {
	SetLocalBox({event->args.GetVector(1), event->args.GetVector(2)});
	const BBox& box = *GetLocalBox();
	m_fInnerRadius =
		box.min == box.max ? 0.0f : std::min({std::fabs(box.min.x), std::fabs(box.max.x), std::fabs(box.min.z), std::fabs(box.max.z)});
}

void CEntity::EH_Mass(CEvent* event) {
	if (event->args.count < 2) {
		gm->Error(1, "Incorrect arguments count in setting 'Mass'");
		return;
	}
	m_fMass = std::max(event->args.GetFloat(1), 0.0f);
}

void CEntity::EH_Healths(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (args.count < 2) {
		gm->Error(1, "Incorrect arguments count in Entity setting 'Healths'");
		return;
	}
	if (!std::isfinite(args.GetFloat(1)) || !std::isfinite(args.GetFloat(args.count == 2 ? 1 : 2))) {
		gm->Warning(0, "%s: the health must be a number", GetPrintName());
		return;
	}
	SetMaxHitPoints(args.GetFloat(args.count == 2 ? 1 : 2));
	m_fHealth = args.GetFloat(1);
}

void CEntity::EH_SetPhysicSurface(CEvent* event) {
	if (event->args.count < 2) {
		gm->Error(1, "Incorrect arguments count in Entity setting 'SetPhysicSurface'");
		return;
	}
	SetMaterial(event->args.GetString(1));
}

// --- Place

void CEntity::SetPosition(const QVec3& position, const QEuler& euler, i32 roomNumber) {
	g_pEM->UnlinkFromRoomLists(this);
	SetOrigin(position);
	room = roomNumber;
	SetViewAngles(euler);
	dwFlags |= EF_TELEPORTED;
	m_dwState2 &= ~ESB2_JUMP_TAKEN;
	NotifyPositionJump(JUMP_FRAMES);
	g_pEM->LinkToRooms(this);
	g_pEM->WakeEntity(this, 0); // its next update ends the jump
}

void CEntity::EH_SetPosition(CEvent* event) {
	const QVec3 place = {event->args.GetFloat(0), event->args.GetFloat(1), event->args.GetFloat(2)};
	if (!std::isfinite(place.x + place.y + place.z)) {
		gm->Warning(0, "%s: no entity can be placed at (%f %f %f)", GetPrintName(), place.x, place.y, place.z);
		return;
	}
	if (!IsFixedInLevel()) {
		JumpTo(place);
	}
}

void CEntity::EH_TeleportPlayerToThis(CEvent* event) {
	if (CEntity* player = g_pEM->GetLocalPlayer()) {
		player->Dismount();
		player->SetPosition(origin, angles, GetRoomNumber());
	}
}

void CEntity::EH_Teleport(CEvent* event) {
	const CEventVar& where = event->args.Get(1);
	CEntity* target = nullptr;
	if (where.type == EVT_STRING) {
		target = FindEntity(where.GetString());
	} else if (where.type == EVT_INTEGER || where.type == EVT_FLOAT) {
		target = g_pEM->GetEntityAt(where.GetInt());
	}
	if (target && !IsFixedInLevel()) {
		SetPosition(target->origin, target->angles, target->GetRoomNumber());
	}
}

void CEntity::EH_LinkEntity(CEvent* event) {
	const char* name = event->args.GetString(0);
	CEntity* follower = FindEntity(name);
	if (!follower) {
		gm->Warning(0, "CEntity::EH_LinkEntity: Linkedentity %s not exist!", name);
		return;
	}
	follower->m_Link = GetRef();
	follower->m_LinkTag.Set(event->args.GetString(1));
	g_pEM->WakeEntity(follower, 0); // the follower must run even where nobody sees it
}

// --- Scripts

void CEntity::EH_SetVariable(CEvent* event) {
	if (HasArguments(*this, *event, 3, "ET_SetVariable") && !IsRepeatedByOtherChannel(*this, *event) && g_pSMVars) {
		g_pSMVars->SetVar(event->args.GetString(1), event->args.GetString(2));
	}
}

void CEntity::EH_LuaEventUse(CEvent* event) {
	static constexpr struct {
		const char* word;
		u32 bit;
	} CALLBACKS[] = {
		{"alarm", SCB_ALARM},         {"checkenemy", SCB_CHECKENEMY},   {"lostenemy", SCB_LOSTENEMY}, {"damage", SCB_DAMAGE},
		{"timer", SCB_TIMER},         {"commonalarm", SCB_COMMONALARM}, {"shot", SCB_SHOT},           {"pickup", SCB_PICKUP},
		{"subbstart", SCB_SUBBSTART}, {"reloadcheck", SCB_RELOADCHECK}, {"destroy", SCB_DESTROY},     {"mountcheck", SCB_MOUNTCHECK},
		{"death", SCB_MOUNTCHECK},
	};
	m_dwScriptCallbacks = 0;
	// Argument 0 counts too: scripts put the first word there. In a settings line it is the keyword, which only causes a
	// warning.
	for (i32 i = 0; i < event->args.count; i++) {
		const char* word = event->args.GetString(i);
		const auto* callback =
			std::find_if(std::begin(CALLBACKS), std::end(CALLBACKS), [word](const auto& row) { return !std::strcmp(row.word, word); });
		if (callback != std::end(CALLBACKS)) {
			m_dwScriptCallbacks |= callback->bit;
		} else {
			gm->Printf("Incorrect LuaEventUse flag '%s'", word);
		}
	}
}

void CEntity::EH_SetLuaSM(CEvent* event) {
	if (event->args.count > 0 && g_pLuaSMStorage) {
		g_pLuaSMStorage->CreateMachine(this, event->args.GetString(0));
	}
}

void CEntity::EH_SendLuaSMEvent(CEvent* event) {
	const auto readText = [event](i32 index, auto& out) {
		if (event->args.Get(index).type == EVT_STRING) {
			out = event->args.GetString(index);
		}
	};
	const auto readNumber = [event](i32 index, i32& out) {
		const u16 type = event->args.Get(index).type;
		if (type == EVT_INTEGER || type == EVT_FLOAT) {
			out = event->args.GetInt(index);
		}
	};
	CLuaSMEvent message;
	readText(0, message.type);
	readNumber(1, message.ent_id);
	readNumber(2, message.number);
	readText(3, message.string);
	if (g_pLuaSMStorage) {
		g_pLuaSMStorage->PostScriptEvent(this, message);
	}
}

// --- Identity and life

void CEntity::EH_Test(CEvent* event) {
	gm->Printf("Entity %d[%d] : %s recieved test event", i32(m_nUID), dwNumber, GetPrintName());
	gm->Printf("  %d parameters:", event->args.count);
	for (i32 i = 0; i < event->args.count; i++) {
		gm->Printf("    %s", event->args.GetString(i));
	}
}

void CEntity::EH_SetEntityName(CEvent* event) {
	if (event->args.count < 2) {
		return;
	}
	const char* name = event->args.GetString(1);
	if (g_developer) {
		gm->DPrintf("set entity name %d[%d] %s; prev name %s", i32(m_nUID), dwNumber, name, GetPrintName());
	}
	SetName(name, false);
}

// An entity that is part of another one stays with it.
void CEntity::EH_Delete(CEvent* event) {
	if (!m_Owner.Get()) {
		Delete();
	}
}

// What is attached to it moves along with it.
void CEntity::EH_Unfreeze(CEvent* event) {
	g_pEM->WakeEntity(this, event->args.GetInt(0));
	for (CEntity* part : g_pEM->m_Entities) {
		if (part->m_Owner.Get() == this) {
			part->EH_Unfreeze(event);
		}
	}
}

// Every entity knows this event, but only some classes do something.
void CEntity::EH_Shoot(CEvent* event) {}
void CEntity::EH_Autorotate(CEvent* event) {}
void CEntity::EH_SetUpdateInterval(CEvent* event) {}
