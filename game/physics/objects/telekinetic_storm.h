// The storm that lifts and throws the objects around an actor.
#pragma once

class CTelekineticStorm {
public:
	// The settings of all storms, read anew at every level start.
	static void ReadSettings();
};
