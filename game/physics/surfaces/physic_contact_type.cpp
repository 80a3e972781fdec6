#include "game/physics/surfaces/physic_contact_type.h"

#include "engine/game_import.h"
#include "engine/resources.h"
#include "game/physics/world/physic_cvars.h"

using namespace physics;

static constexpr f32 DEFAULT_FRICTION = 50000;

PhysicContactType::PhysicContactType()
	: particlesInterval(game_physic_contact_particles_interval.Int()), soundInterval(game_physic_contact_sound_interval.Int()),
	  maxdepth(game_physic_contact_max_depth.Float()), mindepth(game_physic_contact_min_depth.Float()) {
	surface.mu = DEFAULT_FRICTION;
	for (f32* optional : {&surface.mu2, &surface.bounce, &surface.bounce_vel, &surface.soft_erp, &surface.soft_cfm, &surface.motion1,
	                      &surface.motion2, &surface.slip1, &surface.slip2}) {
		*optional = UNSET_FLOAT;
	}
}

std::vector<TStructField> PhysicContactType::GetTemplate() {
	return {
		MakeField("name", name, REQUIRED),
		MakeField("mu", surface.mu, REQUIRED),
		MakeField("mu2", surface.mu2),
		MakeField("slip1", surface.slip1),
		MakeField("slip2", surface.slip2),
		MakeField("bounce", surface.bounce),
		MakeField("bounce_vel", surface.bounce_vel),
		MakeField("soft_cfm", surface.soft_cfm),
		MakeField("soft_erp", surface.soft_erp),
		MakeField("motion1", surface.motion1),
		MakeField("motion2", surface.motion2),
		MakeField("approx1", approx1),
		MakeField("approx2", approx2),
		MakeField("sound_name", soundName),
		MakeField("sound_time", soundInterval),
		MakeField("maxdepth", maxdepth),
		MakeField("mindepth", mindepth),
		MakeField("particles_mif", particlesName),
		MakeField("particles_time", particlesInterval),
	};
}

static bool IsAtLeast0(f32 value) {
	return IsSet(value) && value >= 0;
}

static bool IsShare(f32 value) {
	return IsAtLeast0(value) && value <= 1;
}

// A value outside its range stays in the record, but doesn't count.
static i32 GetContactMode(const PhysicContactType& type) {
	const dSurfaceParameters& surface = type.surface;
	const struct {
		i32 bit;
		bool on;
	} modes[] = {
		{dContactMu2, IsAtLeast0(surface.mu2)},
		{dContactSlip1, IsSet(surface.slip1)},
		{dContactSlip2, IsSet(surface.slip2)},
		{dContactBounce, IsShare(surface.bounce) && IsAtLeast0(surface.bounce_vel)},
		{dContactSoftCFM, IsShare(surface.soft_cfm)},
		{dContactSoftERP, IsShare(surface.soft_erp)},
		{dContactMotion1, IsAtLeast0(surface.motion1)},
		{dContactMotion2, IsAtLeast0(surface.motion2)},
		{dContactApprox1_1, type.approx1},
		{dContactApprox1_2, type.approx2},
	};
	i32 bits = 0;
	for (const auto& mode : modes) {
		bits |= mode.on ? mode.bit : 0;
	}
	return bits;
}

void PhysicContactType::OnParsed() {
	surface.mode = GetContactMode(*this);
	ResName resource;
	if (!soundName.IsEmpty()) {
		resource.Set(soundName.text);
		soundIndex = gm->pCM->RegisterSound(&resource);
	}
	if (!particlesName.IsEmpty()) {
		resource.Set(particlesName.text);
		particlesIndex = gm->pCM->RegisterModel(&resource);
	}
	if (maxdepth - mindepth < 0.001f) {
		gm->Warning(0, "maxdepth must be great mindepth in contact '%s'", name.text);
		maxdepth = mindepth + 1.0f;
	}
}
