// The module's console commands.
#pragma once

// Once for each run, from InitGame.
void Cmd_RegisterGameCommands();
