#include "game/core/text/text_file.h"

#include <algorithm>

#include "engine/file_system.h"
#include "engine/game_import.h"
#include "game/core/tagged_memory.h"

void TextDeleter::operator()(char* text) const {
	TaggedDelete(text);
}

TextPtr LoadTextFile(const char* name, i32 tag, i32* length) {
	FileHandle file = gm->pFS->Open(name, "rb");
	if (!file) {
		return nullptr;
	}
	i32 size = std::max(gm->pFS->Length(file), 0);
	TextPtr text(static_cast<char*>(TaggedNew(size_t(size) + 1, tag)));
	if (text) {
		size = std::clamp(gm->pFS->Read(text.get(), size, file), 0, size);
		text.get()[size] = 0;
	} else {
		gm->Error(1, "There is no memory for the file \"%s\"", name);
	}
	gm->pFS->Close(&file);
	if (length) {
		*length = text ? size : 0;
	}
	return text;
}

bool IsFileMissing(const char* name) {
	static constexpr i32 ANYWHERE = 3;
	return !gm->pFS->Exists(name, ANYWHERE);
}
