// Names of models and sounds with their handles.
#pragma once

#include "engine/types.h"

#include <map>
#include <string>
#include <string_view>
#include <unordered_map>

class Recorder;

// Saved games hold handles, so a handle comes from the name alone: a 28-bit hash, the same in every
// process. Should two names meet, the later one takes the next free number; saves note such names.
class HandleTable {
public:
	HandleTable(Recorder& recorder, const char* what) : recorder(recorder), what(what) {}

	// The key must be normalised; the name is what GetName answers.
	i32 Register(const std::string& key, const std::string& name);
	i32 Find(const std::string& key) const; // -1 unknown
	// The name as it was first registered, or null.
	const std::string* Name(i32 handle) const;
	// From a saved game: gives a name the handle that it had there. A difference is reported.
	void Restore(const std::string& key, const std::string& name, i32 handle);
	// Normalised names with their handles, in the order of the handles.
	const std::map<i32, std::string>& Keys() const { return keys; }
	void Clear();

private:
	static i32 Hash(std::string_view key);

	Recorder& recorder;
	const char* what; // "model" or "sound", for reports
	std::map<i32, std::string> keys;
	std::unordered_map<std::string, i32> handles;
	std::unordered_map<i32, std::string> names;
};

// Lower-case, with slashes, without "./"; empty for absolute names and for names that leave the folder.
std::string NormaliseName(std::string_view name);
// The same for a model, without the leading "models/", and for a sound, without the extension.
std::string NormaliseModelName(std::string_view name);
std::string NormaliseSoundName(std::string_view name);
