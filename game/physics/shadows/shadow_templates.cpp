#include "game/physics/shadows/shadow_templates.h"

#define SHADOW_FIELD(name) MakeField(#name, values.name)

static constexpr f32 NO_FORCE_LIMIT = 1e30f;

void MonsterShadowTemplate::OnParsed() {
	for (f32* limit : {&values.jointvelfmin, &values.jointvelfmax}) {
		if (*limit < 0) {
			*limit = NO_FORCE_LIMIT;
		}
	}
}

std::vector<TStructField> MonsterShadowTemplate::GetTemplate() {
	return {
		MakeField("name", name, REQUIRED),
		SHADOW_FIELD(jointvelerp),
		SHADOW_FIELD(jointvelexacterp),
		SHADOW_FIELD(jointvelcfm),
		SHADOW_FIELD(jointvelfmin),
		SHADOW_FIELD(jointvelfmax),
		SHADOW_FIELD(jointvelfpositioning),
		SHADOW_FIELD(jumpforce),
		SHADOW_FIELD(jumpforceratio),
		SHADOW_FIELD(velocitythreshold),
		SHADOW_FIELD(gravity),
		SHADOW_FIELD(mass),
		SHADOW_FIELD(dumpangfactor),
		SHADOW_FIELD(dumplinfactor),
		SHADOW_FIELD(fallingspeedlimit),
		SHADOW_FIELD(defaultpositionmovespeed),
		SHADOW_FIELD(sphereaddradius),
		SHADOW_FIELD(groundtraceadd),
		SHADOW_FIELD(statisforce),
		SHADOW_FIELD(statisradiusfix),
		SHADOW_FIELD(updatepositionshiftspeed),
		SHADOW_FIELD(groundtimeout),
		SHADOW_FIELD(jumptimeout),
		SHADOW_FIELD(fallingtimeout),
		SHADOW_FIELD(dropladdertimeout),
	};
}

std::vector<TStructField> CommonShadowTemplate::GetTemplate() {
	return {
		MakeField("name", name, REQUIRED), SHADOW_FIELD(linearerp),        SHADOW_FIELD(linearcfm),   SHADOW_FIELD(linearfmax),
		SHADOW_FIELD(angularerp),          SHADOW_FIELD(angularcfm),       SHADOW_FIELD(angularfmax), SHADOW_FIELD(mass),
		SHADOW_FIELD(damagefactor),        SHADOW_FIELD(speeddamagelimit), SHADOW_FIELD(lift),
	};
}
