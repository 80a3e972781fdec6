// Groups of places that squads hold or attack from, as level scripts describe them.
#pragma once

// The lists live as long as the AI of a level.
void MakeAIDefences();
void DeleteAIDefences();
// From the global script table of that name, which is the group's name, too.
void RegisterAIDefence(const char* name);
void RegisterAIOffence(const char* name);
// In each AI frame.
void BeginAIDefenceFrame();
void DrawAIDefences();
