// Keeps the settings files that have been read.
#pragma once

#include <map>
#include <memory>
#include <string>

class CScript;

// Emptied at every level start and every load. A file that couldn't be read isn't tried again until then.
class CScriptCache {
public:
	CScriptCache();
	~CScriptCache();

	// Sets the reader to the start of the file's text. The reader may keep the text as long as it likes. False when the
	// file can't be read.
	bool Get(const char* fileName, CScript& out);
	// Looks for the file again at the next request.
	void Forget(const char* fileName);
	void Clear();
	void Dump();

private:
	// The name with forward slashes.
	struct Key {
		explicit Key(const char* fileName);
		char text[260];
	};

	std::map<std::string, std::unique_ptr<CScript>, std::less<>> m_Files; // null for one that can't be read
};

extern CScriptCache g_ScriptCache;
