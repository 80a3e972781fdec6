// Debug drawing of physics objects.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/render.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/core/game_clock.h"
#include "game/core/level_text.h"
#include "game/core/units.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/forces/physic_force_lines.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/base/physic_extinguisher.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_rotation.h"
#include "game/physics/world/stepper.h"

using namespace physics;

static constexpr u32 RED = 0xFFFF0000, BLUE = 0xFF0000FF, WHITE = 0xFFFFFFFF;

static void DrawMarker(const QVec3& at, f32 size, u32 colour) {
	gm->pRender->DrawSphere(&at, size, colour);
}

static void DrawLine(const QVec3& from, const QVec3& to, u32 colour) {
	gm->pRender->DrawLine(&from, &to, colour);
}

// --- Force lines

namespace {

struct ForceLine {
	QVec3 start;
	QVec3 force;
	TMoment end;
	u32 colour;
};

constexpr i32 MOST_LINES = 256;
ForceLine s_Lines[MOST_LINES];
i32 s_nLines = 0;

} // namespace

void PhysicDrawForce(const QVec3& start, const QVec3& force, u32 colour) {
	if (s_nLines < MOST_LINES) {
		s_Lines[s_nLines++] = {start, force, GetGameTime() + u32(game_physic_debug_draw_forces.Int()), colour};
	}
}

void PhysicDrawBodyForce(dxBody* body, const QVec3& force, u32 colour) {
	PhysicDrawForce(ToGame(VectorToGame(dBodyGetPosition(body))), force, colour);
}

void CPhysic::DrawDebugLines() {
	const TMoment now = GetGameTime();
	s_nLines = i32(std::remove_if(s_Lines, s_Lines + s_nLines, [now](const ForceLine& line) { return line.end < now; }) - s_Lines);
	if (!game_physic_debug_draw_forces || !gm->pRender) {
		return;
	}
	for (const ForceLine* line = s_Lines; line != s_Lines + s_nLines; line++) {
		DrawMarker(line->start, 100, line->colour);
		DrawLine(line->start, line->start + line->force, line->colour);
	}
}

// --- One object

u32 CPhysic::GetDebugColor() {
	const bool asleep = !(m_dwPhysicFlags & (EPHF_ENABLED | EPHF_MOVED));
	if (!(m_dwPhysicFlags & EPHF_CONSTRUCTIONPART)) {
		return asleep ? 0xFF404040 : 0xFF00FF00;
	}
	const bool master = IsMaster();
	dxGeom* geom = GetGeom();
	if (geom && geom->construction_node && (dGeomGetConstructionState(geom) & dxCNodeGround)) {
		return master ? 0xFF00FFFF : BLUE;
	}
	const u32 glow = asleep ? 0x40 : 0xFF;
	return 0xFF000000 | glow << 16 | (master ? glow << 8 : 0);
}

static void DrawConstruction(CPhysic& physic) {
	dxBody* body = physic.m_pBody;
	if (physic.IsMaster() && body) {
		dMass mass;
		dBodyGetMass(body, &mass);
		dVector3 centre;
		dBodyGetPosRelPoint(body, mass.c[0], mass.c[1], mass.c[2], centre);
		const QVec3 place = ToGame(VectorToGame(dBodyGetPosition(body)));
		DrawMarker(ToGame(VectorToGame(centre)), 50, RED);
		DrawLevelText(place, "%.2f; %.2f %.2f %.2f", f64(mass.mass), f64(mass.c[0]), f64(mass.c[1]), f64(mass.c[2]));
		DrawMarker(place, 100, BLUE);
	}
	if (!physic.IsDetached() && physic.GetPartName()) {
		DrawLevelText(physic.origin, "'%s'", physic.GetPartName());
	}
}

static void DrawMass(CPhysic& physic) {
	const u32 flags = physic.m_dwPhysicFlags;
	dxBody* body = physic.m_pBody;
	if (game_physic_draw_mass.Int() > 1) {
		if (body) {
			DrawMarker(ToGame(VectorToGame(dBodyGetPosition(body))), 100, RED);
		}
		return;
	}
	const QVec3 at = {physic.origin.x, physic.GetWorldBoxCached()->max.y + 100, physic.origin.z};
	DrawLevelText(at, "o:%.2f; m:%.2f; d:%.2f; ks:%.2f; kb:%.2f %s", f64(body ? dBodyGetMassValue(body) : 0), f64(physic.m_fMass),
	              f64(physic.m_fDamageMass), f64(physic.m_fSplashKickMass), f64(physic.m_fBulletKickMass),
	              flags & EPHF_FULLLOCK         ? "FULL"
	              : flags & EPHF_FACTOCCUPYNODE ? "OCCUPY"
	                                            : "NOT");
}

static void DrawNodeBox(CPhysic& physic) {
	const f32 margin = game_physic_locker_extend.Float();
	BBox box;
	physic.GetBounds(box);
	box.min -= {margin, margin, margin};
	box.max += {margin, margin, margin};
	gm->pRender->DrawBox(&box, WHITE, nullptr, false);
}

void CPhysic::DebugDraw() {
	if (!gm->pRender) {
		return;
	}
	if (game_physic_draw_constructions.Int() > 1) {
		DrawConstruction(*this);
	}
	if (nd_drawoccupied) {
		DrawNodeBox(*this);
	}
	if (game_physic_draw_mass) {
		DrawMass(*this);
	}
	if (m_pExtinguisher && m_pExtinguisher->state == PhysicExtinguisher::THRUSTING) {
		const QVec3 point = ToGame(m_pExtinguisher->point);
		DrawMarker(point, 100, RED);
		DrawLine(point, point + ToGame(m_pExtinguisher->force), RED);
	}
	if (game_physic_draw_roominfo && room >= 0 && room < MAX_ROOMS) {
		DrawLevelText(origin + QVec3{0, 400, 0}, "r#%d:%s", room, g_pEM->m_Rooms[room].GetName());
	}
	if (game_physic_draw_mifs) {
		DrawLevelText(origin, "'%s'", GetModelNameOr("NULL model"));
	}
	if (game_physic_draw_common) {
		CEntity::DebugDraw();
		if (game_physic_draw_common.Int() > 1) {
			DrawLevelText(origin + QVec3{0, 800, 0}, "%.2f", f64(VectorLength(m_vVelocity)));
			DrawMarker(ToGame(m_vPullTarget), 110, WHITE);
		}
	}
	if (game_physic_draw_surfaces && g_pPhysicThread && g_pPhysicThread->m_pSurfaces) {
		DrawLevelText(origin + QVec3{0, 600, 0}, "'%s'", g_pPhysicThread->m_pSurfaces->GetSurfaceName(CPhysicBase::m_nSurface));
	}
}
