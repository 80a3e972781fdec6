// Physics objects as parts of a breakable construction. The parts share one body. The part that owns the body's user data
// is the master. The other parts form a chain behind it, and clients see all of them as the master. When the construction
// breaks, each part asks what has happened to it, and they choose masters again.
#include <cstring>

#include "engine/game_import.h"
#include "engine/math/matrix.h"
#include "engine/model.h"
#include "engine/text.h"
#include "engine/world.h"
#include "game/core/random.h"
#include "game/core/text/tokenizer.h"
#include "game/core/units.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/systems/physic_part_setup.h"
#include "game/physics/world/physic_rotation.h"
#include "game/physics/world/stepper.h"
#include "game/scripting/lua/lua_script.h"
#include "game/scripting/text_machines/sm_scheduler.h"

using namespace physics;

// --- Building

void CPhysic::BindConstructionBody(dxBody* body, bool isMaster) {
	m_pBody = body;
	m_dwPhysicFlags |= EPHF_CONSTRUCTIONPART;
	if (isMaster) {
		m_dwPhysicFlags |= EPHF_MASTER;
	}
}

i32 CPhysic::BuildPhysic(const PhysicPartSetup& part) {
	BindConstructionBody(part.body, part.isMaster);
	return 0;
}

void CPhysic::SetConstructionFrame(const QVec3& centre, QMatrix4& frame) {
	const QVec3 offset = MatrixRotateVector(frame, m_vModelOffset);
	const QVec3 place = ToPhysic(MatrixGetTranslation(frame) - centre - offset);
	const dVector3 position = {place.x, place.y, place.z, 0};
	dMatrix3 R;
	RotationToPhysic(Matrix3FromMatrix4(frame), R);
	if (GetGeom()) {
		dGeomSetConstructionFrame(GetGeom(), position, R);
	}
}

bool CPhysic::JoinConstructionBody() {
	return m_pBody && Settle(dBodyGetConstructionParams(m_pBody));
}

// --- Chain

CPhysic* CPhysic::GetOwner(dxBody* body) {
	return body ? FromOwner(static_cast<CPhysicBase*>(dBodyGetData(body))) : nullptr;
}

void CPhysic::RelinkToLinked() {
	const CPhysic* next = GetLinkedPhysic();
	m_NextPart = next ? next->m_NextPart : TEntityRef();
}

i32 CPhysic::AddLinkedToFramePass() {
	i32 added = 0;
	if (IsMaster() && !(m_dwState & ESB_DELETED)) {
		ForEachLinked([&added](CPhysic& part) { added += g_pEM->AddToFramePass(&part); });
	}
	return added;
}

// Catches up with what the construction has done since the last update, for an object that ignores the details.
void CPhysic::CatchUpWithBody() {
	dxBody* body = nullptr;
	dxSpace* construction = nullptr;
	dxGeom* geom = GetGeom();
	switch (IsDetached() || !geom ? dConstructionNothing : dGeomPollConstructionEvent(geom, &body, &construction)) {
	case dConstructionBroke:
	case dConstructionBrokeLast:
	case dConstructionTookBody:
		ChangeBody(body);
		dBodySetData(m_pBody, static_cast<CPhysicBase*>(this));
		break;
	case dConstructionMoved:
		ChangeBody(body);
		m_dwPhysicFlags &= ~EPHF_MASTER;
		break;
	default: break;
	}
}

void CPhysic::DestroyBody() {
	if (!m_pBody || dAreObjectsHeld()) {
		return;
	}
	CatchUpWithBody();
	const CPhysic* owner = GetOwner(m_pBody);
	if (!m_pBody || (owner ? owner != this : !IsDetached() && !IsMaster())) {
		return;
	}
	for (dxGeom* geom = m_pBody->geom; geom; geom = dGeomGetBodyNext(geom)) {
		CPhysic* part = FromOwner(static_cast<CPhysicBase*>(dGeomGetData(geom)));
		if (part && part != this) {
			part->m_pBody = part->m_pPullBody = nullptr;
			part->CEntity::Delete();
		}
	}
	dBodyDestroy(m_pBody);
}

// --- Breaking

void CPhysic::PollConstruction() {
	dxGeom* geom = GetGeom();
	if (!geom) {
		return;
	}
	dxBody* body = nullptr;
	dxSpace* construction = nullptr;
	switch (dGeomPollConstructionEvent(geom, &body, &construction)) {
	case dConstructionNothing: return;
	case dConstructionBroke:
	case dConstructionBrokeLast:
	case dConstructionTookBody:
		BreakAway(body);
		ApplyFreeRules();
		return;
	case dConstructionMoved: ChangeBody(body); break;
	default: break;
	}
	Settle(construction);
}

// The old body looks for a new master.
void CPhysic::ChangeBody(dxBody* body) {
	if (m_pBody && dBodyGetWorld(m_pBody) && dBodyGetData(m_pBody) == static_cast<CPhysicBase*>(this)) {
		dBodySetData(m_pBody, nullptr);
	}
	if (m_pPullBody == m_pBody) {
		m_pPullBody = body;
	}
	m_pBody = body;
}

