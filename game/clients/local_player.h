// Messages from scripts to a player, and the local player: the first client, if he has a body.
#pragma once

#include "engine/types.h"

class CEntity;

// The player is a client's body. The kind is EFX_HELP_MESSAGE, EFX_BASE_MESSAGE or EFX_INSTANT_MESSAGE.
void SendMessageTo(const CEntity& player, i32 kind, const char* text);
void SendMessageToLocalPlayer(i32 kind, const char* text);
// Plays a sound file over his radio.
void SendRadioTo(const CEntity& player, const char* sound, i32 info);
void SendRadioToLocalPlayer(const char* sound, i32 info);
