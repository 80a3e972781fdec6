// Reads files of the game folder.
#pragma once

#include "engine/types.h"

using FileHandle = i32;

class IFileSystem {
public:
	virtual FileHandle Open(const char* path, const char* mode) = 0; // 0 on failure
	virtual i32 Length(FileHandle file) = 0;
	virtual i32 Read(void* buffer, i32 size, FileHandle file) = 0; // bytes read, fewer at the end
	virtual bool HasError(FileHandle file) = 0;
	virtual void Close(FileHandle* file) = 0;            // sets it to 0
	virtual bool Exists(const char* path, i32 mode) = 0; // mode 3
};
