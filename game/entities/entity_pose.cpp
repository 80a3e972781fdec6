// How an entity's model gets its pose in a frame:
//   1. PushModelState        the pass hands places and animations of the level's models to the host
//   2. SendFrameModels       the host poses them
//   3. PostAnimationEvents   the lines of the animation frames that have passed since become events
//   4. Update                copies the channel records, from which the next frame's lines count
//      PreUpdate             and poses the bones and tags if all of them are needed
//   5. UpdateAnimStates      gives the channel records to the model, once, when its pose is needed
//   6. PrepareAnimation      is called before events start another animation
//   7. AdvanceModel          is called by derived classes, and moves the animation on to the present time
//   8. MarkAnimationChanged  tells the clients after the pass that the record is new
// All entities with the same model file share one model object. Call ClaimModel before each use to make it this entity's.
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/model.h"
#include "engine/world.h"
#include "game/core/events/event_names.h"
#include "game/core/game_cvars.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/tag_array.h"

// --- Models of the level, which the host poses

// Gives the host the models that it has to pose: those that it animates itself, and those that follow their entity.
void CEntityManager::PushModelState(CEntity* entity) {
	const bool controlled = entity->dwFlags & EF_CONTROLLED_PWS;
	entity->DropWorldBox();
	entity->m_dwState &= ~ESB_MODEL_AXES_VALID;
	const bool animated = entity->m_dwState & ESB_LEVEL_MODEL;
	if (!entity->m_pModel || !(controlled || animated)) {
		return;
	}
	if (controlled) {
		entity->m_pModel->SetTransform(&entity->origin, &entity->angles);
	}
	if (animated) {
		entity->channels[0].changed = 0;
		entity->m_PushedChannels[0] = entity->channels[0];
		entity->m_pModel->SetAnimState(&entity->channels[0], 0);
		entity->m_dwState |= ESB_CHANNELS_PUSHED;
	}
	// The list of models must not contain null, which would end it.
	IModel* model = gm->pWorld->GetModel(entity->nModel);
	if (model && m_nFrameModels < MAX_ENTITIES) {
		m_FrameModels[m_nFrameModels++] = model;
	}
}

void CEntityManager::SendFrameModels() {
	if (m_nFrameModels < MAX_ENTITIES) {
		m_FrameModels[m_nFrameModels] = nullptr;
	}
	gm->pWorld->SetFrameModels(m_FrameModels);
}

// Marks the channel records as changed, for readers after the frame pass.
void CEntity::MarkAnimationChanged() {
	if ((m_dwState & (ESB_LEVEL_MODEL | ESB_DELETED)) == ESB_LEVEL_MODEL) {
		channels[0].changed = 1;
	}
}

// --- Shared models

static void ResetBones(IModel& model) {
	for (i32 bone = model.GetBoneCount() - 1; bone >= 0; bone--) {
		model.SetBoneController(bone, nullptr);
	}
}

// Binds this entity's records to the shared model. What its last user posed and turned is worthless for this one.
void CEntity::ClaimModel() {
	if (!m_pModel || HasLevelModel()) {
		return;
	}
	if (m_pModel->GetAnimState(0) != &channels[0]) {
		m_pModel->SetAnimState(&channels[0], 0);
		ResetBones(*m_pModel);
		m_nTagStamp = -1;
	}
	if ((dwFlags & EF_TWO_CHANNELS) && m_pModel->GetAnimState(1) != &channels[1]) {
		m_pModel->SetAnimState(&channels[1], 1);
	}
}

void CEntity::ReleaseModel() {
	for (i32 i = 0; m_pModel && i < 2; i++) {
		if (m_pModel->GetAnimState(i) == &channels[i]) {
			m_pModel->SetAnimState(nullptr, i);
		}
	}
}

void CEntity::PoseModel() {
	for (i32 i = 0; i < 2; i++) {
		m_pModel->SetBoneController(nBoneController[i], m_qBoneController[i]);
	}
	m_pModel->SetTransform(&origin, &angles);
	m_pModel->Update(false);
}

