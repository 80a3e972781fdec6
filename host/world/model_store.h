// The model files that are loaded, by handle.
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

	// Loads "models/" + key under the handle, unless that is done already. On failure the answer is null and
	// the error names file, line and reason. The name is what IModel::GetName answers.
	IModel* Load(i32 handle, const std::string& key, const std::string& name, std::string* error);
	IModel* Find(i32 handle) const; // or null
	// Models live on over levels; this is for the end of the host.
	void Clear();

private:
	FileReader reader;
	const CSysTimer& clock;
	Recorder& recorder;
	std::unordered_map<i32, std::unique_ptr<class ModelFile>> models;
};
