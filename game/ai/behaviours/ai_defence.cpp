#include "game/ai/behaviours/ai_defence.h"

void RegisterAIDefence(const char* name) {}
void RegisterAIOffence(const char* name) {}
