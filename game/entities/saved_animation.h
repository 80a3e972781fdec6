#pragma once

struct TAnimChannelState;

// Corrects the times of a channel that has just been loaded. Animations are timed by a clock that starts at another moment
// in each process.
void RebaseAnimation(TAnimChannelState& channel);
