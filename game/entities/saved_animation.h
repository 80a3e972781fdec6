#pragma once

class CMedia;
struct TAnimChannelState;

// Lets a channel go on from where it is, after a pause or a load. Animations are timed by a clock that starts at another moment
// in each process.
void RebaseAnimation(TAnimChannelState& channel);
// A channel with its times, which are the same in the saved game and the loaded one.
void ArchiveAnimation(CMedia& media, TAnimChannelState& channel);
// The time that an animation has missed because its owner sleeps. It makes up for that when he wakes.
void ArchiveMissedTime(CMedia& media, TAnimChannelState& channel);
void ArchiveMissedAnimations(CMedia& media); // of all entities
