#include "game/entities/tag_array.h"

#include <cstddef>
#include <cstring>

#include "engine/math/matrix.h"
#include "engine/model.h"
#include "game/core/tagged_memory.h"

void CTagArray::Init(i32 boneCount, i32 tagCount) {
	Clear();
	if (boneCount + tagCount == 0) {
		return;
	}
	m_pFirst = static_cast<QMatrix4*>(TaggedNew(sizeof(QMatrix4) * size_t(boneCount + tagCount), TAG_LEVEL));
	if (m_pFirst) {
		m_pSecond = m_pFirst + boneCount;
		m_nFirstCount = boneCount;
		m_nSecondCount = tagCount;
	}
}

void CTagArray::Clear() {
	TaggedDelete(m_pFirst);
	m_pFirst = m_pSecond = nullptr;
	m_nFirstCount = m_nSecondCount = 0;
	m_bStateKnown = false;
}

void CTagArray::Move(const QVec3& way) {
	m_bStateKnown = false;
	for (i32 i = 0; i < m_nFirstCount + m_nSecondCount; i++) {
		MatrixSetTranslation(m_pFirst[i], MatrixGetTranslation(m_pFirst[i]) + way);
	}
}

void CTagArray::TakePose(IModel& model, const CEntityState* entity) {
	model.GetPose(m_pFirst);
	m_bStateKnown = entity;
	if (entity) {
		m_State = *entity;
	}
}

bool CTagArray::Shows(const CEntityState& entity) const {
	// Place, turned bones and animations lie side by side.
	static constexpr size_t SIZE = offsetof(CEntityState, localBox) - offsetof(CEntityState, origin);
	return m_bStateKnown && m_State.nModel == entity.nModel && std::memcmp(&m_State.origin, &entity.origin, SIZE) == 0;
}
