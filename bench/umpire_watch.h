// Watches soldiers as a player would: where they are, what they can see, what they do and what their shots hit. Watching doesn't change
// the game.
#pragma once

#include "bench/people.h"
#include "bench/umpire_counts.h"
#include "engine/client_effects.h"
#include "engine/math/angles.h"
#include "engine/math/matrix.h"
#include "engine/trace_records.h"
#include "game/ai/ai_manager.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/parties.h"
#include "game/weapons/ai_projectile_info.h"
#include "game/weapons/weapon.h"
#include "host/host.h"

#include <cstdio>
#include <cstring>
#include <initializer_list>
#include <map>

namespace umpire {

// A soldier's eyes are those of his model, so they are lower when he ducks.
inline QVec3 FindEyes(CMonster& watcher) {
	QMatrix4 eyes;
	const i32 tag = watcher.m_dwType == ET_ACTOR ? static_cast<CActor&>(watcher).m_nEyeTag : -1;
	return tag != -1 && watcher.CEntity::GetTagMatrix(tag, eyes, false) ? MatrixGetTranslation(eyes) : watcher.CMonster::GetEyePosition();
}
// Whether nothing stands between the eyes and the place, unless it is the target.
inline bool HasSightOfPoint(CMonster& watcher, const QVec3& place, const CEntity* target = nullptr) {
	TraceResult hit{};
	watcher.TraceSight(hit, FindEyes(watcher), place);
	return (!hit.allSolid && hit.fraction >= 1) || (target && hit.entity == target->dwNumber);
}
inline bool HasSightOf(CMonster& watcher, CEntity& target, i32 pointOfBody) {
	QVec3 place;
	target.GetOrigin(place, pointOfBody);
	return HasSightOfPoint(watcher, place, &target);
}

class Watch {
public:
	explicit Watch(Host& host) : m_Host(host) {}

	// After every frame; the host's list of effects is emptied before each.
	void SeeFrame() {
		const f32 passed = f32(m_Host.frameMilliseconds) / 1000;
		m_fTime += passed;
		m_Soldiers = FindCreatures(ET_ACTOR);
		// Soldiers without a squad do nothing, because it is the squad that decides.
		std::erase_if(m_Soldiers, [](CMonster* soldier) { return !soldier->GetMaster(); });
		for (CMonster* monster : m_Soldiers) {
			CActor& actor = static_cast<CActor&>(*monster);
			Record& record = GetRecord(actor);
			SeeShots(actor, record);
			SeeBehaviours(actor, record);
		}
		SeeHits();
		SeeBlasts();
		SeeHealth();
		if (++m_nFrame % LOOK_FRAMES == 0) {
			Look(passed * LOOK_FRAMES);
		}
	}

	Report Finish() {
		for (auto& [uid, record] : m_Records) {
			for (i32 count = 0; count < COUNT_TOTAL; count++) {
				EndSpell(record, Count(count));
			}
			GiveUpNoticing(record);
		}
		return m_Report;
	}

private:
	static constexpr i32 LOOK_FRAMES = 4, STEPS = 8; // frames between two looks; looks in half a second, for which the places are kept
	static constexpr f32 LONG_AGO = -1000, FAR = 40000;

	// Bad conduct that lasts for a while.
	struct Spell {
		f32 seconds = 0, begin = 0;
		std::string text;
	};
	struct RunningBehaviour {
		const CBehavior* behaviour;
		i32 type;
		f32 begin;
	};
	struct Record {
		std::string name;
		Spell spells[COUNT_TOTAL];
		QVec3 places[STEPS];
		i32 looks = 0, steppingLooks = 0;
		i32 weapon = EWI_TOTAL, loaded = 0;
		f32 turn = 0; // angle between his body and his enemy, at the last look
		bool isStriking = false;
		f32 lastShot = LONG_AGO, lastBlow = LONG_AGO, aimBegin = LONG_AGO;
		f32 health = 0, appearance = 0;
		std::vector<RunningBehaviour> chain;
		i32 waiting = -1; // type of a root behaviour that hasn't begun yet
		std::string conduct;
		// An enemy stands in front of him, but he hasn't noticed anybody.
		EntityUid stranger = EntityUid::None;
		f32 strangerTime = 0, unseenTime = 0;
		std::string strangerText;
		// He has been wounded, and cover is near.
		f32 woundTime = LONG_AGO, hiddenTime = 0, openTime = 0; // seconds since then: in cover, and able to move
		std::string woundText;
	};
	struct Flying {
		EntityUid uid, owner;
		i32 party;
		QVec3 place;
	};
	struct Blast {
		Flying thing;
		f32 time;
	};

