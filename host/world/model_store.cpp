/*
 * Reads model files on demand and keeps them by handle; the map owns the models, so the pointers
 * handed out last until Clear or the end of the store.
 */
#include "host/world/model_store.h"

#include "host/recorder.h"
#include "host/world/model_file.h"
#include "host/world/text_lines.h"

ModelStore::ModelStore(FileReader reader, const CSysTimer& clock, Recorder& recorder)
	: reader(std::move(reader)), clock(clock), recorder(recorder) {}

ModelStore::~ModelStore() = default;

IModel* ModelStore::Load(i32 handle, const std::string& key, const std::string& name, std::string* error) {
	if (IModel* known = Find(handle)) {
		return known;
	}
	auto model = std::make_unique<ModelFile>(clock, recorder);
	model->handle = handle;
	model->name = name;
	try {
		model->Read(reader, key);
	} catch (const TextFault& fault) {
		*error = fault.message;
		return nullptr;
	}
	// The model enters the map only after a complete read, so a handle that failed can be tried
	// again.
	return (models[handle] = std::move(model)).get();
}

IModel* ModelStore::Find(i32 handle) const {
	auto known = models.find(handle);
	return known == models.end() ? nullptr : known->second.get();
}

void ModelStore::Clear() {
	models.clear();
}
