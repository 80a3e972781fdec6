// The stream that saves and loads the game.
#pragma once

#include <functional>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "engine/types.h"

class CEvent;
struct CEntityState;
struct CEventVar;
struct CVarsContainer;
struct TAnimChannelState;
struct UserCmd;

// Every persistent class has one Archive operation for both directions: each call here writes the value when saving, and
// reads it back into the same variable when loading. A type tag precedes each value, so that a file with a different layout
// is noticed at the first wrong value.
//
// This is why older saves no longer load once a class saves a value more or less, or values in another order or of another
// type. Save only what the game can't work out again. Only a table may get more rows without harm, see ArchiveUnsignedRows, and
// the file more parts at its end, see ArchiveLaterParts.
//
// Once `failed` is set, nothing more is written, read or allocated, and variables keep their values. Code that loads a list
// must stop then, and the code that opened the stream must test `failed` after Close.
class CMedia {
public:
	// A tolerant stream fails silently; a strict one reports why.
	explicit CMedia(bool tolerant);
	~CMedia();
	CMedia(const CMedia&) = delete;
	CMedia& operator=(const CMedia&) = delete;

	// The name is relative to the folder of saved games. False when the file can't be opened.
	bool OpenForWrite(const char* name, const char* extension);
	// The small buffer is for a quick look at the beginning of a file.
	bool OpenForRead(const char* name, const char* extension, bool smallBuffer = false);
	void Close();

	bool saving = false;
	bool failed = false;
	// The file's path without its extension, for other files beside it.
	const std::string& GetPath() const { return m_sPath; }

	// Runs the parts of a save in this order, and stops when one fails.
	using Part = void (*)(CMedia& media);
	void ArchiveParts(std::initializer_list<Part> parts);
	// The same at the end of the file, for parts that older saves don't have: loading stops where the file ends.
	void ArchiveLaterParts(std::initializer_list<Part> parts);

	// What the file doesn't hold, a loaded object forgets at once. The saved one must not change while it is written: it forgets the same
	// in ForgetUnsaved, so that both games go on alike.
	void Forget(std::function<void()> forget);
	void ForgetUnsaved();

	// Writes a name, or compares it with the one in the file.
	void Mark(const char* name);

	void Archive(bool& value);
	void Archive(char& value);
	void Archive(u8& value);
	void Archive(i16& value);
	void Archive(u16& value);
	void Archive(i32& value);
	void Archive(u32& value);
	void Archive(f32& value);
	void Archive(f64& value);
	// A value that is a "long" in the file, where that has 4 bytes.
	void ArchiveLong(i32& value);
	// For values whose tag in the file has the other sign than the variable.
	void ArchiveUnsigned(i32& value);
	void ArchiveSigned(u32& value);
	// An enumeration, as the whole number behind it.
	template <class Enum>
	requires std::is_enum_v<Enum>
	void Archive(Enum& value) {
		auto number = std::underlying_type_t<Enum>(value);
		Archive(number);
		value = Enum(number);
	}
	template <class Enum>
	requires std::is_enum_v<Enum>
	void ArchiveUnsigned(Enum& value) {
		i32 number = i32(value);
		ArchiveUnsigned(number);
		value = Enum(number);
	}
	// One value for each row of a table that may still grow. When the file was saved with fewer rows, the last values stay
	// unchanged. The next value in the stream must have another type, because that marks the end.
	void ArchiveUnsignedRows(std::span<i32> values);
	// Call this after each value that has a limited range. When a loaded value is out of range, the stream fails, with a
	// message that names it. Returns whether the stream is still good.
	bool Require(bool inRange, const char* what);

	void Archive(TShortString& text);
	void Archive(TPathString& text);
	void Archive(QVec3& vector);
	void Archive(QEuler& angles);
	void Archive(f32 (&quaternion)[4]); // x, y, z, w
	void Archive(BBox& box);
	void Archive(QVec3 (&axes)[3]);
	void ArchiveMatrix4x4(QMatrix4& matrix);

	void Archive(TAnimChannelState& channel);
	void Archive(CEntityState& state);
	void Archive(UserCmd& command);
	// Loading adds to the values that the container has already.
	void Archive(CVarsContainer& values);
	// Loading takes a new event from the pool, or gives null when all are in use. Only the module has this operation.
	void Archive(CEvent*& event);

	// A text in the caller's buffer. When loading, the part that doesn't fit is dropped, and a saved null text leaves the
	// buffer unchanged.
	void ArchiveString(char* buffer, u32 capacity);
	// A text in memory of its own. Loading allocates it, or gives null. Free it with IMemoryManager::Free.
	void ArchiveString(char*& text);
	void ArchiveWideString(char16_t*& text);
	// The same in memory of the given tag. Loading replaces the old text, and an empty text becomes null.
	void ArchiveBuffer(i32 memoryTag, char*& text);
	// A fixed number of bytes.
	void ArchiveRaw(void* data, u32 size);
	void ArchiveRawVariant(void*& block, u32 size, i32 memoryTag);

private:
	bool Open(const char* name, const char* extension, bool write, u32 bufferSize);
	void Write(); // writes the buffer to the file
	void WriteToFile(const void* data, u32 size);
	void Read(); // fills the buffer from the file
	void Put(const void* data, u32 size);
	// False when fewer bytes are left; then nothing is taken. Without a destination the bytes are skipped.
	bool Take(void* data, u32 size);
	u32 PeekTag();
	bool CheckIntegrity(u32 tag);
	void ArchiveValue(u32 tag, void* value, u32 size);
	template <class Number>
	void ArchiveNumber(u32 tag, Number& value);
	void ArchiveShortText(u32 tag, i32& length, char* text, u32 capacity);
	// One argument of an event. An empty value is saved as nothing, or as an empty text.
	void ArchiveArgument(CEventVar& value, bool emptyAsText);
	// Loads that many bytes into a new block, followed by zeros. Null when that fails.
	char* LoadBlock(u64 size, size_t terminator, i32 memoryTag);
	void Fail(const char* message);
	u64 BytesLeft() const;

	u8* m_pBuffer = nullptr;
	u32 m_nPosition = 0; // saving: bytes not yet written; loading: next byte to take
	u32 m_nCapacity = 0;
	u32 m_nFilled = 0;            // loading: bytes of the file in the buffer
	u64 m_nUnread = 0;            // loading: bytes of the file not yet in the buffer
	std::optional<u32> m_NextTag; // loading: a tag that has been read, but not used yet
	bool m_bTolerant;
	int m_nFile = -1;
	std::string m_sPath;
	std::vector<std::function<void()>> m_Unsaved; // what the saved objects are to forget
};
