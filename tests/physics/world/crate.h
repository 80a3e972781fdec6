// The plainest of all physics objects, a crate, in a level of concrete with a physics world.
#pragma once

#include "engine/game_import.h"
#include "engine/math/matrix.h"
#include "game/core/event_names.h"
#include "game/core/game_clock.h"
#include "game/core/stream/media.h"
#include "game/ai/navigation/link_locker.h"
#include "game/entities/entity_manager.h"
#include "game/physics/engine/construction.h"
#include "game/physics/world/physic.h"
#include "tests/physics/world/physic_game.h"

// Stands in the entity table under the type of simple physics objects. A part of a construction has its
// box in a transform.
class CCrate : public CPhysic {
public:
	CCrate() { m_dwType = ET_SIMPLEPHYSIC; }
	~CCrate() override {
		if (m_pBody && physics::dBodyGetWorld(m_pBody) && (IsDetached() || IsMaster())) {
			physics::dBodyDestroy(m_pBody);
		}
		if (m_pGeom) {
			physics::dGeomDestroy(m_pGeom);
		}
	}

	physics::dxGeom* GetGeom() override { return m_pGeom; }
	bool Move() override {
		if (IsRemoved() || !m_pGeom || !CPhysic::Move()) {
			return false;
		}
		physics::dVector3 place;
		physics::dMatrix3 rotation;
		if (IsDetached()) {
			physics::dCopy4(place, physics::dGeomGetPosition(m_pGeom));
		} else {
			physics::dGeomGetConstructionFrame(m_pGeom, place, rotation);
		}
		origin = ToGame({place[0], place[1], place[2]});
		return true;
	}
	void Archive(CMedia& media) override {
		CPhysic::Archive(media);
		PhysicArchiveGeomPtr(m_pGeom, media);
	}

	// A cube with that edge. Weights of bodies grow with the root of what is in them: here it is the body's.
	void Build(const QVec3& at, f32 edge, f32 mass) {
		using namespace physics;
		origin = at;
		localBox = {{-edge / 2, -edge / 2, -edge / 2}, {edge / 2, edge / 2, edge / 2}};
		m_pBody = dBodyCreate(g_pPhysicThread->m_pWorld);
		const f32 size = ToPhysic(edge);
		dMass total;
		dMassSetBoxTotal(&total, mass, size, size, size);
		dBodySetMass(m_pBody, &total);
		m_pGeom = dCreateBox(LinkToRoom(), size, size, size);
		dGeomSetBody(m_pGeom, m_pBody);
		dGeomSetData(m_pGeom, static_cast<CPhysicBase*>(this));
		dBodySetData(m_pBody, static_cast<CPhysicBase*>(this));
		dBodySetActiveGeom(m_pBody, m_pGeom, 0);
		const QVec3 place = ToPhysic(at);
		dBodySetPosition(m_pBody, place.x, place.y, place.z);
	}

	physics::dxGeom* m_pGeom = nullptr;
};

struct CrateGame : PhysicGame {
	using PhysicGame::PhysicGame;
	~CrateGame() { host.EndLevel(); }

	CCrate* Put(CCrate* crate, i32 index = -1) {
		CEntityManager& em = *g_pEM;
		index = index == -1 ? em.m_Entities.Take() : index;
		em.m_Entities[index] = crate;
		crate->dwNumber = crate->dwSelfNumber = index;
		crate->m_nUID = EntityUid(em.m_nNextUID++);
		crate->m_nLocalClockBase = i32(GetGameTime());
		crate->room = 0;
		return crate;
	}
	CCrate* Add(const QVec3& at, f32 edge = 500, f32 mass = 1) {
		CCrate* crate = Put(new CCrate);
		crate->Build(at, edge, mass);
		g_pEM->LinkToRooms(crate);
		return crate;
	}
	// Cubes in a row along x, as the parts of one breakable thing; each hangs on the one before it.
	std::vector<CCrate*> AddConstruction(const QVec3& at, i32 count, f32 strength = 1000, bool grounded = false) {
		using namespace physics;
		constexpr f32 EDGE = 0.5f;
		CRoom& room = g_pEM->m_Rooms[0];
		room.AddRef(true);
		dxBody* body = dBodyCreate(Thread().m_pWorld);
		dxSpace* space = dConstructionCreateNode(Thread().m_pWorld, body, room.m_pSpace);
		dBodySetActiveGeom(body, space, 0);
		std::vector<CCrate*> parts;
		const f32 centre = EDGE * f32(count - 1) / 2;
		dMass total;
		dMassSetBoxTotal(&total, f32(count), EDGE * f32(count), EDGE, EDGE);
		dBodySetMass(body, &total);
		for (i32 i = 0; i < count; i++) {
			CCrate* part = Put(new CCrate);
			part->m_pGeom = dCreateGeomTransform(space);
			dGeomTransformSetCleanup(part->m_pGeom, 1);
			dxGeom* box = dCreateBox(nullptr, EDGE, EDGE, EDGE);
			dGeomTransformSetGeom(part->m_pGeom, box);
			dGeomSetPosition(box, EDGE * f32(i) - centre, 0, 0);
			for (dxGeom* geom : {part->m_pGeom, box}) {
				dGeomSetData(geom, static_cast<CPhysicBase*>(part));
			}
			dBodyConstructionAddPart(body, part->m_pGeom, grounded && i == 0 ? dxCNodeGround : 0, 1, strength);
			dGeomSetBody(part->m_pGeom, body);
			part->BindConstructionBody(body, i == 0);
			QMatrix4 frame = IDENTITY_MATRIX;
			MatrixSetTranslation(frame, {ToGame(EDGE * f32(i)), 0, 0});
			part->SetConstructionFrame({ToGame(centre), 0, 0}, frame);
			part->localBox = {{-250, -250, -250}, {250, 250, 250}};
			g_pEM->LinkToRooms(part);
			parts.push_back(part);
		}
		for (i32 i = 0; i < count; i++) {
			std::vector<dxGeom*> neighbours;
			for (i32 other : {i - 1, i + 1}) {
				if (other >= 0 && other < count) {
					neighbours.push_back(parts[size_t(other)]->m_pGeom);
				}
			}
			dGeomConstructionSetLinks(parts[size_t(i)]->m_pGeom, neighbours.data(), i32(neighbours.size()));
		}
		const QVec3 place = ToPhysic(at);
		dBodySetPosition(body, place.x, place.y, place.z);
		dBodyFixIfGrounded(body);
		for (CCrate* part : parts) {
			part->UpdateBounds();
			part->JoinConstructionBody();
		}
		return parts;
	}
	void Run(i32 milliseconds, i32 frame = 16) {
		for (i32 i = 0; i < milliseconds; i += frame) {
			Frame(frame);
		}
	}
	bool IsGone(const TEntityRef& crate) const { return !g_pEM->GetEntity(crate); }

	// A setting as a line of a model gives it.
	static void Set(CEntity* entity, const char* line) {
		CHECK(entity->Send(NewEventFromLine(line)));
	}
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
	std::vector<ClientFXRecord> Effects(i32 type) const {
		std::vector<ClientFXRecord> found;
		for (const auto& effect : host.recorder.effects) {
			if (effect.record.type == type) {
				found.push_back(effect.record);
			}
		}
		return found;
	}
};
