// Views of the physics world for developers. None of them changes it.
#include <cstdio>

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/math/angles.h"
#include "engine/paths.h"
#include "engine/render.h"
#include "engine/text.h"
#include "game/core/units.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/error.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/world.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_rotation.h"
#include "game/physics/world/stepper.h"

using namespace physics;

static bool IsPanelLogged() {
	return game_physic_debug_print_body.Int() > 1;
}

static void PrintPanel(i32 left, i32 top, const char* fmt, ...) __attribute__((format(printf, 3, 4)));
static void PrintPanel(i32 left, i32 top, const char* fmt, ...) {
	char line[1024];
	va_list arguments;
	va_start(arguments, fmt);
	FormatTextV(line, sizeof line, fmt, arguments);
	va_end(arguments);
	if (IScreenText* screen = gm->GetHostServices()->pScreenText) {
		screen->PrintAt(left, top, "%s", line);
	}
	if (IsPanelLogged()) {
		dLog("%s", line);
	}
}

void CPhysicThread::DrawSpace() {
	if (m_pSpace) {
		dGeomDebugDraw(m_pSpace);
	}
}

void CPhysicThread::DrawConstructions() {
	if (m_pWorld) {
		dWorldDebugDrawConstructions(m_pWorld);
	}
}

void CPhysicThread::DebugDump() {
	if (!m_pWatchedBody || !m_pWorld) {
		return;
	}
	dxBody* body = m_pWatchedBody;
	const i32 index = dWorldGetBodyIndex(m_pWorld, body);
	if (index == 0) {
		m_pWatchedBody = nullptr;
		return;
	}
	if (IsPanelLogged()) {
		dLog("%s", "");
		dLog("%s", "");
	}
	PrintPanel(20, 32, "body %d %p %6.3f %s %s %s", index, static_cast<void*>(body), dBodyGetRadius(body),
	           dBodyIsEnabled(body) ? "enabled" : "disabled", dBodyIsSlow(body) ? "slow" : "normal", dBodyGetName(body));
	const QVec3 position = ToGame(VectorToGame(dBodyGetPosition(body)));
	PrintPanel(20, 48, "position %9.2f %9.2f %9.2f", position.x, position.y, position.z);

	const dReal* R = dBodyGetRotation(body);
	const QMatrix3 axes = {{{R[0], R[4], R[8]}, {R[1], R[5], R[9]}, {R[2], R[6], R[10]}}};
	const QEuler angles = Matrix3ToAngles(axes);
	PrintPanel(20, 64, "rotation %9.2f %9.2f %9.2f", angles.elevation, angles.heading, angles.roll);
	PrintPanel(20, 80, "rotation matrix");
	for (i32 i = 0; i < 3; i++) {
		PrintPanel(110, 80 + 16 * i, " %9.5f %9.5f %9.5f", axes.rows[i].x, axes.rows[i].y, axes.rows[i].z);
	}

	const QVec3 linear = ToGame(VectorToGame(dBodyGetLinearVel(body)));
	const QVec3 angular = VectorToGame(dBodyGetAngularVel(body));
	const QVec3 force = ToGame(VectorToGame(dBodyGetForce(body)));
	const QVec3 torque = VectorToGame(dBodyGetTorque(body));
	PrintPanel(20, 128, "linear vel %9.2f %9.2f %9.2f", linear.x, linear.y, linear.z);
	PrintPanel(20, 144, "angular vel %9.5f %9.5f %9.5f", angular.x, angular.y, angular.z);
	PrintPanel(20, 160, "force %10.2f %10.2f %10.2f", force.x, force.y, force.z);
	PrintPanel(20, 176, "torque %10.5f %10.5f %10.5f", torque.x, torque.y, torque.z);
}

void CPhysicThread::DebugRender() {
	if (!m_pWorld) {
		return;
	}
	PrintPanel(30, 416, "num bodies %d; num active geoms %d", dWorldGetEnabledBodyCount(m_pWorld), dWorldGetActiveGeomCount(m_pWorld));
	PrintPanel(30, 432, "overload estimate %d", m_nOverloadEstimate);
	PrintPanel(30, 448, "update delta %u", u32(m_nUpdateDelta));
	PrintPanel(30, 464, "world memory current = %d, peak = %d", dGetMemoryCurrent(0), dGetMemoryPeak(0));
	PrintPanel(30, 480, "temp memory current = %d, peak = %d", dGetMemoryCurrent(1), dGetMemoryPeak(1));
}

void CPhysicThread::DrawWorldBounds() {
	if (m_pWorld && gm->pRender) {
		const dReal* bounds = dWorldGetBounds(m_pWorld);
		const BBox box = {ToGame(VectorToGame(bounds)), ToGame(VectorToGame(bounds + 4))};
		gm->pRender->DrawBox(&box, 0xFFFFFFFF, nullptr, false);
	}
}

void CPhysicThread::PrintMemory() {
	gm->Printf("==============================================");
	gm->Printf("== Physic engine memory usage:");
	gm->Printf("== world memory current - %d, peak - %d", dGetMemoryCurrent(0), dGetMemoryPeak(0));
	gm->Printf("== temp memory current - %d, peak - %d", dGetMemoryCurrent(1), dGetMemoryPeak(1));
}

void CPhysicThread::DumpSpace(const char* fileName) {
	std::FILE* file = m_pSpace ? std::fopen(GamePath(fileName, true).c_str(), "w") : nullptr;
	if (file) {
		dGeomDumpToFile(m_pSpace, file);
		std::fclose(file);
	}
}
