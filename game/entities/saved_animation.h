#pragma once

class CMedia;
struct TAnimChannelState;

// Corrects the times of a channel that has just been loaded. Animations are timed by a clock that starts at another moment
// in each process.
void RebaseAnimation(TAnimChannelState& channel);
// The time that animations have missed because their entities sleep. They make up for it when these wake.
void ArchiveMissedAnimations(CMedia& media);
