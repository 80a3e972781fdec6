// Files that the game writes.
#pragma once

#include <cstdio>
#include <string>

#include "engine/types.h"

// Writes beside the file and puts the whole in its place at the end, so that a failure leaves the old
// file as it was. The name is one of the game folder, see GamePath. Each failure is reported once.
class CFileWriter {
public:
	CFileWriter() = default;
	CFileWriter(const CFileWriter&) = delete;
	~CFileWriter() { Abandon(); }

	bool Open(const char* name);
	bool Write(const void* data, size_t size);
	// In the manner of printf, with numbers the same under every locale.
	bool Print(const char* fmt, ...) __attribute__((format(printf, 2, 3)));
	// Puts the file in place; false when it isn't there whole.
	bool Close();
	// Drops what was written.
	void Abandon();
	bool IsOpen() const { return file != nullptr; }

private:
	bool Fail();

	std::FILE* file = nullptr;
	std::string path;
	std::string temporary;
};
