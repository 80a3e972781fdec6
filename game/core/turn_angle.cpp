#include "game/core/turn_angle.h"

#include <cmath>

#include "engine/math/angles.h"
#include "engine/stream/media.h"
#include "game/core/random.h"

// Like WrapDegrees, but an angle very close to 0 becomes 0.
static f32 Wrap(f32 angle) {
	static constexpr f32 HARDLY = 0.0001f;
	const f32 wrapped = WrapDegrees(angle);
	return wrapped < HARDLY || wrapped >= 360 - HARDLY ? 0 : wrapped;
}

// The shorter way to the target; none when both are equally long.
static ETurnDirection GetShorterWay(f32 fromTarget) {
	if (std::fabs(fromTarget) == 180) {
		return ETD_NONE;
	}
	return fromTarget > 180 || (fromTarget > -180 && fromTarget < 0) ? ETD_UP : ETD_DOWN;
}

// Takes the shorter way, after adding the preference.
static ETurnDirection ChooseWay(const TTurnAngle& angle) {
	static constexpr f32 FORCED = 180;
	if (std::fabs(angle.velocity) >= FORCED) {
		return angle.velocity > 0 ? ETD_UP : ETD_DOWN;
	}
	const ETurnDirection shorter = GetShorterWay(angle.current - angle.target);
	const f32 rest = angle.AngleDelta();
	const f32 up = shorter == ETD_NONE ? 0 : shorter == ETD_UP ? rest : 360 - rest;
	const f32 down = shorter == ETD_NONE ? 0 : 360 - up;
	const f32 gain = (down + angle.velocity) - (up - angle.velocity);
	if (gain != 0) {
		return gain > 0 ? ETD_UP : ETD_DOWN;
	}
	if (angle.velocity != 0) {
		return angle.velocity > 0 ? ETD_UP : ETD_DOWN;
	}
	return Random() <= RANDOM_MAX / 2 ? ETD_UP : ETD_DOWN;
}

ETurnDirection TTurnAngle::Step(f32 seconds, f32 factor) {
	static constexpr f32 CLOSE = 0.1f, UNSEEN = 6;
	const f32 step = seconds * speed * factor;
	const f32 rest = AngleDelta();
	if (rest > CLOSE && step <= rest) {
		const ETurnDirection way = ChooseWay(*this);
		current = Wrap(way == ETD_UP ? current + step : current - step);
		return way;
	}
	const ETurnDirection way = rest <= UNSEEN ? ETD_NONE : GetShorterWay(current - target);
	velocity = 0;
	current = target;
	return way;
}

f32 TTurnAngle::AngleDelta() const {
	const f32 delta = std::fabs(current - target);
	return delta > 180 ? 360 - delta : delta;
}

bool TTurnAngle::ClampAround(f32 angle, f32 limit) {
	const f32 offset = current - angle;
	if ((offset <= limit || offset >= 360 - limit) && (offset >= -limit || offset <= limit - 360)) {
		return false;
	}
	current = Wrap(GetShorterWay(offset) == ETD_UP ? angle - limit : angle + limit);
	return true;
}

bool TTurnAngle::IsValid() const {
	return target >= 0 && target < 360 && current >= 0 && current < 360 && velocity >= -180 && velocity <= 180;
}

void TTurnAngle::Archive(CMedia& media) {
	media.Archive(target);
	media.Archive(current);
	media.Archive(speed);
	media.Archive(velocity);
}
