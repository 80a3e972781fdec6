// The matrices of a model's bones and tags, which an entity keeps for a frame.
#pragma once

#include "engine/entity_state.h"

class CMedia;
class IModel;

// One block of matrices in the level's memory, first those of the bones, then those of the tags.
class CTagArray {
public:
	CTagArray() = default;
	~CTagArray() { Clear(); }
	CTagArray(const CTagArray&) = delete;
	CTagArray& operator=(const CTagArray&) = delete;

	void Init(i32 boneCount, i32 tagCount);
	void Clear();
	// Moves all matrices after the entity has jumped.
	void Move(const QVec3& way);
	void Archive(CMedia& media);
	// Takes the pose in which the model now stands. Name the entity if its state alone determines that pose.
	void TakePose(IModel& model, const CEntityState* entity = nullptr);
	// Whether the matrices show the entity as it now is.
	bool Shows(const CEntityState& entity) const;

	QMatrix4* m_pFirst = nullptr;
	QMatrix4* m_pSecond = nullptr;
	i32 m_nFirstCount = 0;
	i32 m_nSecondCount = 0;

private:
	bool m_bStateKnown = false;
	CEntityState m_State; // of the entity whose pose was taken
};
