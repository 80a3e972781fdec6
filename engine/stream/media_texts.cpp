// Texts and blocks of the stream. A length in the file is accepted only when that many bytes are left.
#include <algorithm>
#include <cstring>
#include <string>

#include "engine/game_import.h"
#include "engine/memory_manager.h"
#include "engine/stream/media.h"
#include "engine/stream/media_tags.h"

namespace {

constexpr u32 NULL_TEXT = 0xFFFFFFFF;

// For texts without a memory tag of their own.
constexpr i32 STREAM_TEXTS = 1;

} // namespace

void CMedia::ArchiveShortText(u32 tag, i32& length, char* text, u32 capacity) {
	if (!CheckIntegrity(tag)) {
		return;
	}
	u32 stored = saving ? std::clamp<i32>(length, 0, capacity - 1) : 0;
	Archive(stored);
	if (failed) {
		return;
	}
	if (saving) {
		ArchiveRaw(text, stored);
		return;
	}
	if (stored >= capacity) {
		static const char s_TooLong[] = "CMedia::Archive : too long string! can't read the save file";
		Fail(s_TooLong);
		if (!m_bTolerant) {
			gm->Error(1, s_TooLong);
		}
		return;
	}
	char loaded[sizeof TPathString::text];
	ArchiveRaw(loaded, stored);
	if (!failed) {
		length = static_cast<i32>(strnlen(loaded, stored));
		std::memcpy(text, loaded, length);
		text[length] = '\0';
	}
}

void CMedia::Archive(TShortString& text) {
	ArchiveShortText(MEDIA_SHORT_STRING, text.length, text.text, sizeof text.text);
}

void CMedia::Archive(TPathString& text) {
	ArchiveShortText(MEDIA_PATH_STRING, text.length, text.text, sizeof text.text);
}

void CMedia::Mark(const char* name) {
	TShortString expected;
	expected.length = static_cast<i32>(strnlen(name, sizeof expected.text - 1));
	std::memcpy(expected.text, name, expected.length);
	if (saving) {
		Archive(expected);
		return;
	}
	TShortString found;
	Archive(found);
	if (failed || std::strcmp(found.text, expected.text) == 0) {
		return;
	}
	if (m_bTolerant) {
		failed = true;
		return;
	}
	// Reading continues. If more than the name is different, the next type tag will show it.
	static const char s_Format[] = "CMedia::Mark : corrupted file (mark '%s' instead of '%s')";
	gm->DPrintf(s_Format, found.text, expected.text);
	gm->Printf(s_Format, found.text, expected.text);
	gm->Error(1, s_Format, found.text, expected.text);
}

void CMedia::ArchiveRaw(void* data, u32 size) {
	ArchiveValue(MEDIA_RAW, data, size);
}

char* CMedia::LoadBlock(u64 size, size_t terminator, i32 memoryTag) {
	if (size > BytesLeft()) {
		Fail("CMedia::Archive : too long string! can't read the save file");
		return nullptr;
	}
	char* block = static_cast<char*>(im->Alloc(size + terminator, memoryTag));
	if (!block) {
		Fail("CMedia::Archive : no memory for a text of the save file");
		return nullptr;
	}
	ArchiveRaw(block, static_cast<u32>(size));
	if (failed) {
		im->Free(block);
		return nullptr;
	}
	std::memset(block + size, 0, terminator);
	return block;
}

void CMedia::ArchiveString(char*& text) {
	if (!CheckIntegrity(MEDIA_STRING)) {
		return;
	}
	u32 length = saving && text ? static_cast<u32>(std::strlen(text)) : NULL_TEXT;
	Archive(length);
	if (failed) {
		return;
	}
	if (saving) {
		if (text) {
			ArchiveRaw(text, length);
		}
		return;
	}
	char* loaded = length == NULL_TEXT ? nullptr : LoadBlock(length, 1, STREAM_TEXTS);
	if (!failed) {
		text = loaded;
	}
}

void CMedia::ArchiveString(char* buffer, u32 capacity) {
	if (saving) {
		ArchiveString(buffer);
		return;
	}
	u32 length = NULL_TEXT;
	if (!CheckIntegrity(MEDIA_STRING)) {
		return;
	}
	Archive(length);
	if (failed || length == NULL_TEXT || !CheckIntegrity(MEDIA_RAW)) {
		return;
	}
	if (length > BytesLeft()) {
		Fail("CMedia::Archive : too long string! can't read the save file");
		return;
	}
	const u32 kept = capacity > 0 ? std::min(length, capacity - 1) : 0;
	if (!Take(buffer, kept) || !Take(nullptr, length - kept)) {
		Fail("Archiving fails (no space?)");
	}
	if (capacity > 0) {
		buffer[kept] = '\0';
	}
}

void CMedia::ArchiveWideString(char16_t*& text) {
	if (!CheckIntegrity(MEDIA_WIDE_STRING)) {
		return;
	}
	u32 length = saving && text ? static_cast<u32>(std::char_traits<char16_t>::length(text)) : NULL_TEXT;
	Archive(length);
	if (failed) {
		return;
	}
	if (saving) {
		if (text) {
			ArchiveRaw(text, length * 2);
		}
		return;
	}
	char* loaded = length == NULL_TEXT ? nullptr : LoadBlock(u64(length) * 2, 2, STREAM_TEXTS);
	if (!failed) {
		text = reinterpret_cast<char16_t*>(loaded);
	}
}

// Older saves hold some of these texts as short ones. Those have a block of bytes also when they are empty.
void CMedia::ArchiveBuffer(i32 memoryTag, char*& text) {
	const bool isShort = !saving && !failed && PeekTag() == MEDIA_SHORT_STRING;
	if (!CheckIntegrity(isShort ? MEDIA_SHORT_STRING : MEDIA_BUFFER)) {
		return;
	}
	u32 length = saving && text ? static_cast<u32>(std::strlen(text)) : 0;
	Archive(length);
	if (failed) {
		return;
	}
	if (saving) {
		if (length > 0) {
			ArchiveRaw(text, length);
		}
		return;
	}
	char* loaded = length == 0 && !isShort ? nullptr : LoadBlock(length, 1, memoryTag);
	if (!failed) {
		im->Free(text);
		text = loaded;
	}
}

void CMedia::ArchiveRawVariant(void*& block, u32 size, i32 memoryTag) {
	if (saving) {
		ArchiveValue(MEDIA_RAW_VARIANT, block, size);
		return;
	}
	if (!CheckIntegrity(MEDIA_RAW_VARIANT)) {
		return;
	}
	void* loaded = size <= BytesLeft() ? im->Alloc(size, memoryTag) : nullptr;
	if (!loaded || !Take(loaded, size)) {
		im->Free(loaded);
		Fail("Archiving fails (no space?)");
		return;
	}
	block = loaded;
}
