// Weapons and ammunition of the player.
#include "game/console/command_tools.h"

COMMAND_NOT_AVAILABLE(nextweapon)
COMMAND_NOT_AVAILABLE(prevweapon)
COMMAND_NOT_AVAILABLE(weapon)
COMMAND_NOT_AVAILABLE(drop)
COMMAND_NOT_AVAILABLE(change_wpn_type)
COMMAND_NOT_AVAILABLE(addwpn)
COMMAND_NOT_AVAILABLE(selwpn)
COMMAND_NOT_AVAILABLE(addammo)
