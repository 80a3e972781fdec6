// The marker at the current node demonstrates its cover. For each tactic it plays the animations of a soldier who uses it,
// and after the last tactic it starts again.
#include <cstring>

#include "engine/math/angles.h"
#include "game/ai/actor/actor.h"
#include "game/ai/actor/cover_tactics.h"
#include "game/core/random.h"
#include "game/editors/navigation/node_editor.h"
#include "game/physics/shadows/monster_shadow.h"

// --- What is played for a tactic

void CNodeEditor::QueueAnimation(u32 tacticFlags, const char* standing, const char* ducking, i32 count) {
	const bool ducks = (tacticFlags & NTF_DUCK) || ((tacticFlags & NTF_RANDOM_DUCK) && (!standing || (Random() & 1)));
	const char* name = ducks && ducking ? ducking : standing;
	for (i32 i = 0; name && i < count; i++) {
		previewQueue.Add(name);
	}
}

namespace {

// Which animations are used only for certain tactics.
enum AnimationUse : i32 { ANU_ALWAYS, ANU_SHOOT, ANU_THROW };

struct PreviewAnimation {
	AnimationUse use;
	const char* standing;
	const char* ducking;
	i32 count = 1;

	bool IsPlayedFor(u32 tacticFlags) const {
		const bool shootsOnly = tacticFlags & NTF_SHOOT_ONLY, throwsOnly = tacticFlags & NTF_GRENADE_ONLY;
		return use == ANU_ALWAYS || (use == ANU_SHOOT ? shootsOnly || !throwsOnly : !shootsOnly);
	}
};

} // namespace

#define WALL_ANIMATIONS(side) \
	{ANU_ALWAYS, "stay_wall_" side, "stay_dck_wall_" side}, {ANU_ALWAYS, "see_wall_" side, "see_dck_wall_" side}, \
		{ANU_SHOOT, "attack_wall_prepare_" side, "attack_dck_wall_prepare_" side}, \
		{ANU_SHOOT, "attack_wall_" side, "attack_dck_wall_" side}, {ANU_SHOOT, "attack_wall_arm_" side, "attack_dck_wall_arm_" side}, \
		{ANU_THROW, "attack_throw_wall_" side, "attack_dck_throw_wall_" side},

static constexpr PreviewAnimation AT_WALL_LEFT[] = {WALL_ANIMATIONS("left")};
static constexpr PreviewAnimation AT_WALL_RIGHT[] = {WALL_ANIMATIONS("right")};
static constexpr PreviewAnimation DUCKED[] = {
	{ANU_SHOOT, "attack1", nullptr, 5},
	{ANU_SHOOT, nullptr, "attack_trick_prepare"},
	{ANU_SHOOT, nullptr, "attack_trick"},
	{ANU_THROW, "attack_throw", "attack_throw_dck_trick"},
};
static constexpr PreviewAnimation LOW[] = {
	{ANU_SHOOT, "attack1_dck", nullptr, 15},
	{ANU_THROW, "attack_throw_dck_trick", nullptr},
};
static constexpr PreviewAnimation RELOADING[] = {{ANU_ALWAYS, "reload", "reload_dck"}};

void CNodeEditor::QueueSaferAnimations(u32 tacticFlags) {
	const auto queue = [&](const auto& animations) {
		for (const PreviewAnimation& animation : animations) {
			if (animation.IsPlayedFor(tacticFlags)) {
				QueueAnimation(tacticFlags, animation.standing, animation.ducking, animation.count);
			}
		}
	};
	if (tacticFlags & NTF_WALL_SAFER) {
		// A soldier who looks out to the right has the wall on his left.
		if (tacticFlags & NTF_RIGHT) {
			queue(AT_WALL_LEFT);
		}
		if (tacticFlags & NTF_LEFT) {
			queue(AT_WALL_RIGHT);
		}
	} else if (tacticFlags & NTF_DUCK_SAFER) {
		queue(DUCKED);
	} else if (tacticFlags & NTF_LOW_SAFER) {
		queue(LOW);
	} else if (tacticFlags & NTF_RELOAD_SAFER) {
		queue(RELOADING);
	}
}

// --- One after the other

// The marker, or null while it plays an animation. At a wall the animation loops, and counts as finished when it starts
// again.
CActor* CNodeEditor::GetIdleMarker() const {
	CEntity* marker = markerEntity.Get();
	const bool isIdle = marker && (marker->IsAnimDone() || marker->channels[0].frame < previewFrame);
	return isIdle ? static_cast<CActor*>(marker) : nullptr;
}

void CNodeEditor::CycleSaferPreview(const TEditNode& node) {
	CActor* marker = previewQueue.IsEmpty() ? GetIdleMarker() : nullptr;
	if (!marker) {
		return;
	}
	for (i32 slot = previewSlot + 1; slot < MAX_NODE_TACTICS; slot++) {
		if (node.tactics[slot].flags & NTF_SAFERS) {
			previewSlot = slot;
			QueueSaferAnimations(node.tactics[slot].flags);
			return;
		}
	}
	if (previewSlot == -1) {
		marker->AIC_SetTacticDirection(nullptr, -1);
	}
	previewSlot = -1;
}

void CNodeEditor::PlayNextPreviewAnimation() {
	const TEditNode* node = GetNode(currentNode);
	CActor* marker = node && !previewQueue.IsEmpty() ? GetIdleMarker() : nullptr;
	if (!marker) {
		return;
	}
	const char* name = previewQueue.Take();
	marker->UpdateAnimStates(true);
	for (const char* animation : {"default", name}) {
		marker->SetAnim(animation, 1);
		marker->SetAnim(animation, 0);
	}
	if (previewSlot == -1) {
		return;
	}
	const QVec3& direction = node->tactics[previewSlot].dir;
	const bool hasSide = std::strstr(name, "_left") || std::strstr(name, "_right");
	marker->SetEuler({0, hasSide ? WrapDegrees(VectorYaw(direction) + 180) : VectorYaw(direction), 0});
	marker->AIC_SetTacticDirection(nullptr, -1);
	if (marker->m_pShadow && std::strstr(name, "wall")) {
		marker->m_pShadow->m_vShiftTarget = ComputeWallShift(direction, node->pos);
	}
}
