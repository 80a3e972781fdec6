// The stream that saves and loads the game.
#pragma once

#include <initializer_list>
#include <optional>
#include <span>
#include <string>

#include "engine/types.h"

class CEvent;
struct CEntityState;
struct CEventVar;
struct CVarsContainer;
struct TAnimChannelState;
struct UserCmd;

// Every persistent class has one Archive operation for both directions: each call here writes the
// value when saving, and reads it back into the same variable when loading. A type tag stands before
// each value, so that a file whose layout has drifted is noticed at the first wrong value.
//
// Adding, removing or moving a saved value, or changing its type, therefore ends all older saves: they no longer load. Do
// it only for a value that the game can't work out again. Only a table that may grow survives a new row, see
// ArchiveUnsignedRows.
//
// Once `failed` is set, nothing more is written, read or allocated, and variables keep what they
// held. Whoever loads a list stops at it; whoever opened the stream tests it after Close.
class CMedia {
public:
	// A tolerant stream fails in silence; a strict one says why.
	explicit CMedia(bool tolerant);
	~CMedia();
	CMedia(const CMedia&) = delete;
	CMedia& operator=(const CMedia&) = delete;

	// Names are relative to the folder of saved games. False when the file can't be opened.
	bool OpenForWrite(const char* name, const char* extension);
	// The small buffer serves a quick look at a file's beginning.
	bool OpenForRead(const char* name, const char* extension, bool smallBuffer = false);
	void Close();

	bool saving = false;
	bool failed = false;
	// The file without its extension, for files that lie beside it.
	const std::string& GetPath() const { return m_sPath; }

	// Runs the parts of a save in their order, up to one that fails.
	using Part = void (*)(CMedia& media);
	void ArchiveParts(std::initializer_list<Part> parts);

	// Writes a name, or compares the one that stands here with it.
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
	// A value that is a "long" in the file, which has 4 bytes there.
	void ArchiveLong(i32& value);
	// The tag in the file doesn't always follow the sign of the variable.
	void ArchiveUnsigned(i32& value);
	void ArchiveSigned(u32& value);
	// One value for each row of a table that may still grow. A save from before the last rows were added leaves their values
	// alone. The next value in the stream must have another type: it marks the end.
	void ArchiveUnsignedRows(std::span<i32> values);
	// To be asked after a value that has a range: a loaded one outside of it fails the stream, with a
	// message that names it. Answers whether the stream is still good.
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
	// Loading appends to the container.
	void Archive(CVarsContainer& values);
	// Loading takes a new event from the pool, or gives null when all are in use. Only the module has
	// this form.
	void Archive(CEvent*& event);

	// A text in the caller's buffer. What doesn't fit when loading is dropped; a null text that was
	// saved leaves the buffer alone.
	void ArchiveString(char* buffer, u32 capacity);
	// A text of its own: loading allocates it, to be freed with IMemoryManager::Free, or gives null.
	void ArchiveString(char*& text);
	void ArchiveWideString(char16_t*& text);
	// The same in a memory tag of the caller's, in place of the text that was there; an empty one becomes null.
	void ArchiveBuffer(i32 memoryTag, char*& text);
	// Bytes whose number both sides know.
	void ArchiveRaw(void* data, u32 size);
	void ArchiveRawVariant(void*& block, u32 size, i32 memoryTag);

private:
	bool Open(const char* name, const char* extension, bool write, u32 bufferSize);
	void Write(); // empties the buffer into the file
	void WriteToFile(const void* data, u32 size);
	void Read(); // fills the buffer from the file
	void Put(const void* data, u32 size);
	// False when the file has fewer bytes; nothing is taken then. Without a place for them, the bytes
	// are skipped.
	bool Take(void* data, u32 size);
	u32 PeekTag();
	bool CheckIntegrity(u32 tag);
	void ArchiveValue(u32 tag, void* value, u32 size);
	void ArchiveShortText(u32 tag, i32& length, char* text, u32 capacity);
	// One event argument. The empty value is saved as nothing, or as an empty text.
	void ArchiveArgument(CEventVar& value, bool emptyAsText);
	// Loads so many bytes into a new block with zeros behind them; null when that fails.
	char* LoadBlock(u64 size, size_t terminator, i32 memoryTag);
	void Fail(const char* message);
	u64 BytesLeft() const;

	u8* m_pBuffer = nullptr;
	u32 m_nPosition = 0; // saving: bytes not yet written; loading: next byte to take
	u32 m_nCapacity = 0;
	u32 m_nFilled = 0;            // loading: bytes of the file in the buffer
	u64 m_nUnread = 0;            // loading: bytes of the file not yet in the buffer
	std::optional<u32> m_NextTag; // loading: a tag that was looked at but not used up
	bool m_bTolerant;
	int m_nFile = -1;
	std::string m_sPath;
};
