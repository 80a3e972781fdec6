#include "tests/physics/world/physic_game.h"

#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/world.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/doors/door.h"

using namespace physics;

// A door without a shadow of its own: a table top of 2 x 1 x 4 metres.
struct DoorGame : PhysicGame {
	DoorGame() : PhysicGame(SURFACES, "object gate 7\nat 0 3000 0\nbounds -1000 -1000 -2000  1000 0 2000\nown_geometry\n") {
		door = static_cast<CDoor*>(g_pEM->Create(ET_DOOR));
		REQUIRE(door);
		door->m_pModel = gm->pWorld->GetModel(LEVEL_MODEL_BIT | 7);
		REQUIRE(door->m_pModel);
		door->nModel = door->m_pModel->GetId();
		door->room = 0;
		g_pEM->m_Rooms[0].AddRef(true);
		g_pEM->LinkToRooms(door);
		PutAt({0, 3000, 0});
	}
	void PutAt(const QVec3& place) {
		const QEuler angles;
		door->origin = place;
		door->m_pModel->SetTransform(&place, &angles);
		door->m_dwState &= ~ESB_MODEL_AXES_VALID;
		PhysicQueueGeomSync(door->m_Contact, door);
		PhysicQueueGeomSync(door->m_Contact, door);
		host.exports.GameFrame();
	}
	QVec3 BoxCentre() {
		const dReal* position = dGeomGetPosition(door->m_Contact.m_pGeom);
		return ToGame({position[0], position[1], position[2]});
	}

	CDoor* door;
};

TEST_CASE("the box of a door follows it, and is off while it is hidden") {
	DoorGame game;
	REQUIRE(game.door->m_Contact.m_pGeom);
	CHECK(Distance(game.BoxCentre(), {0, 2500, 0}) < 0.1f);
	game.PutAt({0, 3000, 1000});
	CHECK(Distance(game.BoxCentre(), {0, 2500, 1000}) < 0.1f);
	dVector3 lengths;
	dGeomBoxGetLengths(game.door->m_Contact.m_pGeom, lengths);
	CHECK(lengths[2] == doctest::Approx(4));

	// It holds up a body, wakes it as it goes, and lets it fall to the ground when it is gone.
	FallingBody body(game, FallingBody::BOX, {0, 4000, 1000});
	for (i32 i = 0; i < 400; i++) {
		game.Frame(16);
	}
	CHECK(body.Height() == doctest::Approx(3495).epsilon(0.002));
	CHECK(body.base.m_pHitOther == &game.door->m_Contact);
	CHECK(game.door->m_Contact.m_pHitOther == &body.base);

	game.door->dwFlags |= EF_HIDDEN;
	game.PutAt({0, 3000, 1000});
	CHECK_FALSE(dGeomIsEnabled(game.door->m_Contact.m_pGeom));
	dBodyEnable(body.body);
	for (i32 i = 0; i < 400; i++) {
		game.Frame(16);
	}
	CHECK(body.Height() < 501);
}

TEST_CASE("an entity that dies before the synchronisation leaves its queue") {
	DoorGame game;
	CPhysicGeom first(POK_CUSTOM), last(POK_CUSTOM);
	PhysicQueueGeomSync(first, game.door);
	{
		CPhysicGeom dying(POK_CUSTOM);
		PhysicQueueGeomSync(dying, game.door);
		PhysicQueueGeomSync(last, game.door);
	}
	PhysicSyncEntityGeoms();
	CHECK(first.m_pGeom);
	CHECK(last.m_pGeom);
}

TEST_CASE("an entity's collision settings decide what its box touches") {
	PhysicGame game;
	CEntity* entity = g_pEM->Create(ET_CUSTOM);
	dxGeom* geom = dCreateBox(nullptr, 1, 1, 1);
	const struct {
		i32 surface;
		u32 type;
		u32 bits;
	} cases[] = {
		{0x0C, ET_CUSTOM, 0x1D5}, {0x4C, ET_CUSTOM, 0x54},  {0x08, ET_CUSTOM, 0x1D5}, {0x04, ET_CUSTOM, 0x7E},
		{0x40, ET_CUSTOM, 0x7E},  {0x03, ET_CUSTOM, 0x1FF}, {0x00, ET_ITEM, 0x2A},    {0x4C, ET_ITEM, 0x2A},
	};
	for (const auto& entry : cases) {
		CAPTURE(entry.surface);
		entity->m_nSurface = entry.surface | 5 << 8;
		entity->m_dwType = entry.type;
		dGeomSetCollideBits(geom, 0x1FF);
		PhysicSetGeomCollideBits(geom, entity, ECLB_GEOM_STATIC);
		CHECK(dGeomGetCollideBits(geom) == entry.bits);
		CHECK(dGeomGetCategoryBits(geom) == ECLB_GEOM_STATIC);
	}
	entity->m_dwType = ET_CUSTOM;
	dGeomDestroy(geom);
}
