#pragma once

struct TAnimChannelState;

// For a channel that has just been loaded: animations are timed by a clock that another process has started at another
// moment.
void RebaseAnimation(TAnimChannelState& channel);
