#include "game/ai/behaviours/ai_defence.h"

void MakeAIDefences() {}
void DeleteAIDefences() {}
void RegisterAIDefence(const char* name) {}
void RegisterAIOffence(const char* name) {}
void BeginAIDefenceFrame() {}
void DrawAIDefences() {}
