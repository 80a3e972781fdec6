// The parameter file of a weapon: where it lies, how it is read, and how a missing one is written.
#include "engine/file_writer.h"
#include "engine/game_import.h"
#include "engine/text.h"
#include "game/core/game_cvars.h"
#include "game/core/text/script_cache.h"
#include "game/core/text/text_tools.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_manager.h"
#include "game/weapons/weapon_parameters.h"

void CWeapon::GetParameterFilePath(char (&out)[128]) {
	out[0] = 0;
	if (GetWeaponId() < 0 || GetWeaponId() >= EWI_TOTAL) {
		return; // all such weapons would share one file
	}
	if (g_gamemode && (m_pOwner->m_dwType & ET_PLAYER)) {
		CopyText(out, TempFormat("scripts\\multiplayer\\%s\\weapons\\%s.prm", g_game_cur_rules.Text(), GetWeaponName()));
	} else {
		CopyText(out, TempFormat("scripts\\%s\\weapons\\%s.prm", GetPartyName(i32(m_pOwner->m_nParty)), GetWeaponName()));
	}
}

void CWeapon::LoadAltAnimations(const char* parameterPath) {
	ClearQueue();
	if (m_pOwner) {
		char path[128];
		if (parameterPath) {
			CopyText(path, parameterPath);
		} else {
			GetParameterFilePath(path);
		}
		ResetParameters();
		ReadParameterFile(path, true);
	}
	BindModel();
}

static void WriteParameterFile(CWeapon& weapon, const char* path) {
	CFileWriter file;
	if (!file.Open(path)) {
		if (g_developer) {
			gm->Printf("Can't write to %s", path);
		}
		return;
	}
	const i32 type = weapon.GetWeaponType(), id = weapon.GetWeaponId();
	file.Print("wpn_parms\n{\n//\t\t%s\n\n//\t\tWeapon Type (%s, %d), Weapon Id (%s, %d)\n\n", weapon.GetWeaponName(),
	           g_pWeaponMgr->GetWeaponTypeName(type), type, weapon.GetWeaponName(), id);
	CWeaponParameters parameters(file);
	weapon.ProcessParameters(parameters);
	file.Print("}\n");
	file.Close();
}

void CWeapon::ReadParameterFile(const char* path, bool postLoad) {
	CScript script;
	if (!*path) {
		// The built-in values stay.
	} else if (g_ScriptCache.Get(path, script)) {
		ResetParameters();
		CWeaponParameters parameters(script);
		ProcessParameters(parameters);
	} else {
		WriteParameterFile(*this, path);
	}
	if (postLoad) {
		OnParametersLoaded();
	}
	// The AI's actors raise and lower their weapons at once; the file keeps the times for others.
	if (m_pOwner && m_pOwner->m_dwType == ET_ACTOR) {
		m_fActivatingTime = m_fDeactivatingTime = 0.001f;
	}
}

void CWeapon::ReloadParameters(CScript& script) {
	ResetParameters();
	CWeaponParameters parameters(script);
	ProcessParameters(parameters);
	OnParametersLoaded();
}

void CWeapon::ProcessParameters(CWeaponParameters& parameters) {
	parameters.Process(PARAMETER(m_CameraKickInfo.m_fKickDistance));
	parameters.Process(PARAMETER(m_CameraKickInfo.m_fDistanceIncSpeed));
	parameters.Process(PARAMETER(m_CameraKickInfo.m_fDistanceIncAccel));
	parameters.Process(PARAMETER(m_CameraKickInfo.m_fDistanceDecSpeed));
	parameters.Process(PARAMETER(m_CameraKickInfo.m_fDistanceDecAccel));
	parameters.Process(PARAMETER(m_CameraKickInfo.m_fMaxKickDistance));
	parameters.Process(PARAMETER(m_CameraKickInfo.m_fAngleIncSpeed));
	parameters.Process(PARAMETER(m_CameraKickInfo.m_fAngleIncAccel));
	parameters.Process(PARAMETER(m_CameraKickInfo.m_fAngleDecSpeed));
	parameters.Process(PARAMETER(m_CameraKickInfo.m_fAngleDecAccel));
	parameters.Process(PARAMETER(m_CameraKickInfo.m_fMaxKickAngle));
	parameters.Process(PARAMETER(m_CameraKickInfo.m_fKickFreq));
	parameters.Process(PARAMETER(m_CameraKickInfo.m_fMinDistance));
	parameters.Process(PARAMETER(m_CameraKickInfo.m_fMaxDistance));
	parameters.Process(PARAMETER(m_vBaseOffset.x));
	parameters.Process(PARAMETER(m_vBaseOffset.y));
	parameters.Process(PARAMETER(m_vBaseOffset.z));
}