	Record& GetRecord(const CActor& actor) {
		Record& record = m_Records[actor.m_nUID];
		if (record.name.empty()) {
			record.name = const_cast<CActor&>(actor).GetPrintName();
			record.health = actor.m_fHealth;
			record.appearance = m_fTime;
		}
		return record;
	}

	static std::string Describe(CActor& actor, const CEntity* enemy) {
		char text[200];
		const i32 length = std::snprintf(text, sizeof text, "%s at %.0f %.0f does %s (%s)", actor.GetPrintName(), actor.origin.x,
		                                 actor.origin.z, DescribeBehaviours(actor).c_str(), actor.GetLowAnimationName());
		if (enemy && length > 0 && size_t(length) < sizeof text) {
			std::snprintf(text + length, sizeof text - size_t(length), ", enemy %.1f m away at %.0f %.0f",
			              Distance(actor.origin, enemy->origin) / 1000, enemy->origin.x, enemy->origin.z);
		}
		return text;
	}

	// --- Moments and spells

	void Note(Count count, f32 time, f32 size, const std::string& text) {
		Moment moment{count, time, size, {}};
		std::snprintf(moment.text, sizeof moment.text, "%s", text.c_str());
		m_Report.moments.push_back(moment);
	}
	void EndSpell(Record& record, Count count) {
		static constexpr f32 WORTH_TELLING = 0.3f;
		Spell& spell = record.spells[count];
		if (spell.seconds > WORTH_TELLING) {
			Note(count, spell.begin, spell.seconds, spell.text);
		}
		spell = {};
	}
	void Judge(CActor& actor, Record& record, Count count, bool isWrong, f32 seconds, const CEntity* enemy) {
		m_Report.tallies[count].base += seconds;
		if (!isWrong) {
			EndSpell(record, count);
			return;
		}
		m_Report.tallies[count].amount += seconds;
		Spell& spell = record.spells[count];
		if (spell.seconds == 0) {
			spell.begin = m_fTime;
			spell.text = Describe(actor, enemy);
		}
		spell.seconds += seconds;
	}

	// --- Shots and blows

	static bool HasBullets(CActor& actor) {
		for (i32 id = 0; id < EWI_TOTAL; id++) {
			CWeapon* weapon = actor.GetWeapon(id); // null for one that he has dropped
			const i32 type = weapon ? weapon->GetWeaponType() : EWT_NONE;
			if ((type == EWT_PISTOL || type == EWT_RIFLE || type == EWT_MGUN) && weapon->HasAmmo()) {
				return true;
			}
		}
		return false;
	}
	static CEntity* GetEnemy(CActor& actor) {
		CEntity* enemy = actor.AIR_GetEnemyPtr();
		return enemy && IsAlive(*enemy) ? enemy : nullptr;
	}
	void SeeShots(CActor& actor, Record& record) {
		CWeapon* weapon = actor.GetCurrentWeapon();
		const i32 loaded = weapon ? weapon->GetAmmo() : 0;
		if (weapon && actor.m_nCurrentWeapon == record.weapon && loaded < record.loaded) {
			m_Report.tallies[BAD_SHOTS].base += record.loaded - loaded;
			record.lastShot = m_fTime;
		}
		record.weapon = actor.m_nCurrentWeapon;
		record.loaded = loaded;

		const bool isStriking = weapon && weapon->GetWeaponType() == EWT_MELEE && (weapon->GetState() & (EWST_FIRING | EWST_FIRING_ALT));
		if (isStriking && !record.isStriking) {
			static constexpr f32 REACH = 2000;
			record.lastBlow = m_fTime;
			const CEntity* enemy = GetEnemy(actor);
			const f32 distance = enemy ? Distance(actor.origin, enemy->origin) : FAR;
			const bool hasBullets = HasBullets(actor), isWrong = hasBullets && distance > REACH;
			m_Report.strikes.amount += hasBullets;
			m_Report.tallies[FAR_BLOWS].amount += isWrong;
			if (isWrong) {
				Note(FAR_BLOWS, m_fTime, distance / 1000, Describe(actor, enemy));
			}
		}
		record.isStriking = isStriking;
	}

