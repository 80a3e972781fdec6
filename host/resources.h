// Models and sounds by name.
#pragma once

#include "engine/resources.h"
#include "host/handle_table.h"

#include <memory>
#include <set>

class Host;

// Sounds need no file: every name gets a handle.
class SoundTable final : public ISound {
public:
	explicit SoundTable(Recorder& recorder) : recorder(recorder), table(recorder, "sound") {}

	bool IsValidSound(i32 sound) override;
	ISoundObject* GetSound(i32 sound) override;
	i32 RegisterSoundName(const char* name) override;
	i32 FindSound(const char* name) override;
	void StopAllSounds() override;

	// "?" for an unknown handle.
	std::string Name(i32 sound) const;
	HandleTable& Handles() { return table; }
	void Clear();

	std::set<std::string> failing; // for tests: normalised names that get no handle

private:
	struct SoundObject final : ISoundObject {
		std::string name;
		const char* GetName() override { return name.c_str(); }
	};

	Recorder& recorder;
	HandleTable table;
	std::unordered_map<i32, std::unique_ptr<SoundObject>> objects;
};

class ResourceManager final : public IResourceManager {
public:
	explicit ResourceManager(Host& host);

	i32 RegisterModel(const ResName* name) override;
	void UnregisterModel(i32 handle) override;
	i32 RegisterSound(const ResName* name) override;
	void SetPrecacheMode(bool on) override;
	void AddDiaryEntry(const char* text) override;

	const HandleTable& Models() const { return models; }
	// Loads a model under the handle that a saved game gives it.
	void Restore(const std::string& name, i32 handle);
	void Clear();

	std::set<std::string> failing; // for tests: normalised model names that give -1

private:
	bool Load(i32 handle, const std::string& key, const std::string& name);

	Host& host;
	HandleTable models;
	std::unordered_map<i32, i32> uses;
};
