// How others see a ragdoll: its model's bones, the places of its shapes for traces, and the records that describe its pose
// to clients. In multiplayer games each frame sends half of the angles.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "engine/math/angles.h"
#include "engine/math/quaternion.h"
#include "engine/model.h"
#include "game/core/game_cvars.h"
#include "game/core/units.h"
#include "game/creatures/hit_zones.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/tag_array.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/world/physic_ids.h"
#include "game/physics/world/physic_rotation.h"

using namespace physics;

// --- The model

QMatrix3 CRagdollPhysic::GetLimbAxes(const RagdollLimb& limb) const {
	const QMatrix3 axes = AxesFromAngles(limb.vAngles);
	if (!limb.IsSingleCapsule()) {
		return axes;
	}
	const f32* back = limb.pGeoms->localRotation;
	return Matrix3Multiply(QuaternionToMatrix({back[0], back[1], back[2], back[3]}), axes);
}

void CRagdollPhysic::TurnBones(IModel& model) const {
	for (i32 bone = model.GetBoneCount() - 1; bone >= 0; bone--) {
		model.SetBoneController(bone, nullptr);
	}
	BoneRotation turned[64];
	i32 count = 0;
	for (i32 i = 0; i < m_nLimbs; i++) {
		const QQuaternion q = MatrixToQuaternion(GetLimbAxes(m_pLimbs[i]));
		turned[count++] = {m_pLimbs[i].nBone, {q.x, q.y, q.z, q.w}};
		if (count == i32(std::size(turned)) || i == m_nLimbs - 1) {
			model.SetBoneRotations(turned, count);
			count = 0;
		}
	}
}

void CRagdollPhysic::PreUpdate() {
	if (std::exchange(m_bSkipsPose, false)) {
		return;
	}
	if (!m_pTags || !m_pTags->m_pFirst || !m_pModel || m_nLimbs == 0 || m_pTags->m_nFirstCount != m_pModel->GetBoneCount() ||
	    m_pTags->m_nSecondCount != m_pModel->GetTagCount()) {
		CPhysic::PreUpdate();
		return;
	}
	channels[0].poseMode = 2;
	channels[0].origin = origin;
	m_dwState &= ~ESB_CHANNELS_PUSHED;
	UpdateAnimStates(false);
	TurnBones(*m_pModel);
	m_pModel->SetTransform(&origin, &angles);
	m_pModel->Update(false);
	m_pTags->TakePose(*m_pModel);
	m_nTagStamp = i32(g_pEM->m_nFrameCounter);
}

// --- Shapes

void CRagdollPhysic::UpdateBones() {
	m_nBonesFrame = i32(g_pEM->m_nFrameCounter);
	if (!NeedsShapeUpdate()) {
		return;
	}
	for (i32 i = 0; i < m_nLimbs; i++) {
		for (i32 k = 0; k < m_pLimbs[i].nGeoms; k++) {
			PhysicGeomRecord& shape = m_pLimbs[i].pGeoms[k];
			if (!shape.geom) {
				continue;
			}
			QMatrix3 axes = RotationToGame(dGeomGetRotation(shape.geom));
			QVec3 place = VectorToGame(dGeomGetPosition(shape.geom));
			if (shape.geom->type == dGeomTransformClass) {
				const dxGeom* inner = dGeomTransformGetGeom(shape.geom);
				place += RotateVector(VectorToGame(inner->pos), axes);
				axes = Matrix3Multiply(RotationToGame(inner->R), axes);
			}
			std::copy_n(axes.rows, 3, shape.rotation);
			shape.position = ToGame(place);
		}
	}
}

void CRagdollPhysic::TraceAgainst(TraceRequest& request) {
	if ((m_dwState & ESB_DELETED) || m_nLimbs == 0 || !DoesTraceMeetBox(request, *GetWorldBoxCached())) {
		return;
	}
	if (m_nBonesFrame != i32(g_pEM->m_nFrameCounter)) {
		UpdateBones();
	}
	i32 part = 0;
	for (const RagdollLimb* limb = m_pLimbs; limb != m_pLimbs + m_nLimbs; limb++) {
		for (const PhysicGeomRecord* geom = limb->pGeoms; geom != limb->pGeoms + limb->nGeoms; geom++) {
			TraceResult hit = TracePlacedPart(request, geom->position, geom->rotation, geom->localBox);
			hit.part = PhysicGeomToId(geom->geom);
			if (MergeTraceResult(request, hit, this)) {
				part = hit.part;
			}
		}
	}
	// Shots find the items that the creature still wears, and push the limb beneath.
	if (m_pHitZones && (request.kind == TRK_SHOT || request.kind == TRK_PIERCING_SHOT)) {
		m_pHitZones->TraceAgainst(request, true);
		if (request.result->entity == dwNumber) {
			request.result->part = part;
		}
	}
}