	// The effects tell where a shot began and what it hit. The shooter is the one who has just fired there.
	CActor* FindShooter(const QVec3& muzzle) {
		static constexpr f32 JUST = 0.1f, REACH = 1600;
		CActor* shooter = nullptr;
		f32 nearest = REACH;
		for (CMonster* monster : m_Soldiers) {
			const f32 distance = std::hypot(monster->origin.x - muzzle.x, monster->origin.z - muzzle.z);
			if (distance < nearest && m_fTime - m_Records[monster->m_nUID].lastShot < JUST) {
				nearest = distance;
				shooter = static_cast<CActor*>(monster);
			}
		}
		return shooter;
	}
	void SeeHits() {
		static constexpr f32 BEFORE_HIM = 1500;
		for (const SentEffect& effect : m_Host.recorder.effects) {
			const ClientFXRecord& hit = effect.record;
			const bool isHit = hit.type == EFX_BULLET_HIT || hit.type == EFX_BULLET_RICOCHET || hit.type == EFX_BULLET_HIT_B41 ||
			                   hit.type == EFX_BULLET_RICOCHET_B41;
			CActor* shooter = isHit && !(hit.flags & FXF_CLIENT) ? FindShooter(hit.auxpos) : nullptr;
			if (!shooter) {
				continue;
			}
			CEntity* struck = hit.originator == NO_ENTITY ? nullptr : g_pEM->GetEntityAt(hit.originator);
			const CMonster* creature = struck ? struck->GetMonster() : nullptr;
			const bool isFriend = creature && creature != shooter && IsFriendParty(i32(creature->m_nParty), i32(shooter->m_nParty));
			const f32 distance = Distance(hit.origin, hit.auxpos);
			if (isFriend || (!creature && distance < BEFORE_HIM)) {
				m_Report.tallies[BAD_SHOTS].amount++;
				Note(BAD_SHOTS, m_fTime, 1,
				     Describe(*shooter, GetEnemy(*shooter)) + (isFriend ? ", hits a friend" : ", hits what is before him"));
			}
		}
	}

	// --- Grenades and wounds

