// Writes files of the game.
#pragma once

#include <cstdio>
#include <string>

#include "engine/types.h"

// Writes to a temporary file and replaces the real one at the end, so that a failure leaves the old file unchanged. The
// name is relative to the game folder, see GamePath. Each failure is reported once.
class CFileWriter {
public:
	CFileWriter() = default;
	CFileWriter(const CFileWriter&) = delete;
	~CFileWriter() { Abandon(); }

	bool Open(const char* name);
	bool Write(const void* data, size_t size);
	// Like printf, with the same numbers under every locale.
	bool Print(const char* fmt, ...) __attribute__((format(printf, 2, 3)));
	// Puts the file in its place. False when it couldn't be written completely.
	bool Close();
	// Drops everything that was written.
	void Abandon();
	bool IsOpen() const { return file != nullptr; }

private:
	bool Fail();

	std::FILE* file = nullptr;
	std::string path;
	std::string temporary;
};
