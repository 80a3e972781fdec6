#include "engine/file_writer.h"

#include <cerrno>
#include <cstdarg>
#include <cstring>

#include "engine/game_import.h"
#include "engine/paths.h"
#include "engine/text.h"

bool CFileWriter::Open(const char* name) {
	Abandon();
	path = GamePath(name, true);
	if (path.empty()) {
		gm->Warning(0, "File '%s' can't be written: its name leads out of the game folder", name ? name : "");
		return false;
	}
	temporary = path + ".tmp";
	file = std::fopen(temporary.c_str(), "wb");
	return file || Fail();
}

// Reports the C library's last error and drops the file. The error stays, because the host names it when a save fails.
bool CFileWriter::Fail() {
	const int reason = errno;
	gm->Warning(0, "File '%s' can't be written: %s", path.c_str(), std::strerror(reason));
	Abandon();
	errno = reason;
	return false;
}

bool CFileWriter::Write(const void* data, size_t size) {
	return file && (size == 0 || std::fwrite(data, 1, size, file) == size || Fail());
}

bool CFileWriter::Print(const char* fmt, ...) {
	if (!file) {
		return false;
	}
	va_list arguments;
	va_start(arguments, fmt);
	int written;
	{
		CLocaleScope locale;
		written = std::vfprintf(file, fmt, arguments);
	}
	va_end(arguments);
	return written >= 0 || Fail();
}

bool CFileWriter::Close() {
	if (!file) {
		return false;
	}
	bool closed = std::fclose(file) == 0;
	file = nullptr;
	if (!closed || std::rename(temporary.c_str(), path.c_str()) != 0) {
		Fail();
		std::remove(temporary.c_str());
		return false;
	}
	return true;
}

void CFileWriter::Abandon() {
	if (file) {
		std::fclose(file);
		std::remove(temporary.c_str());
		file = nullptr;
	}
}