	static const Flying* Find(const std::vector<Flying>& things, EntityUid uid) {
		const auto found = std::find_if(things.begin(), things.end(), [uid](const Flying& thing) { return thing.uid == uid; });
		return found == things.end() ? nullptr : &*found;
	}
	void SeeBlasts() {
		std::vector<Flying> flying;
		for (i32 index : g_pAIManager->m_Projectiles) {
			CAIProjectileInfo* info = g_pAIManager->m_Projectiles[index];
			CEntity* thing = info->GetEntity();
			if (const Flying* known = thing ? Find(m_Flying, thing->m_nUID) : nullptr) {
				flying.push_back({known->uid, known->owner, known->party, thing->origin}); // its owner may have died since
				continue;
			}
			const CEntity* owner = thing ? thing->m_nGroundEntity.Get() : nullptr;
			if (owner && owner->m_nUID == info->m_OwnerUid && owner->m_dwType == ET_ACTOR) {
				flying.push_back({thing->m_nUID, owner->m_nUID, i32(static_cast<const CMonster*>(owner)->m_nParty), thing->origin});
				m_Report.tallies[OWN_GRENADES].base++;
			}
		}
		for (const Flying& thing : m_Flying) {
			if (!Find(flying, thing.uid)) {
				m_Blasts.push_back({thing, m_fTime});
			}
		}
		m_Flying = std::move(flying);
	}
	// A soldier who has lost health near a blast was hurt by it.
	const Flying* FindBlast(const CActor& actor) const {
		static constexpr f32 JUST = 0.1f, REACH = 8000;
		for (const Blast& blast : m_Blasts) {
			if (m_fTime - blast.time < JUST && Distance(blast.thing.place, actor.origin) < REACH) {
				return &blast.thing;
			}
		}
		return nullptr;
	}
	void SeeHealth() {
		static constexpr f32 MUCH = 10, WOUNDED = 0.6f;
		for (CMonster* monster : m_Soldiers) {
			CActor& actor = static_cast<CActor&>(*monster);
			Record& record = GetRecord(actor);
			const f32 before = record.health, wounded = WOUNDED * actor.m_fMaxHealth;
			record.health = actor.m_fHealth;
			if (before - actor.m_fHealth > MUCH) {
				SeeHarm(actor);
			}
			CEntity* enemy = GetEnemy(actor);
			if (before >= wounded && actor.m_fHealth < wounded && enemy && record.woundTime == LONG_AGO && HasCoverNear(actor, *enemy)) {
				record.woundTime = m_fTime;
				record.hiddenTime = record.openTime = 0;
				record.woundText = Describe(actor, enemy);
			}
		}
		SeeDeaths();
	}
	void SeeHarm(CActor& actor) {
		const Flying* thing = FindBlast(actor);
		if (thing && IsFriendParty(thing->party, i32(actor.m_nParty))) {
			m_Report.tallies[OWN_GRENADES].amount++;
			Note(OWN_GRENADES, m_fTime, 1,
			     Describe(actor, GetEnemy(actor)) + (thing->owner == actor.m_nUID ? ", hurt by his own" : ", hurt by a friend's"));
		}
	}
	// The dead are no longer among the soldiers.
	void SeeDeaths() {
		for (auto& [uid, record] : m_Records) {
			const auto isHim = [&, id = uid](const CMonster* monster) { return monster->m_nUID == id; };
			if (record.health <= 0 || std::any_of(m_Soldiers.begin(), m_Soldiers.end(), isHim)) {
				continue;
			}
			record.health = 0;
			record.chain.clear();
			record.woundTime = LONG_AGO;
			record.stranger = EntityUid::None;
		}
	}

	// True when there is a place within a few steps where a ducked soldier can't be seen.
	static bool HasCoverNear(CActor& actor, CEntity& enemy) {
		static constexpr f32 NEAR = 12000;
		static constexpr QVec3 DUCKED = {0, 300, 0};
		CMonster* watcher = enemy.GetMonster();
		for (i32 i = 0; watcher && i < g_pGroundNodes->nodeCount; i++) {
			const TNavNode& node = g_pGroundNodes->nodes[i];
			if (Distance(node.pos, actor.origin) > NEAR) {
				continue;
			}
			if (!HasSightOfPoint(*watcher, node.pos + DUCKED)) {
				return true;
			}
		}
		return false;
	}
	void SeeWounded(Record& record, CActor& actor, CEntity* enemy, f32 seconds) {
		static constexpr f32 PATIENCE = 6, IN_COVER = 1;
		static constexpr QVec3 UNDER_EYES = {0, 300, 0};
		if (record.woundTime == LONG_AGO) {
			return;
		}
		CMonster* watcher = enemy ? enemy->GetMonster() : nullptr;
		const QVec3 breast = FindEyes(actor) - UNDER_EYES; // this works for ducked soldiers, too
		record.hiddenTime += !watcher || !HasSightOfPoint(*watcher, breast, &actor) ? seconds : 0;
		record.openTime += IsHelpless(actor, record) ? 0 : seconds;
		const bool isSafe = record.hiddenTime >= IN_COVER;
		if (!isSafe && record.openTime < PATIENCE) {
			return;
		}
		m_Report.tallies[COVER].base++;
		m_Report.tallies[COVER].amount += isSafe;
		if (!isSafe) {
			Note(COVER, record.woundTime, m_fTime - record.woundTime, record.woundText + ", then " + DescribeBehaviours(actor));
		}
		record.woundTime = LONG_AGO;
	}

