// The two pointers through which everything reaches the host. Each side sets its own.
#pragma once

class GameImport;
class IMemoryManager;

extern GameImport* gm;
extern IMemoryManager* im;
