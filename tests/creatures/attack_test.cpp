// How the settings of a creature say how it attacks.
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/core/events/event_names.h"
#include "tests/creatures/creature_game.h"

TEST_CASE("attack types are switched, timed and forced by name") {
	CreatureGame game;
	CActor& actor = *game.actor;
	const auto run = [&actor](const char* line) { CHECK(actor.Send(NewEventFromLine(line))); };
	run("disableattacktype pistol"); // without a brain
	DeleteObject(actor.m_pAttackBrain);
	actor.m_pAttackBrain = MakeObject<CAttackBrain>(TAG_LEVEL, &actor);
	CAttackBrain& brain = *actor.m_pAttackBrain;

	run("disableattacktype Rifle");
	CHECK_FALSE(brain.IsTypeEnabled(EAT_RIFLE));
	CHECK(brain.IsTypeEnabled(EAT_PISTOL));
	run("enableattacktype rifle");
	CHECK(brain.IsTypeEnabled(EAT_RIFLE));
	run("weapontiming pistol 90");
	CHECK(brain.m_aAttackTypes[EAT_PISTOL].m_fShotDelay == 60);
	run("weapontiming pistol -3");
	CHECK(brain.m_aAttackTypes[EAT_PISTOL].m_fShotDelay == 0);
	CHECK_FALSE(game.Printed("Attempt to force"));
	run("disableattacktype undefined");
	CHECK(game.Printed("Attempt to force unknown attack type 'undefined'!!!"));

	CreatureGame::Send(&actor, ET_EnableAiming, {"", CreatureGame::Whole(0)});
	CHECK((brain.m_dwFlags & ABF_DISABLED) != 0);
	CreatureGame::Send(&actor, ET_EnableAiming);
	CHECK((brain.m_dwFlags & ABF_DISABLED) == 0);
	run("disableattacking");
	CHECK((brain.m_dwFlags & ABF_HOLD_FIRE) != 0);

	// It has no weapon for that.
	CreatureGame::Send(&actor, ET_SetForcedAttack, {"pistol"});
	CHECK(actor.m_nAttackType == EAT_UNDEFINED);
	CHECK(game.Printed("Attack type 'pistol' is not exist !!!"));
	CreatureGame::Send(&actor, ET_SetForcedAttack, {"club"});
	CHECK(game.Printed("Attempt to force UNKNOWN attack type 'club'!!!"));
}
