// Crates, the plainest of all physics objects, in a level of concrete.
#pragma once

#include "game/ai/navigation/obstacles/link_locker.h"
#include "game/core/events/event_names.h"
#include "game/core/game_clock.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/files/physic_loader_cache.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/objects/physic_geom_record.h"
#include "game/physics/objects/simple_physic.h"
#include "game/physics/systems/physic_system.h"
#include "tests/physics/world/physic_files.h"
#include "tests/physics/world/physic_game.h"

struct CrateGame : PhysicGame {
	using PhysicGame::PhysicGame;

	// A cube with that edge, and the mass that its body gets.
	CPhysic* Add(const QVec3& at, f32 edge = 500, f32 mass = 1) {
		CSimplePhysic* crate = static_cast<CSimplePhysic*>(g_pEM->Create(ET_SIMPLEPHYSIC));
		crate->origin = at;
		crate->room = 0;
		crate->m_fMass = mass * mass;
		crate->m_nGeomType = PSH_BOX;
		crate->MakeGeom({edge, edge, edge});
		crate->BuildBody(true);
		g_pEM->LinkToRooms(crate);
		return crate;
	}
	// Cubes in a row along x, as the parts of one breakable thing; each hangs on the one before it.
	std::vector<CPhysic*> AddRow(const QVec3& at, i32 count, i32 strength) {
		std::string bodies, joints;
		for (i32 i = 0; i < count; i++) {
			bodies += BodyText(i, "part" + std::to_string(i), {500.0f * f32(i), 0, 0},
			                   "overforce " + std::to_string(strength) + " gradualcollapse false contents { " +
			                       ShapesText(1, BoxText({}, {500, 500, 500})) + " }");
			joints += i ? JointText(i - 1, i) : "";
		}
		folder.Write("row.psy", SystemText(bodies, joints));
		g_pPhysicLoaderCache->Clear();
		const i32 firstUid = g_pEM->m_nNextUID;
		CPhysicSystem::SpawnEntities("row", 0, at, {}, nullptr, "row");
		std::vector<CPhysic*> parts;
		for (i32 uid = firstUid; uid < g_pEM->m_nNextUID; uid++) {
			parts.push_back(static_cast<CPhysic*>(g_pEM->FindEntityByUID(EntityUid(uid))));
		}
		REQUIRE(parts.size() == size_t(count));
		return parts;
	}

	void Run(i32 milliseconds, i32 frame = 16) {
		for (i32 i = 0; i < milliseconds; i += frame) {
			Frame(frame);
		}
	}
	bool IsGone(const TEntityRef& crate) const { return !crate.Get(); }

	// A setting as a line of a model gives it.
	static void Set(CEntity* entity, const char* line) { CHECK(entity->Send(NewEventFromLine(line))); }
	static void Damage(CEntity* entity, f32 damage, i32 mod, i32 attacker = NO_ENTITY) {
		EventPtr event = NewEvent(ET_InflictDamage);
		event->args.AddInt(NO_ENTITY);
		event->args.AddInt(attacker);
		event->args.AddFloat(damage);
		event->args.AddInt(mod);
		CHECK(entity->Send(std::move(event)));
	}
	// From the left, through the middle.
	static void Push(CPhysic* crate, f32 impulse, i32 flags) {
		EventPtr event = NewEvent(ET_PushPhysics);
		event->args.AddInt(0);
		event->args.AddFloat(impulse);
		event->args.AddVector(crate->origin);
		event->args.AddVector(crate->origin - QVec3{1000, 0, 0});
		event->args.AddInt(0);
		event->args.AddInt(flags);
		CHECK(crate->Send(std::move(event)));
	}
	static void Control(CPhysic* crate) {
		EventPtr event = NewEvent(ET_PhysicControlDestruction);
		event->args.AddInt(1);
		CHECK(crate->Send(std::move(event)));
	}
	std::vector<ClientFXRecord> Effects(i32 type) const {
		std::vector<ClientFXRecord> found;
		for (const SentEffect& effect : host.recorder.effects) {
			if (effect.record.type == type) {
				found.push_back(effect.record);
			}
		}
		return found;
	}
};
