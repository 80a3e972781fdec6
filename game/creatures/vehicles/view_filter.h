// Steadies a gunner's view while his vehicle shakes.
#pragma once

#include "engine/math/quaternion.h"
#include "game/core/moment.h"

class CMedia;

// The average of the last samples, taken at regular intervals, and the average before the last sample.
template <class Value>
struct TViewRing {
	static constexpr i32 SIZE = 30;

	Value samples[SIZE];
	Value average;
	Value previousAverage;
	i32 next = 0;
};

// Averages the last 30 places of the camera and the last 30 directions of the body. A steady lag is compensated, so that
// only the shaking disappears.
class CViewFilter {
public:
	// Starts again without the history of a mount. The previous averages stay, because saves hold them.
	void Reset(const QVec3& position, const QEuler& body);
	bool IsOn() const { return m_nPlaceInterval >= SHORTEST; }
	// Changes the view for the body's present direction.
	void Apply(TMoment now, const QEuler& body, QVec3& position, QEuler& view);

	void ArchiveSamples(CMedia& media);
	void ArchiveSettings(CMedia& media);

	// Milliseconds between two samples. Below 10 the filter is off.
	i32 m_nPlaceInterval = 0;
	i32 m_nLagInterval = 0;
	f32 m_fPlaceWeight = 0.3f; // how far the view moves to the average
	f32 m_fLagWeight = 1;      // how much of the steady lag is compensated

private:
	static constexpr i32 SHORTEST = 10;

	TViewRing<QVec3> m_Places;
	TViewRing<QVec3> m_Lags;
	TViewRing<QQuaternion> m_Turns;
	TMoment m_nNextPlace; // the next sample
	TMoment m_nNextLag;
};
