// Messages from scripts to players.
#pragma once

#include "engine/types.h"

class CEntity;

// The player is a client's body. The kind is EFX_HELP_MESSAGE, EFX_BASE_MESSAGE or EFX_INSTANT_MESSAGE.
void SendMessageTo(const CEntity& player, i32 kind, const char* text);
void SendMessageToPlayers(i32 kind, const char* text);
// Plays a sound file over his radio.
void SendRadioTo(const CEntity& player, const char* sound, i32 info);
void SendRadioToPlayers(const char* sound, i32 info);
