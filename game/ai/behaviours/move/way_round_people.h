#pragma once

#include "engine/types.h"

class CActor;
class CMonster;
class CNodePath;
class CTAIBaseBehavior;

// Where somebody was when this frame began. Of two who run abreast, the one who has already made his step of it would seem to be ahead.
const QVec3& GetFrameStart(const CMonster& other);
// Nothing parts two who have got inside one another and go the same way at the same pace. So the one behind lets the other go ahead.
bool MustFallBehind(const CActor& actor, const QVec3& way);
// How many people stand so close to a path that he has to step round them.
i32 CountPeopleOn(const CNodePath& path, const CActor& actor);
// Whether a person can walk a few steps straight from one place to the other: nothing higher than a step is between them, and no pit.
bool CanStepFrom(const QVec3& start, const QVec3& place);
// Whether he can come to rest at a place that is a few steps from the start: no wall is there, and nobody stands there or will be there first.
bool CanStandAt(const CActor& actor, const QVec3& place, const QVec3& start);
// Whether he can't come closer to a place near him, because that is in a wall or right before it.
bool HasRunAgainstWall(const CTAIBaseBehavior& walker, const QVec3& place);
// Where to go next for who walks straight to a place: to that, or past somebody in his way. Two who meet keep to the right if there is room.
// Who stands at the place itself doesn't count, nor who goes the same way. Ask again on each step.
QVec3 FindStepRoundPeople(CActor& actor, const QVec3& place);
// Who stands idly at the place makes room for him, unless he plays a scene there. For each step; true while he pushes somebody.
bool PushAwayFrom(const CTAIBaseBehavior& walker, const QVec3& place);
// Where to stop for who is sent to a place: there, or at the nearest one beside who stands there already, or will be there first. Ask again
// on each step. Who is farther from it than "inside" doesn't take it. Who follows somebody has other wishes: CTAIBFollow::FindPlaceBeside.
QVec3 FindFreePlace(CActor& actor, const QVec3& place, f32 inside = 400);
// The same for who is sent exactly there: he stops beside the place only if somebody plays a scene or works there, who keeps it, or arrives there
// just before him.
QVec3 FindExactPlace(const CTAIBaseBehavior& walker, const QVec3& place);
// Whether he still waits beside such a place: the other one may be about to leave it.
bool WaitsForTurn(const CTAIBaseBehavior& walker);
// Whether others stand at the place, so that the nodes would lead him into those who have gathered there.
bool IsBeforeOthers(const CTAIBaseBehavior& walker, const QVec3& place);
// The next of his last, straight steps to the place, past vehicles and people. In this frame nobody turns him away, and he pushes nobody.
QVec3 PassOthers(CTAIBaseBehavior& walker, const QVec3& place);
