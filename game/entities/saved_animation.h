#pragma once

class CMedia;
struct TAnimChannelState;

// Corrects the times of a channel that has just been loaded: animations are timed by a clock that starts at another moment in
// each process. The saved game does the same, so that an animation goes on alike in both.
void RebaseAnimation(TAnimChannelState& channel);
// The time that animations have missed because their entities sleep. They make up for it when these wake.
void ArchiveMissedAnimations(CMedia& media);