void CPhysic::BreakAway(dxBody* body) {
	static constexpr i32 FULL_LOAD = 60;
	ChangeBody(body);
	dBodySetData(m_pBody, static_cast<CPhysicBase*>(this));
	UpdateRoomSpace();
	if (m_nDetachSpread != -1) {
		static constexpr i32 END = 1000;
		const i32 left = SpreadTime(m_nDetachSpread);
		m_dwDetachTime = GetLocalTime() + left;
		g_pEM->WakeEntity(this, left + END); // also when it has come to rest by then
		const i32 load = g_pPhysicThread ? g_pPhysicThread->m_nOverloadEstimate : 0;
		if (!(m_dwPhysicFlags & EPHF_DESTRUCTIBLE) && RandomBelow(FULL_LOAD) < load) {
			dGeomDisable(GetGeom()); // falls through the floor, for want of time
		}
	}
	if (m_dwPhysicFlags & EPHF_DELETEONDETACH) {
		PostToSelf(ET_Delete);
	}
	m_dwPhysicFlags &= ~EPHF_CONSTRUCTIONPART;
	m_NextPart = {};
}

// Takes over the body if nobody owns it, or follows its owner. True for the master.
bool CPhysic::Settle(dxSpace* construction) {
	m_NextPart = {};
	if (!m_pBody) {
		return false;
	}
	if (!dBodyGetData(m_pBody)) {
		dBodySetData(m_pBody, static_cast<CPhysicBase*>(this));
		if (construction) {
			dGeomSetData(construction, static_cast<CPhysicBase*>(this));
		}
		m_dwPhysicFlags |= EPHF_MASTER;
		dwSelfNumber = dwNumber;
		ApplyPartRules();
		return true;
	}
	CPhysic* owner = GetOwner(m_pBody);
	if (owner == this) {
		dwSelfNumber = dwNumber;
		ApplyPartRules();
		return true;
	}
	if (owner) {
		FollowMaster(owner);
	}
	return false;
}

void CPhysic::FollowMaster(CPhysic* master) {
	if (master->m_dwState & ESB_DELETED) {
		CEntity::Delete();
		return;
	}
	// Adds the object to the end of the chain, unless it is in the chain already.
	CPhysic* last = master;
	i32 left = MAX_ENTITIES;
	for (CPhysic* part = master; part && left > 0; left--) {
		if (part == this) {
			last = nullptr;
			break;
		}
		last = part;
		part->ApplyPartRules();
		part = part->GetLinkedPhysic();
		if (part && ((part->m_dwState & ESB_DELETED) || part->IsDetached())) {
			break;
		}
	}
	if (last) {
		last->m_NextPart = GetRef();
	}
	dwSelfNumber = master->dwNumber;
	m_dwPhysicFlags &= ~EPHF_MASTER;
	ApplyPartRules();
	// The master may have been hidden or shown before its parts were with it.
	const bool hidden = master->dwFlags & EF_HIDDEN;
	if (bool(dwFlags & EF_HIDDEN) != hidden) {
		ShowObject(!hidden);
	}
}

void CPhysic::ApplyPartRules() {
	if (m_dwPhysicFlags & EPHF_OCCUPYNODEINCONSTRUCTION) {
		m_dwPhysicFlags |= EPHF_FACTOCCUPYNODE;
	}
	if (m_dwPhysicFlags & EPHF_NOSHOTINCONSTRUCTION) {
		SetShootable(false);
	}
}

void CPhysic::ApplyFreeRules() {
	dwSelfNumber = dwNumber;
	if (m_dwPhysicFlags & EPHF_LUACALLBACK) {
		CLuaScript::OnPhysicDetached(dwNumber);
	}
	SetPhysicFlags(EPHF_FACTOCCUPYNODE, m_dwPhysicFlags & EPHF_OCCUPYNODEFREE);
	SetShootable(m_dwPhysicFlags & EPHF_SHOOTABLE);
}

// --- Settings of the parts of a physics system

void CPhysic::ReadPartScript(CScript& script, i32 part) {
	ReadRoomLinks(&script);
	if (!script.FindKeyword("sm", true)) {
		return;
	}
	TShortString machine;
	script.ReadQuoted(machine, '\'');
	char thread[160];
	FormatText(thread, sizeof thread, "%s.%d", machine.text, part);
	if (g_pSMScheduler) {
		g_pSMScheduler->NewThread(machine.text, thread, dwNumber);
	}
}

// The part that a joint entity of the level is to link on that side; empty when it says none.
static TShortString ReadJointedPart(i32 joint, i32 side) {
	TShortString part;
	IModel* object = gm->pWorld->GetModel(joint | LEVEL_MODEL_BIT);
	const char* text = object ? object->GetPropertyText() : nullptr;
	if (text) {
		CScript settings(text);
		if (settings.FindKeyword(side == 1 ? "ragdollbody1" : "ragdollbody2", true)) {
			settings.ReadQuoted(part, '\'');
		}
	}
	return part;
}

void CPhysic::ReadJointedBy(CScript& script) {
	for (bool found = script.FindKeyword("jointedby", true); found; found = script.FindKeyword("jointedby", false)) {
		const i32 joint = script.ReadInt();
		const i32 side = script.ReadInt();
		if (side != 1 && side != 2) {
			continue;
		}
		const TShortString part = ReadJointedPart(joint, side);
		const bool isMeant = part.IsEmpty() ? IsMaster() : GetPartName() && !std::strcmp(GetPartName(), part.text);
		if (isMeant) {
			g_pEM->AddTriggerPair(dwNumber, joint, side);
		}
	}
}
