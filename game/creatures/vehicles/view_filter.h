// Keeps a gunner's view calm while what he sits on shakes.
#pragma once

#include "engine/math/quaternion.h"

class CMedia;

// The average of the last samples, taken at steady intervals, and what it was one sample ago.
template <class Value>
struct TViewRing {
	static constexpr i32 SIZE = 30;

	Value samples[SIZE];
	Value average;
	Value previousAverage;
	i32 next = 0;
};

// Follows the camera with the average of its last 30 places and of the body's last 30 directions. What the places lag
// behind for long is taken out again, so that only the shaking is lost.
class CViewFilter {
public:
	// Without a mount's past. The averages before the last samples stay, as saves hold them.
	void Reset(const QVec3& position, const QEuler& body);
	bool IsOn() const { return m_nPlaceInterval >= SHORTEST; }
	// Changes the view that belongs to this direction of the body; now in milliseconds of the game.
	void Apply(u32 now, const QEuler& body, QVec3& position, QEuler& view);

	void ArchiveSamples(CMedia& media);
	void ArchiveSettings(CMedia& media);

	// Milliseconds between two samples; below 10 there is no filter.
	i32 m_nPlaceInterval = 0;
	i32 m_nLagInterval = 0;
	f32 m_fPlaceWeight = 0.3f; // how far the view goes to the average
	f32 m_fLagWeight = 1;      // how much of the steady lag is taken out again

private:
	static constexpr i32 SHORTEST = 10;

	TViewRing<QVec3> m_Places;
	TViewRing<QVec3> m_Lags;
	TViewRing<QQuaternion> m_Turns;
	u32 m_nNextPlace = 0; // game time of the next sample
	u32 m_nNextLag = 0;
};
