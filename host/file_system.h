// Files of the game folder, which is the current directory of the process.
#pragma once

#include "engine/file_system.h"

#include <cstdio>
#include <map>
#include <set>
#include <string>
#include <vector>

class Recorder;

class FileSystem final : public IFileSystem {
public:
	explicit FileSystem(Recorder& recorder) : recorder(recorder) {}
	~FileSystem();

	FileHandle Open(const char* path, const char* mode) override;
	i32 Length(FileHandle file) override;
	i32 Read(void* buffer, i32 size, FileHandle file) override;
	bool HasError(FileHandle file) override;
	void Close(FileHandle* file) override;
	bool Exists(const char* path, i32 mode) override;

	// Reads the whole text of a file, without a byte-order mark. False when there is no such file.
	bool ReadAll(const char* path, std::string* content);

	// The path to the game folder from where the program was started; empty when they are the same.
	std::string folder;
	// Puts that path in front of the names of the game's files in a message, so that an editor can open them.
	std::string NameFromOutside(const std::string& message) const;

	// Files that exist only in memory: normalised names with their contents. They hide files of the folder.
	std::map<std::string, std::string> texts;
	std::set<std::string> failing; // for tests: normalised names that can't be opened

private:
	FILE* Get(FileHandle file) const;
	FILE* OpenFile(const char* path);

	Recorder& recorder;
	std::vector<FILE*> open; // a handle is an index in this list + 1
};
