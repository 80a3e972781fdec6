#include "engine/globals.h"

GameImport* gm = nullptr;
IMemoryManager* im = nullptr;
