// The two pointers through which all code reaches the host. Host and module each have their own.
#pragma once

class GameImport;
class IMemoryManager;

extern GameImport* gm;
extern IMemoryManager* im;
