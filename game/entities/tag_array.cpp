#include "game/entities/tag_array.h"

#include "engine/math/matrix.h"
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
}

void CTagArray::Move(const QVec3& way) {
	for (i32 i = 0; i < m_nFirstCount + m_nSecondCount; i++) {
		MatrixSetTranslation(m_pFirst[i], MatrixGetTranslation(m_pFirst[i]) + way);
	}
}
