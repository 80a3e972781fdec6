// The module's console commands.
#pragma once

// Called once for each run, by InitGame.
void Cmd_RegisterGameCommands();
