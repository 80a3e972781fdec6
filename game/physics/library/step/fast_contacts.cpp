#include "game/physics/library/step/fast_contacts.h"

#include "game/physics/library/step/lanes.h"

namespace physics {

using namespace lanes;

namespace {

// Four contacts.
struct Contacts {
	Vector place, normal, along, across;
	Lanes softness0, softness1, softness2, wanted0, wanted1, wanted2, given;
	// Limits of the friction rows.
	Lanes fixed1, fixed2, share1, share2;
	// Impulses of the three rows in the part before, and in this one.
	Four last, push;

	INLINE explicit Contacts(dFastContact* const* contacts) {
		const Four a = Gather(contacts, &dFastContact::point), b = Gather(contacts, &dFastContact::normal);
		const Four c = Gather(contacts, &dFastContact::along), d = Gather(contacts, &dFastContact::wanted);
		const Four e = Gather(contacts, &dFastContact::friction);
		place = {a.a, a.b, a.c};
		normal = {b.a, b.b, b.c};
		along = {c.a, c.b, c.c};
		across = Cross(normal, along);
		softness0 = a.d, softness1 = b.d, softness2 = c.d;
		wanted0 = d.a, wanted1 = d.b, wanted2 = d.c, given = d.d;
		fixed1 = e.a, fixed2 = e.b, share1 = e.c, share2 = e.d;
		last = push = Gather(contacts, &dFastContact::last);
	}

	INLINE Vector Sum(Lanes a, Lanes b, Lanes c) const { return normal * a + along * b + across * c; }

	// The impulse that is missing, or too much, to bring the rows to their speeds as far as their limits allow. The
	// contacts now move at the given speed, and an impulse changes it by the tensor.
	INLINE Vector FindImpulse(const Vector& speed, const Tensor& yield) {
		// How much a unit of another row's impulse reduces each row's need.
		const Vector yield0 = yield * normal, yield1 = yield * along, yield2 = yield * across;
		const Lanes by01 = Dot(yield0, along), by02 = Dot(yield0, across), by12 = Dot(yield1, across);
		const Lanes stiff0 = 1 / (Dot(yield0, normal) + softness0), stiff1 = 1 / (Dot(yield1, along) + softness1);
		const Lanes stiff2 = 1 / (Dot(yield2, across) + softness2);
		const Lanes from01 = by01 * stiff0, from02 = by02 * stiff0, from10 = by01 * stiff1, from12 = by12 * stiff1;
		const Lanes from20 = by02 * stiff2, from21 = by12 * stiff2;
		// The impulse that each row would need if it were alone.
		const Lanes need0 = (wanted0 - Dot(speed, normal) - softness0 * last.a) * stiff0 + last.a + from01 * last.b + from02 * last.c;
		const Lanes need1 = (wanted1 - Dot(speed, along) - softness1 * last.b) * stiff1 + last.b + from10 * last.a + from12 * last.c;
		const Lanes need2 = (wanted2 - Dot(speed, across) - softness2 * last.c) * stiff2 + last.c + from20 * last.a + from21 * last.b;

		// Friction changes the normal impulse that limits it, so there is a second pass.
#pragma GCC unroll 2
		for (i32 pass = 0; pass < 2; pass++) {
			push.a = AtLeast(-given, need0 - from01 * push.b - from02 * push.c);
			const Lanes limiting = AtLeast(Lanes{}, push.a);
			push.b = Within(fixed1 + share1 * limiting, need1 - from12 * push.c - from10 * push.a);
			push.c = Within(fixed2 + share2 * limiting, need2 - from20 * push.a - from21 * push.b);
		}
		return Sum(push.a - last.a, push.b - last.b, push.c - last.c);
	}
};

} // namespace

void dFastContact::Set(const dReal* position, const dJointRows& rows, i32 m, dReal time) {
	point = dLoad3(position);
	normal = rows.J[0][0];
	along = m > 1 ? rows.J[1][0] : dFloat4{};
	wanted = friction = last = dFloat4{};
	// Never 0, because a game hook may put both bodies to sleep. A row that isn't there gives way to everything.
	dReal softness[3] = {1, 1, 1};
	for (i32 i = 0; i < m; i++) {
		wanted[i] = rows.c[i];
		softness[i] = rows.cfm[i] / time + LEAST_SOFTNESS;
		if (i > 0 && rows.findex[i] < 0)
			friction[i - 1] = rows.hi[i] * time;
		else if (i > 0)
			friction[i + 1] = rows.hi[i];
	}
	point[3] = softness[0];
	normal[3] = softness[1];
	along[3] = softness[2];
}

void dSolveContacts(const i32* four, dFastContact* contacts, dMovingBody* bodies, bool keep) {
	dFastContact* contact[4];
	dMovingBody *first[4], *second[4];
	bool pairs = false;
	for (i32 i = 0; i < 4; i++) {
		contact[i] = contacts + four[i];
		first[i] = bodies + contact[i]->body[0];
		second[i] = bodies + contact[i]->body[1];
		pairs |= contact[i]->isPair;
	}
	Contacts now(contact);
	Side side1(first);
	const Vector arm1 = now.place - side1.centre;
	Tensor yield = {};
	side1.AddYield(yield, arm1);
	Vector impulse;
	if (pairs) {
		Side side2(second);
		const Vector arm2 = now.place - side2.centre;
		side2.AddYield(yield, arm2);
		impulse = now.FindImpulse(side1.SpeedAt(arm1) - side2.SpeedAt(arm2), yield);
		side2.Push(-impulse, -Cross(arm2, impulse));
		side2.Store(second);
	} else {
		impulse = now.FindImpulse(side1.SpeedAt(arm1), yield);
	}
	side1.Push(impulse, Cross(arm1, impulse));
	side1.Store(first);
	if (keep)
		Scatter(contact, &dFastContact::last, now.push);
	const Vector all = now.Sum(now.push.a, now.push.b, now.push.c);
	for (i32 i = 0; i < 4; i++) {
		if (!contact[i]->carries)
			contact[i]->last = dFloat4{};
		if (contact[i]->bounces)
			contact[i]->wanted[3] += now.push.a[i];
		if (contact[i]->isWatched)
			contact[i]->impulse = dFloat4{all.x[i], all.y[i], all.z[i], 0};
	}
}

} // namespace physics