	// --- Behaviours

	void SeeBehaviours(CActor& actor, Record& record) {
		static constexpr f32 SHORT = 0.5f, FIRST_FRAMES = 0.1f; // new soldiers idle until they have looked round
		const auto note = [&](f32 begin, const char* name) {
			m_Report.tallies[SHORT_BEHAVIOURS].amount++;
			Note(SHORT_BEHAVIOURS, begin, 1, Describe(actor, GetEnemy(actor)) + ", before that " + name);
		};
		// When another root behaviour is already waiting for its first frame, the previous one never got further than that.
		const CBehavior* waiting = actor.m_pRootBehavior && !actor.m_pRootBehavior->HasBegun() ? actor.m_pRootBehavior : nullptr;
		if (waiting && record.waiting != -1) {
			note(m_fTime, GetBehaviorTypeName(record.waiting));
		}
		record.waiting = waiting ? waiting->GetType() : -1;
		std::vector<RunningBehaviour> chain;
		for (CBehavior* behaviour = actor.m_pRootBehavior; behaviour && behaviour->HasBegun(); behaviour = behaviour->m_pSubBehavior) {
			const auto known = std::find_if(record.chain.begin(), record.chain.end(), [&](const RunningBehaviour& other) {
				return other.behaviour == behaviour && other.type == behaviour->GetType();
			});
			chain.push_back({behaviour, behaviour->GetType(), known == record.chain.end() ? m_fTime : known->begin});
		}
		for (const RunningBehaviour& old : record.chain) {
			const bool goesOn = std::any_of(chain.begin(), chain.end(), [&](const RunningBehaviour& other) {
				return other.behaviour == old.behaviour && other.type == old.type;
			});
			if (!goesOn && m_fTime - old.begin < SHORT && old.begin > record.appearance + FIRST_FRAMES) {
				note(old.begin, GetBehaviorTypeName(old.type));
			}
		}
		record.chain = std::move(chain);
		if (const std::string conduct = DescribeBehaviours(actor); conduct != record.conduct) {
			record.conduct = conduct;
			Note(COUNT_TOTAL, m_fTime, actor.m_fHealth, Describe(actor, GetEnemy(actor)) + ", health");
		}
	}
	static bool Does(const Record& record, std::initializer_list<i32> types) {
		return std::any_of(record.chain.begin(), record.chain.end(), [&](const RunningBehaviour& behaviour) {
			return std::find(types.begin(), types.end(), behaviour.type) != types.end();
		});
	}

	// --- Looks at each soldier, several times a second

	void Look(f32 seconds) {
		std::vector<CMonster*> creatures = FindCreatures(ET_PLAYER);
		creatures.insert(creatures.end(), m_Soldiers.begin(), m_Soldiers.end());
		for (CMonster* monster : m_Soldiers) {
			CActor& actor = static_cast<CActor&>(*monster);
			Record& record = GetRecord(actor);
			const bool isStepping = SeeSteps(actor, record);
			if (actor.m_nAIIndex == -1) {
				continue; // asleep
			}
			for (Count count : {FAR_BLOWS, SHORT_BEHAVIOURS}) {
				m_Report.tallies[count].base += seconds;
			}
			m_Report.strikes.base += seconds;
			CEntity* enemy = GetEnemy(actor);
			Judge(actor, record, ON_THE_SPOT, isStepping && GetWay(record) < 100, seconds, enemy);
			Judge(actor, record, INSIDE, FindWhoStandsInside(actor, creatures) != nullptr, seconds, enemy);
			SeeStranger(actor, record, creatures, seconds);
			SeeWounded(record, actor, enemy, seconds);
			SeeConduct(actor, record, enemy, seconds);
		}
	}

