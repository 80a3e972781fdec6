// The loaded model files, by handle.
#pragma once

#include "engine/model.h"
#include "host/world/file_reader.h"

#include <memory>
#include <string>
#include <unordered_map>

class CSysTimer;
class Recorder;

class ModelStore {
public:
	ModelStore(FileReader reader, const CSysTimer& clock, Recorder& recorder);
	~ModelStore();

	// Loads "models/" + key under the handle, unless it is loaded already. When this fails it returns null, and the error
	// names file, line and reason. IModel::GetName returns the name.
	IModel* Load(i32 handle, const std::string& key, const std::string& name, std::string* error);
	IModel* Find(i32 handle) const; // or null
	// Models stay loaded when levels change. Only the end of the host clears them.
	void Clear();

private:
	FileReader reader;
	const CSysTimer& clock;
	Recorder& recorder;
	std::unordered_map<i32, std::unique_ptr<class ModelFile>> models;
};
