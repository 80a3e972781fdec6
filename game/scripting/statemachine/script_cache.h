// Settings files that were read already.
#pragma once

class CScript;

// Emptied at every level start and every load. A file that can't be read stays so until then.
class CScriptCache {
public:
	// The cache's own; null when the file can't be read.
	CScript* Get(const char* fileName);
	void Clear();
	void Dump();
};

extern CScriptCache g_ScriptCache;
