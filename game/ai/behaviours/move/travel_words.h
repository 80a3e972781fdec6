// Words that several behaviours have in their lines: how the actor walks, and whom he walks to.
#pragma once

#include "engine/types.h"

class CActor;
class CEntity;
class CNodePath;
struct CVarsContainer;
class TEntityRef;

// Files hold the numbers.
enum ETravelGait : u32 {
	TG_AUTO, // depends on the way ahead
	TG_RUN,
	TG_RERUN,
	TG_WARY,
	TG_WALK,
	TG_DUCK,
	TG_RUNWARY,
	TG_MELEE,
	TG_RUSH,
	TG_RUNCROOKED,
	TG_COUNT
};

// Reads the word at that index. The gait stays unchanged when there is no word, and also, with a warning that begins with the
// kind, when the word is unknown or names a gait before the first allowed one.
void ReadTravelGait(const CVarsContainer& words, i32 index, const CActor& actor, ETravelGait& gait, u32 first = TG_AUTO,
                    const char* kind = "movetopoint ");
// The move type is for TG_AUTO.
void TakeTravelGait(CActor& actor, ETravelGait gait, i32 automatic);
// "glanceauto", "glanceenemy" or "glancemove"; other words change nothing.
void ReadLookMode(const CVarsContainer& words, i32 index, u32& mode);
// Where an automatic gait slows down.
bool IsNearPathEnd(const CNodePath& path);

// The entity that the word names; null after a complaint.
CEntity* FindNamedMarker(const CVarsContainer& words, i32 index);
// Two words: 1 and a position, or 0 and the name of an entity, which may be "self". The place stays when there are none, and
// after a complaint.
void ReadPlace(const CVarsContainer& words, i32 index, const CActor& actor, QVec3& place);
// The entity whose index is the word. None when there is no word, or, with a message, when there is no such entity.
TEntityRef ReadNumberedMarker(const CVarsContainer& words, i32 index);
// Whether he is farther away from it than that, or on another floor, and walks on the ground.
bool IsAwayFrom(CActor& actor, const CEntity& marker, f32 distance);
void TellOfBadWords(const char* text);
