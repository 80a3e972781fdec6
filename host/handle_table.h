// Names of models and sounds with their handles.
#pragma once

#include "engine/types.h"

#include <map>
#include <string>
#include <string_view>
#include <unordered_map>

class Recorder;

// Saved games contain handles, so a handle is computed from the name alone: a 28-bit hash, the same in every process. When
// two names have the same hash, the later one takes the next free number. Saves record such names.
class HandleTable {
public:
	HandleTable(Recorder& recorder, const char* what) : recorder(recorder), what(what) {}

	// The key must be normalised. The name is what Name returns.
	i32 Register(const std::string& key, const std::string& name);
	i32 Find(const std::string& key) const; // -1 unknown
	// The name as it was first registered, or null.
	const std::string* Name(i32 handle) const;
	// For saved games: gives a name the handle that it had there. Reports a difference.
	void Restore(const std::string& key, const std::string& name, i32 handle);
	// The normalised names, sorted by handle.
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

// Converts to lower case and forward slashes, and removes "./". Empty for absolute names and for names that leave the
// folder.
std::string NormaliseName(std::string_view name);
// The same for a model, without a leading "models/", and for a sound, without its extension.
std::string NormaliseModelName(std::string_view name);
std::string NormaliseSoundName(std::string_view name);
