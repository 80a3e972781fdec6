// The matrices of a model's bones and tags, which an entity keeps for a frame.
#pragma once

#include "engine/types.h"

class CMedia;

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

	QMatrix4* m_pFirst = nullptr;
	QMatrix4* m_pSecond = nullptr;
	i32 m_nFirstCount = 0;
	i32 m_nSecondCount = 0;
};