// Fills the tag array for the frame.
void CEntity::PreUpdate() {
	if (!m_pTags || !m_pTags->m_pFirst || !m_pModel) {
		return;
	}
	if (m_pTags->m_nFirstCount != m_pModel->GetBoneCount() || m_pTags->m_nSecondCount != m_pModel->GetTagCount()) {
		InitTagArray(); // the entity has got another model
		return;
	}
	channels[0].poseMode = 0;
	UpdateAnimStates(false);
	if (m_pTags->Shows(*this)) {
		return; // soldiers are posed at the end of their update, and hardly one changes before the next
	}
	ClaimModel();
	ResetBones(*m_pModel);
	PoseModel();
	m_pTags->TakePose(*m_pModel, HasLevelModel() ? nullptr : this);
}

void CEntity::UpdateModelAxes() {
	QEuler turn = angles;
	if (!HasLevelModel()) {
		// Entities with the same model file share its object, which still stands where its last user was.
		m_vModelOrigin = origin;
	} else if (m_dwState & ESB_MODEL_AXES_VALID) {
		return;
	} else {
		m_pModel->GetTransform(&m_vModelOrigin, &turn);
	}
	const QMatrix3 axes = AxesFromAngles(turn);
	std::copy_n(axes.rows, 3, m_mModelAxes);
	m_dwState |= ESB_MODEL_AXES_VALID;
}

// --- Channel records and what the animation frames say

void CEntity::KeepChannels() {
	if (!m_pModel || HasLevelModel()) {
		return;
	}
	const i32 count = dwFlags & EF_TWO_CHANNELS ? 2 : 1;
	for (i32 i = 0; i < count; i++) {
		channels[i].changed = 0;
		m_PushedChannels[i] = channels[i];
	}
}

void CEntity::UpdateAnimStates(bool copy) {
	if (m_dwState & ESB_CHANNELS_PUSHED) {
		return;
	}
	m_dwState |= ESB_CHANNELS_PUSHED;
	if (copy) {
		KeepChannels();
	}
	ClaimModel();
}

void CEntity::PrepareAnimation() {
	if (!(m_dwState & ESB_CHANNELS_PUSHED)) {
		if (g_developer) {
			gm->Printf("WARNING: anim states were not set for entity '%s'", GetPrintName());
		}
		UpdateAnimStates(true);
	}
	ClaimModel();
	if (m_pModel && (m_dwState & ESB_LEVEL_MODEL)) {
		m_pModel->SetAnimState(&channels[0], 0); // no frame has given it to the host yet when nobody has seen it since a load
	}
}

void CEntity::AdvanceModel() {
	if (m_pModel) {
		ClaimModel();
		m_pModel->Update(true);
	}
}

static void PostFrameLines(CEntity& entity, IModel& model, const TAnimChannelState& pushed, const TAnimChannelState& current,
                           EventSource source) {
	const i32 animation = i32(current.animation);
	if (current.animation != pushed.animation || !model.HasFrameEvents(0, animation)) {
		return;
	}
	FrameEventList lines;
	model.GetFrameEvents(0, animation, pushed.frame, current.frame, &lines);
	for (i32 i = 0; i < lines.count; i++) {
		EventPtr event = NewEventFromLine(lines.lines[i], source);
		if (!event) {
			return; // the pool is empty, so the frame's other lines are lost
		}
		entity.Send(std::move(event));
	}
}

void CEntity::PostAnimationEvents() {
	IModel* model = nModel == -1 ? nullptr : gm->pWorld->GetModel(nModel);
	if (!model) {
		return;
	}
	const CEntity* owner = GetAnimStateOwner();
	PostFrameLines(*this, *model, owner->m_PushedChannels[0], owner->channels[0], EVS_CHANNEL_ONE);
	if (dwFlags & EF_TWO_CHANNELS) {
		PostFrameLines(*this, *model, owner->m_PushedChannels[1], owner->channels[1], EVS_CHANNEL_TWO);
	}
}
