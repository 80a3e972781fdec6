// Groups of places that squads hold or attack from, as level scripts describe them.
#pragma once

// From the global script table of that name, which is the group's name, too.
void RegisterAIDefence(const char* name);
void RegisterAIOffence(const char* name);