	// The distance that he has covered in the last half second.
	static f32 GetWay(const Record& record) {
		const QVec3 way = record.places[(record.looks + STEPS - 1) % STEPS] - record.places[record.looks % STEPS];
		return record.looks < STEPS ? FAR : std::hypot(way.x, way.z);
	}
	// Whether his legs have been walking or running during all of the last half second.
	static bool SeeSteps(CActor& actor, Record& record) {
		const char* name = actor.GetLowAnimationName();
		const char* way = std::strrchr(name, '_');
		const bool hasWay = way && (!std::strcmp(way, "_forward") || !std::strcmp(way, "_backward") || !std::strcmp(way, "_left") ||
		                            !std::strcmp(way, "_right"));
		const bool isOther = std::strstr(name, "see_") || std::strstr(name, "turn_") || std::strstr(name, "rotate_") ||
		                     std::strstr(name, "prepare") || std::strstr(name, "_wall_");
		record.steppingLooks = hasWay && !isOther ? record.steppingLooks + 1 : 0;
		record.places[record.looks++ % STEPS] = actor.origin;
		return record.steppingLooks >= STEPS;
	}

	// The angle by which his body is turned away from the point. In cover behind a wall he stands with his back to it, and the animations
	// with which he looks and shoots round its edge turn him about.
	static f32 GetTurn(CActor& actor, const QVec3& point) {
		const f32 turn = std::fabs(WrapDegreesSigned(VectorYaw(point - actor.origin) - actor.m_BodyYaw.current));
		const char* name = actor.GetLowAnimationName();
		const bool isTurnedAbout = std::strstr(name, "_wall_") && !std::strstr(name, "stay_wall_") && !std::strstr(name, "stay_dck_wall_");
		return isTurnedAbout ? 180 - turn : turn;
	}

	// Finds soldiers who know of no enemy although one stands in the open in front of them. Turning away afterwards is no excuse.
	void SeeStranger(CActor& actor, Record& record, const std::vector<CMonster*>& creatures, f32 seconds) {
		static constexpr f32 NEAR = 20000, BEFORE_HIM = 50, MOMENT = 0.5f;
		const auto isInTheOpen = [&](CMonster& other) {
			return Distance(other.origin, actor.origin) < NEAR && IsEnemyParty(i32(other.m_nParty), i32(actor.m_nParty)) &&
			       HasSightOf(actor, other, BP_TORSO) && HasSightOf(actor, other, BP_HEAD);
		};
		if (actor.m_nEnemyUID != EntityUid::None) {
			if (record.stranger != EntityUid::None) {
				EndNoticing(record, "");
			}
			return;
		}
		if (record.stranger != EntityUid::None) {
			record.strangerTime += seconds;
			const auto other =
				std::find_if(creatures.begin(), creatures.end(), [&](CMonster* creature) { return creature->m_nUID == record.stranger; });
			const bool isThere = other != creatures.end() && isInTheOpen(**other);
			record.unseenTime = isThere ? 0 : record.unseenTime + seconds;
			if (record.unseenTime > MOMENT) {
				GiveUpNoticing(record);
			}
			return;
		}
		for (CMonster* other : creatures) {
			if (GetTurn(actor, other->origin) < BEFORE_HIM && isInTheOpen(*other)) {
				record.stranger = other->m_nUID;
				record.strangerTime = record.unseenTime = 0;
				record.strangerText = Describe(actor, other);
				return;
			}
		}
	}
	void EndNoticing(Record& record, const char* how) {
		static constexpr f32 LATE = 3;
		m_Report.noticing.push_back(record.strangerTime);
		if (record.strangerTime > LATE) {
			Note(NOTICING, m_fTime - record.strangerTime, record.strangerTime, record.strangerText + how);
		}
		record.stranger = EntityUid::None;
	}
	// An enemy who was there only for a moment needn't have been noticed.
	void GiveUpNoticing(Record& record) {
		static constexpr f32 LATE = 3;
		if (record.stranger != EntityUid::None && record.strangerTime > LATE) {
			EndNoticing(record, ", and never notices him");
		}
		record.stranger = EntityUid::None;
	}

