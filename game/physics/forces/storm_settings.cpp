#include "game/physics/forces/storm_settings.h"

#include "engine/game_import.h"
#include "game/core/text/struct_parser.h"
#include "game/core/text/text_file.h"
#include "game/physics/forces/telekinetic_storm.h"
#include "game/physics/world/physic_cvars.h"

CStormSettings g_StormSettings;

namespace {

// Values that the file doesn't name stay unchanged, even from the previous level.
struct StormScript final : CStructParser {
	std::vector<TStructField> GetTemplate() override {
		CStormSettings& settings = g_StormSettings;
		TCameraKickInfo& kick = settings.m_CameraKickInfo;
		return {
#define STORM_FIELD(type, name, value) MakeField(#name, settings.name),
			FOR_EACH_STORM_SETTING(STORM_FIELD)
#undef STORM_FIELD
				MakeField("m_CameraKickInfo.m_fKickDistance", kick.m_fKickDistance),
			MakeField("m_CameraKickInfo.m_fDistanceIncSpeed", kick.m_fDistanceIncSpeed),
			MakeField("m_CameraKickInfo.m_fDistanceIncAccel", kick.m_fDistanceIncAccel),
			MakeField("m_CameraKickInfo.m_fDistanceDecSpeed", kick.m_fDistanceDecSpeed),
			MakeField("m_CameraKickInfo.m_fDistanceDecAccel", kick.m_fDistanceDecAccel),
			MakeField("m_CameraKickInfo.m_fMaxKickDistance", kick.m_fMaxKickDistance),
			MakeField("m_CameraKickInfo.m_fAngleIncSpeed", kick.m_fAngleIncSpeed),
			MakeField("m_CameraKickInfo.m_fAngleIncAccel", kick.m_fAngleIncAccel),
			MakeField("m_CameraKickInfo.m_fAngleDecSpeed", kick.m_fAngleDecSpeed),
			MakeField("m_CameraKickInfo.m_fAngleDecAccel", kick.m_fAngleDecAccel),
			MakeField("m_CameraKickInfo.m_fMaxKickAngle", kick.m_fMaxKickAngle),
			MakeField("m_CameraKickInfo.m_fKickFreq", kick.m_fKickFreq),
			MakeField("m_CameraKickInfo.m_fMinDistance", kick.m_fMinDistance),
			MakeField("m_CameraKickInfo.m_fMaxDistance", kick.m_fMaxDistance),
		};
	}
	CStructParser* ElementAt(i32 index) override {
		return this + index;
	}
};

} // namespace

void CTelekineticStorm::ReadSettings() {
	const char* name = game_physic_storm_settings.Text();
	gm->DPrintf("Loading storm setting script '%s'", name);
	const TextPtr text = LoadTextFile(name, TAG_LEVEL);
	if (!text) {
		gm->DPrintf("Storm setting script file '%s' not exist", name);
		return;
	}
	try {
		StormScript().Parse(text.get());
	} catch (const CStructParser::CParserError& error) {
		gm->Warning(0, "Parse storm setting script error, type %s; keyword %s", error.GetName(), error.GetDetail());
	}
}
