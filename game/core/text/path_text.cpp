#include "game/core/text/path_text.h"

#include <algorithm>
#include <string_view>

#include "engine/paths.h"
#include "engine/text.h"
#include "game/core/text/rotating_buffers.h"

static size_t FileNameStart(std::string_view path) {
	return path.find_last_of("/\\") + 1; // npos + 1 is 0 for a name without a slash
}

const char* PathFileName(const char* path) {
	return path + FileNameStart(path);
}

void NormalizePath(char* path) {
	char* end = path;
	for (const char* from = PathToSlashes(path); *from; from++) {
		if (*from != '/' || end == path || end[-1] != '/') {
			*end++ = LowerCase(*from);
		}
	}
	if (std::find(path, end, '.') != end) {
		while (end[-1] == ' ') {
			end--;
		}
	}
	*end = 0;
}

const char* PathSlashCopy(const char* path) {
	static RotatingBuffers<char, 4, 520> buffers;
	auto& buffer = buffers.Next();
	CopyText(buffer, path);
	return PathToSlashes(buffer);
}

const char* StripExtension(const char* name) {
	static RotatingBuffers<char, 4, 520> buffers;
	std::string_view text = name ? name : "";
	size_t dot = text.rfind('.');
	if (dot != text.npos && dot > 0 && dot >= FileNameStart(text)) {
		text = text.substr(0, dot);
	}
	auto& buffer = buffers.Next();
	CopyText(buffer, text);
	return buffer;
}