// --- What clients get

namespace {

// Writes records behind each other.
class PoseWriter {
public:
	explicit PoseWriter(u8* buffer) : m_pStart(buffer), m_pNext(buffer) {}

	void Begin(PoseRecordKind kind, i32 length) {
		Put(u16(kind));
		Put(u16(length));
	}
	template <class T>
	void Put(const T& value) {
		std::memcpy(m_pNext, &value, sizeof value);
		m_pNext += sizeof value;
	}
	i32 GetLength() const { return i32(m_pNext - m_pStart); }

private:
	u8* m_pStart;
	u8* m_pNext;
};

// Every client gets a copy at once, so that one buffer serves all. Behind the limbs, each with bone and angles, is room for
// the records of a creature.
u8 s_PoseBuffer[CRagdollPhysic::MOST_LIMBS * 14 + 8 + 17 + 40];

} // namespace

static u8 ToAngleByte(f32 angle) {
	static constexpr f32 TINY = 0.0001f;
	f32 turn = std::fmod(angle, 360.0f);
	turn = turn < -TINY ? turn + 360 : turn < TINY ? 0 : turn;
	return u8(turn * 255 / 360);
}

// The same for all clients, so it is worked out once in a frame.
static const u8 (&GetSentAngles(const CRagdollPhysic& ragdoll, RagdollLimb& limb, u32 frame))[3] {
	if (limb.nSentFrame != frame) {
		const QEuler turn = Matrix3ToAngles(ragdoll.GetLimbAxes(limb));
		limb.sentAngles[0] = ToAngleByte(turn.elevation);
		limb.sentAngles[1] = ToAngleByte(turn.heading);
		limb.sentAngles[2] = ToAngleByte(turn.roll);
		limb.nSentFrame = frame;
	}
	return limb.sentAngles;
}

i32 CRagdollPhysic::GetExtraClientData(void** data, bool full) {
	const u32 send = full ? RSM_BONES | RSM_ANGLES : m_dwSendMask;
	const u32 frame = g_pEM->m_nFrameCounter;
	*data = s_PoseBuffer;
	PoseWriter out(s_PoseBuffer);
	if (send & RSM_BONES) {
		out.Begin(PRK_BONES, 2 * m_nLimbs);
		for (i32 i = 0; i < m_nLimbs; i++) {
			out.Put(i16(m_pLimbs[i].nBone));
		}
	}
	if ((send & RSM_ANGLES) && !g_gamemode) {
		out.Begin(PRK_ANGLES, i32(sizeof(QEuler)) * m_nLimbs);
		for (i32 i = 0; i < m_nLimbs; i++) {
			out.Put(Matrix3ToAngles(GetLimbAxes(m_pLimbs[i])));
		}
	} else if (send & RSM_ANGLES) {
		// Half of the limbs in each frame. Who sees the ragdoll for the first time gets all, as one at rest sends no more.
		for (const i32 first : {0, 1}) {
			if (!full && first != i32(frame & 1)) {
				continue;
			}
			const i32 count = first ? m_nLimbs / 2 : m_nLimbs - m_nLimbs / 2;
			out.Begin(first ? PRK_ODD_ANGLES : PRK_EVEN_ANGLES, 3 * count);
			for (i32 i = first; i < m_nLimbs; i += 2) {
				out.Put(GetSentAngles(*this, m_pLimbs[i], frame));
			}
		}
	}
	if (m_dwRagdollFlags & RDF_LINKED) {
		const bool isRising = m_pMonster && m_pMonster->m_nRagdollBlend != 0 && m_pMonster->m_fRagdollBlend >= 0;
		out.Begin(PRK_LINKED, 13);
		out.Put(origin);
		out.Put(u8(isRising ? 3 : 2));
	}
	return out.GetLength();
}
