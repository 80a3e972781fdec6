#include "host/resources.h"

#include "engine/model.h"
#include "host/host.h"
#include "host/world/model_store.h"
#include "host/world/world.h"

bool SoundTable::IsValidSound(i32 sound) {
	return recorder.Answer("ISound::IsValidSound", table.Name(sound) != nullptr, sound);
}

ISoundObject* SoundTable::GetSound(i32 sound) {
	const std::string* name = table.Name(sound);
	if (!name) {
		return recorder.Answer("ISound::GetSound", (ISoundObject*)nullptr, sound);
	}
	std::unique_ptr<SoundObject>& object = objects[sound];
	if (!object) {
		object = std::make_unique<SoundObject>();
		object->name = *name;
	}
	return recorder.Answer("ISound::GetSound", (ISoundObject*)object.get(), sound);
}

i32 SoundTable::RegisterSoundName(const char* name) {
	std::string key = NormaliseSoundName(name ? name : "");
	i32 sound = key.empty() || failing.count(key) ? -1 : table.Register(key, name);
	return recorder.Answer("ISound::RegisterSoundName", sound, name);
}

i32 SoundTable::FindSound(const char* name) {
	return recorder.Answer("ISound::FindSound", table.Find(NormaliseSoundName(name ? name : "")), name);
}

void SoundTable::StopAllSounds() {
	recorder.Add(LogKind::Sound, 0, "all sounds stop");
}

std::string SoundTable::Name(i32 sound) const {
	const std::string* name = table.Name(sound);
	return name ? *name : "?";
}

void SoundTable::Clear() {
	table.Clear();
	objects.clear();
}

ResourceManager::ResourceManager(Host& host) : host(host), models(host.recorder, "model") {}

i32 ResourceManager::RegisterModel(const ResName* name) {
	std::string key = NormaliseModelName(name->text);
	i32 handle = -1;
	if (name->text[0] == '*') {
		// The name is the id of a level model.
		char* end;
		u32 id = u32(std::strtoul(name->text + 1, &end, 16));
		IModel* model = end != name->text + 1 && *end == 0 ? host.world->FindLevelModel(i32(id)) : nullptr;
		handle = model ? model->GetId() : -1;
	} else if (!key.empty() && !failing.count(key) && host.files.Exists(("models/" + key).c_str(), 3)) {
		handle = models.Register(key, name->text);
		if (Load(handle, key, name->text)) {
			uses[handle]++;
		} else {
			handle = -1;
		}
	}
	return host.recorder.Answer("IResourceManager::RegisterModel", handle, (const char*)name->text);
}

bool ResourceManager::Load(i32 handle, const std::string& key, const std::string& name) {
	std::string error;
	if (!host.models->Load(handle, key, name, &error)) {
		host.recorder.Add(LogKind::Error, 0, "Resources: " + error);
		return false;
	}
	return true;
}

void ResourceManager::Restore(const std::string& name, i32 handle) {
	const std::string key = NormaliseModelName(name);
	models.Restore(key, name, handle);
	if (models.Find(key) == handle) {
		Load(handle, key, name);
	}
}

void ResourceManager::UnregisterModel(i32 handle) {
	host.recorder.Call("IResourceManager::UnregisterModel", handle);
	auto known = uses.find(handle);
	if (known != uses.end() && known->second > 0) {
		known->second--;
	}
}

i32 ResourceManager::RegisterSound(const ResName* name) {
	return host.sounds.RegisterSoundName(name->text);
}

void ResourceManager::SetPrecacheMode(bool on) {
	host.recorder.Call("IResourceManager::SetPrecacheMode", on);
}

void ResourceManager::AddDiaryEntry(const char* text) {
	host.recorder.Add(LogKind::Message, 0, std::string("diary \"") + (text ? text : "") + "\"");
}

void ResourceManager::Clear() {
	models.Clear();
	uses.clear();
}
