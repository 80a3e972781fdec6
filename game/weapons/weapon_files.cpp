// The parameter file of a weapon: finding it, reading it, and writing a missing one.
#include <filesystem>

#include "engine/file_writer.h"
#include "engine/game_import.h"
#include "engine/paths.h"
#include "engine/text.h"
#include "game/core/game_cvars.h"
#include "game/core/text/script_cache.h"
#include "game/core/text/text_file.h"
#include "game/core/text/text_tools.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/standard_weapon.h"
#include "game/weapons/weapon_manager.h"
#include "game/weapons/weapon_parameters.h"

void CWeapon::GetParameterFilePath(char (&out)[128]) {
	out[0] = 0;
	if (GetWeaponId() < 0 || GetWeaponId() >= EWI_TOTAL) {
		return; // otherwise all such weapons would share one file
	}
	if (g_gamemode && (m_pOwner->m_dwType & ET_PLAYER)) {
		CopyText(out, MakeText("scripts\\multiplayer\\%s\\weapons\\%s.prm", g_game_cur_rules.Text(), GetWeaponName()).text);
	} else {
		CopyText(out, MakeText("scripts\\%s\\weapons\\%s.prm", GetPartyName(i32(m_pOwner->m_nParty)), GetWeaponName()).text);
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
		// Without a readable file the built-in values stay.
	} else if (g_ScriptCache.Get(path, script)) {
		ResetParameters();
		CWeaponParameters parameters(script);
		ProcessParameters(parameters);
	} else {
		if (IsFileMissing(path)) {
			WriteParameterFile(*this, path);
		}
		g_ScriptCache.Forget(path); // the next weapon reads it
	}
	if (postLoad) {
		OnParametersLoaded();
	}
	// Actors raise and lower their weapons at once, but the file keeps these times for other owners.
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

// False when the file can't be deleted; it is then unchanged.
static bool DeleteParameterFile(const char* path) {
	static constexpr u32 FILE_WARNING = 0x10;
	const std::string file = GamePath(path, false);
	std::error_code error;
	const auto status = std::filesystem::status(file, error);
	if (!std::filesystem::exists(status)) {
		gm->Printf("Following weapon script file\"%s\" not exits", path);
	} else if ((status.permissions() & std::filesystem::perms::owner_write) == std::filesystem::perms::none) {
		gm->Warning(FILE_WARNING, "Weapon script file \"%s\" can not be resetted, Reason -> ReadOnly attribute is set.", path);
		return false;
	}
	if (!std::filesystem::remove(file, error)) {
		gm->Warning(FILE_WARNING, "Weapon script file \"%s\" can not be resetted, Reason -> file can not be deleted !.", path);
		return false;
	}
	return true;
}

bool CWeaponStd::ResetParameterFile() {
	char path[128];
	GetParameterFilePath(path);
	if (!*path || !DeleteParameterFile(path)) {
		return false;
	}
	gm->Printf("Resettin weapon config file %s", path);
	g_ScriptCache.Forget(path);
	ResetParameters();
	ReadParameterFile(path, true);
	return true;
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
