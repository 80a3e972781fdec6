#include "game/creatures/vehicles/view_filter.h"

#include <algorithm>
#include <cmath>

#include "engine/math/angles.h"
#include "engine/stream/media.h"

template <class Value>
static void Fill(TViewRing<Value>& ring, const Value& value) {
	std::fill(std::begin(ring.samples), std::end(ring.samples), value);
	ring.average = value;
}

void CViewFilter::Reset(const QVec3& position, const QEuler& body) {
	Fill(m_Places, position);
	Fill(m_Lags, {});
	Fill(m_Turns, AnglesToQuaternion(body));
}

static QQuaternion Reversed(const QQuaternion& turn) {
	return {-turn.x, -turn.y, -turn.z, turn.w};
}

static void Take(TViewRing<QVec3>& ring, const QVec3& sample) {
	ring.previousAverage = ring.average;
	QVec3& oldest = ring.samples[ring.next];
	ring.average += (sample - oldest) / f32(ring.SIZE);
	oldest = sample;
	ring.next = (ring.next + 1) % ring.SIZE;
}

// Adds up all samples anew: changes of an average wouldn't cancel out when the body turns around several axes, or far.
static void Take(TViewRing<QQuaternion>& ring, const QQuaternion& sample) {
	ring.previousAverage = ring.average;
	ring.samples[ring.next] = sample;
	ring.next = (ring.next + 1) % ring.SIZE;
	QQuaternion sum = {0, 0, 0, 0};
	for (const QQuaternion& turn : ring.samples) {
		// Both signs stand for the same turn.
		const f32 sign = turn.x * sample.x + turn.y * sample.y + turn.z * sample.z + turn.w * sample.w < 0 ? -1.0f : 1.0f;
		sum = {sum.x + sign * turn.x, sum.y + sign * turn.y, sum.z + sign * turn.z, sum.w + sign * turn.w};
	}
	const f32 length = std::sqrt(sum.x * sum.x + sum.y * sum.y + sum.z * sum.z + sum.w * sum.w);
	ring.average = {sum.x / length, sum.y / length, sum.z / length, sum.w / length};
}

// Steps through the sampling times up to now, and returns true for each. After a pause that is longer than the ring, the
// older samples would be lost anyway.
static bool IsDue(TMoment& next, TMoment now, i32 interval) {
	if (next >= now) {
		return false;
	}
	next = std::max(next, now - 2 * TViewRing<QVec3>::SIZE * i64(interval)) + interval;
	return true;
}

// The share of the interval that has not passed yet.
static f32 GetRest(TMoment next, TMoment now, i32 interval) {
	return std::clamp(f32(next - now) / f32(interval), 0.0f, 1.0f);
}

static QVec3 Smooth(const TViewRing<QVec3>& ring, f32 rest) {
	return ring.average * (1 - rest) + ring.previousAverage * rest;
}

void CViewFilter::Apply(TMoment now, const QEuler& body, QVec3& position, QEuler& view) {
	const QQuaternion bodyTurn = AnglesToQuaternion(body);
	while (IsDue(m_nNextPlace, now, m_nPlaceInterval)) {
		Take(m_Places, position);
		Take(m_Turns, bodyTurn);
	}
	const f32 rest = GetRest(m_nNextPlace, now, m_nPlaceInterval);
	// Turns the view from the body's present direction to its average direction.
	const QQuaternion calm = QuaternionSlerp(m_Turns.average, m_Turns.previousAverage, rest);
	const QQuaternion relative = QuaternionMultiply(AnglesToQuaternion(view), Reversed(bodyTurn));
	view = Matrix3ToAngles(QuaternionToMatrix(QuaternionMultiply(relative, calm)));

	const QVec3 lag = (Smooth(m_Places, rest) - position) * m_fPlaceWeight;
	position += lag;
	if (m_nLagInterval < SHORTEST) {
		return;
	}
	while (IsDue(m_nNextLag, now, m_nLagInterval)) {
		Take(m_Lags, lag);
	}
	position -= Smooth(m_Lags, GetRest(m_nNextLag, now, m_nLagInterval)) * m_fLagWeight;
}

// --- Saving: the rings start again

void CViewFilter::ArchiveSamples(CMedia& media) {
	ArchiveGameTime(media, m_nNextPlace);
	ArchiveGameTime(media, m_nNextLag);
	media.Archive(m_Places.previousAverage);
	media.Archive(m_Lags.previousAverage);
	QQuaternion& turn = m_Turns.previousAverage;
	f32 saved[4] = {turn.x, turn.y, turn.z, turn.w};
	media.Archive(saved);
	turn = {saved[0], saved[1], saved[2], saved[3]};
}

void CViewFilter::ArchiveSettings(CMedia& media) {
	media.Archive(m_nPlaceInterval);
	media.Archive(m_nLagInterval);
	media.Archive(m_fPlaceWeight);
	media.Archive(m_fLagWeight);
}
