#include "host/handle_table.h"

#include "host/format.h"
#include "host/recorder.h"

static constexpr i32 MAX_HANDLE = 0x0FFFFFFF;

// FNV-1a, folded to 28 bits.
i32 HandleTable::Hash(std::string_view key) {
	u32 hash = 2166136261u;
	for (char c : key) {
		hash = (hash ^ u8(c)) * 16777619u;
	}
	hash = (hash >> 28) ^ (hash & MAX_HANDLE);
	return hash ? i32(hash) : 1;
}

i32 HandleTable::Register(const std::string& key, const std::string& name) {
	auto known = handles.find(key);
	if (known != handles.end()) {
		names.emplace(known->second, name);
		return known->second;
	}
	i32 handle = Hash(key);
	while (keys.count(handle)) {
		recorder.Add(LogKind::Warning, 0,
		             Format("Resources: the %ss \"%s\" and \"%s\" share the handle %d", what, keys[handle].c_str(), key.c_str(), handle));
		handle = handle == MAX_HANDLE ? 1 : handle + 1;
	}
	keys.emplace(handle, key);
	handles.emplace(key, handle);
	names.emplace(handle, name);
	return handle;
}

i32 HandleTable::Find(const std::string& key) const {
	auto known = handles.find(key);
	return known == handles.end() ? -1 : known->second;
}

const std::string* HandleTable::Name(i32 handle) const {
	auto known = names.find(handle);
	return known == names.end() ? nullptr : &known->second;
}

void HandleTable::Restore(const std::string& key, const std::string& name, i32 handle) {
	i32 known = Find(key);
	if (known >= 0 || keys.count(handle)) {
		if (known != handle) {
			recorder.Add(
				LogKind::Error, 0,
				Format("Resources: the %s \"%s\" had the handle %d in the saved game and has %d now", what, key.c_str(), handle, known));
		}
		return;
	}
	keys.emplace(handle, key);
	handles.emplace(key, handle);
	names.emplace(handle, name);
}

void HandleTable::Clear() {
	keys.clear();
	handles.clear();
	names.clear();
}

std::string NormaliseName(std::string_view name) {
	std::string key;
	for (size_t start = 0; start <= name.size();) {
		size_t end = std::min(name.find_first_of("/\\", start), name.size());
		std::string_view part = name.substr(start, end - start);
		if ((start == 0 && part.empty()) || part == ".." || part.find(':') != part.npos) {
			return "";
		}
		if (!part.empty() && part != ".") {
			key += key.empty() ? "" : "/";
			for (char c : part) {
				key += c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c;
			}
		}
		start = end + 1;
	}
	return key;
}

std::string NormaliseModelName(std::string_view name) {
	std::string key = NormaliseName(name);
	return key.starts_with("models/") ? key.substr(7) : key;
}

std::string NormaliseSoundName(std::string_view name) {
	std::string key = NormaliseName(name);
	size_t dot = key.rfind('.');
	size_t slash = key.rfind('/');
	return dot != key.npos && dot > 0 && (slash == key.npos || dot > slash + 1) ? key.substr(0, dot) : key;
}
