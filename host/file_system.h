// Files of the game folder, which is the process's current directory.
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

	// The whole text of a file, without a byte-order mark; false when there is none.
	bool ReadAll(const char* path, std::string* content);

	// The game folder as it is seen from where the program was started; empty when that is the same.
	std::string folder;
	// The message with that folder in front of the names of the game's files, so that an editor opens it.
	std::string NameFromOutside(const std::string& message) const;

	// Files that lie nowhere: a normalised name and what stands in it. They come before those of the folder.
	std::map<std::string, std::string> texts;
	std::set<std::string> failing; // for tests: normalised names that can't be opened

private:
	FILE* Get(FileHandle file) const;
	FILE* OpenFile(const char* path);

	Recorder& recorder;
	std::vector<FILE*> open; // a handle is a place here + 1
};