	// Who lies before a grenade doesn't idle, either.
	static bool IsHelpless(const CActor& actor, const Record& record) {
		return (actor.m_dwActorControl & (AICS_PAIN | AICS_WAKEUP)) ||
		       Does(record, {behavior_shellshock, behavior_deathshock, behavior_firing, behavior_fleefromprojectile});
	}

	// Judges what he does while an enemy whom he knows is in sight.
	void SeeConduct(CActor& actor, Record& record, CEntity* enemy, f32 seconds) {
		if (!enemy || IsHelpless(actor, record) || Distance(enemy->origin, actor.origin) > FAR || !HasSightOf(actor, *enemy, BP_TORSO)) {
			EndSpell(record, IDLING);
			EndSpell(record, TURNED_BACKS);
			return;
		}
		static constexpr f32 BACK = 100, MOVES = 150, TURNS = 3;
		const bool moves = GetWay(record) > MOVES;
		const f32 turn = GetTurn(actor, enemy->origin);
		const bool turnsToEnemy = turn < record.turn - TURNS;
		record.turn = turn;
		const bool flees =
			Does(record, {behavior_hidetosafer, behavior_withdrawal, behavior_fallback, behavior_fleetofriend, behavior_backmove});
		const bool seeksCover =
			moves && Does(record, {behavior_holdposition, behavior_movetosaferexact, behavior_wallsafer, behavior_ducksafer,
		                           behavior_lowsafer, behavior_walktoneartp, behavior_waitonposition});
		Judge(actor, record, TURNED_BACKS, turn > BACK && !turnsToEnemy && !flees && !seeksCover, seconds, enemy);
		Judge(actor, record, IDLING, !moves && !turnsToEnemy && !IsFighting(actor, record, *enemy), seconds, enemy);
	}
	// True while he shoots, strikes, reloads or changes his weapon. Aiming also counts, but only for some seconds.
	bool IsFighting(CActor& actor, Record& record, const CEntity& enemy) const {
		static constexpr f32 JUST = 1, PATIENCE = 3, AIMED = 20;
		static constexpr u32 BUSY = EWST_ACTIVATING | EWST_DEACTIVATING | EWST_DEACTIVATED | EWST_RELOADING | EWST_RELOADING_INITIAL |
		                            EWST_RECHARGING | EWST_MODE_CHANGING;
		CWeapon* weapon = actor.GetCurrentWeapon();
		const i32 type = weapon ? weapon->GetWeaponType() : EWT_NONE;
		const bool aims = type != EWT_NONE && type != EWT_MELEE && GetTurn(actor, enemy.origin) < AIMED;
		const f32 lastAttack = std::max(record.lastShot, record.lastBlow);
		record.aimBegin = !aims ? LONG_AGO : std::max(record.aimBegin == LONG_AGO ? m_fTime : record.aimBegin, lastAttack);
		return m_fTime - lastAttack < JUST || (weapon && (weapon->GetState() & BUSY)) || actor.AIR_ProcessReloading() ||
		       (aims && m_fTime - record.aimBegin < PATIENCE);
	}

	Host& m_Host;
	Report m_Report;
	std::map<EntityUid, Record> m_Records;
	std::vector<CMonster*> m_Soldiers; // those who are alive in this frame
	std::vector<Flying> m_Flying;
	std::vector<Blast> m_Blasts;
	f32 m_fTime = 0;
	i32 m_nFrame = 0;
};

} // namespace umpire
