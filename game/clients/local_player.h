// What scripts tell the local player: the first client, once he has a body.
#pragma once

#include "engine/types.h"

// The kind is EFX_HELP_MESSAGE, EFX_BASE_MESSAGE or EFX_INSTANT_MESSAGE.
void SendMessageToLocalPlayer(i32 kind, const char* text);
// A sound file, played over his radio.
void SendRadioToLocalPlayer(const char* sound, i32 info);
