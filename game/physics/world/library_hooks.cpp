#include "game/physics/world/library_hooks.h"

#include "engine/game_import.h"
#include "engine/render.h"
#include "game/core/level_text.h"
#include "game/core/tagged_memory.h"
#include "game/core/units.h"
#include "game/physics/joints/physic_joint.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/game_hooks.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/shadows/physic_shadow.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_rotation.h"
#include "game/physics/world/stepper.h"

using namespace physics;

// The object behind a user data of that kind.
template <class T>
static T* GetOwner(void* data, PhysicOwnerKind kind) {
	const CPhysicBase* base = static_cast<CPhysicBase*>(data);
	return base && base->m_nKind == kind ? static_cast<T*>(base->m_pOwner) : nullptr;
}

static void OnBodyStep(dxBody* body, dReal step) {
	void* data = dBodyGetData(body);
	if (CPhysic* physic = GetOwner<CPhysic>(data, POK_PHYSIC)) {
		physic->OnBodyStep(body, step);
	} else if (CEntity* creature = GetOwner<CEntity>(data, POK_CREATURE)) {
		if (CPhysicShadow* shadow = creature->GetMover()) {
			shadow->OnBodyStep();
		}
	}
}

static void OnBodyActivated(dxBody* body) {
	CPhysic* physic = GetOwner<CPhysic>(dBodyGetData(body), POK_PHYSIC);
	if (physic && g_pPhysicThread) {
		g_pPhysicThread->AddActivated(physic);
	}
}

static void OnJointDestroyed(dxJoint* joint) {
	if (CPhysicJoint* entity = GetOwner<CPhysicJoint>(dJointGetData(joint), POK_JOINT)) {
		entity->OnJointDestroyed(joint);
	}
}

static i32 UserDataToId(void* data) {
	return PhysicUserDataToId(static_cast<CPhysicBase*>(data));
}

static void* IdToUserData(i32 id) {
	return PhysicIdToUserData(id, false);
}

static void Print(const char* line) {
	gm->Printf("%s", line);
}

static QVec3 GamePoint(const dReal* point) {
	return ToGame(VectorToGame(point));
}

static void DrawAABB(const dReal* box, u32 colour) {
	if (game_physic_draw_collision && gm->pRender) {
		const BBox bounds = {GamePoint(box), GamePoint(box + 4)};
		gm->pRender->DrawBox(&bounds, colour, nullptr, false);
	}
}

static void DrawText(const dReal* point, const char* text) {
	DrawLevelText(GamePoint(point), "%s", text);
}

static void DrawLine(const dReal* a, const dReal* b, u32 colour) {
	if (gm->pRender) {
		const QVec3 from = GamePoint(a), to = GamePoint(b);
		gm->pRender->DrawLine(&from, &to, colour);
	}
}

void PhysicSetLibraryHooks() {
	dGameHooks hooks;
	hooks.bodyStep = OnBodyStep;
	hooks.bodyActivated = OnBodyActivated;
	hooks.jointDestroyed = OnJointDestroyed;
	hooks.userDataToId = UserDataToId;
	hooks.idToUserData = IdToUserData;
	hooks.print = Print;
	hooks.drawAABB = DrawAABB;
	hooks.drawText = DrawText;
	hooks.drawLine = DrawLine;
	hooks.alloc = ::LibAlloc;
	hooks.free = ::TaggedDelete;
	dSetGameHooks(hooks);
}
