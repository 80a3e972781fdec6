#include "engine/stream/media.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <string>

#include "engine/game_import.h"
#include "engine/memory_manager.h"
#include "engine/paths.h"
#include "engine/save_folder.h"
#include "engine/stream/media_tags.h"

namespace {

// Usually large enough for a whole save, which is then written at once.
constexpr u32 FULL_BUFFER = 50 * 1024 * 1024;
constexpr u32 SMALL_BUFFER = 256;

} // namespace

CMedia::CMedia(bool tolerant) : m_bTolerant(tolerant) {}

CMedia::~CMedia() {
	Close();
}

bool CMedia::OpenForWrite(const char* name, const char* extension) {
	return Open(name, extension, true, FULL_BUFFER);
}

bool CMedia::OpenForRead(const char* name, const char* extension, bool smallBuffer) {
	return Open(name, extension, false, smallBuffer ? SMALL_BUFFER : FULL_BUFFER);
}

bool CMedia::Open(const char* name, const char* extension, bool write, u32 bufferSize) {
	Close();
	m_sPath = SaveFolderChoice("saves/") + name;
	const std::string file = m_sPath + "." + extension;
	const int mode = write ? O_WRONLY | O_CREAT | O_TRUNC : O_RDONLY;
	m_nFile = open(GamePath(file.c_str(), write).c_str(), mode | O_CLOEXEC, 0666);
	struct stat info;
	if (m_nFile < 0 || fstat(m_nFile, &info) != 0 || (!write && !S_ISREG(info.st_mode))) {
		Close();
		return false;
	}
	m_pBuffer = static_cast<u8*>(im->Alloc(bufferSize, TAG_PERMANENT));
	if (!m_pBuffer) {
		Close();
		return false;
	}
	m_nCapacity = bufferSize;
	m_nUnread = write ? 0 : info.st_size;
	m_NextTag.reset();
	saving = write;
	failed = false;
	return true;
}

void CMedia::Close() {
	if (m_nFile >= 0) {
		if (saving && m_pBuffer) {
			Write();
		}
		// On a full disk, the error may only be reported here.
		if (close(m_nFile) != 0 && saving && !failed) {
			Fail("Archiving fails (no space?)");
		}
		m_nFile = -1;
	}
	if (m_pBuffer) {
		im->Free(m_pBuffer);
		m_pBuffer = nullptr;
	}
	m_nPosition = m_nCapacity = m_nFilled = 0;
	m_nUnread = 0;
}

void CMedia::Fail(const char* message) {
	failed = true;
	if (!m_bTolerant) {
		gm->DPrintf("%s", message);
	}
}

void CMedia::Write() {
	if (!failed) {
		WriteToFile(m_pBuffer, m_nPosition);
	}
	m_nPosition = 0;
}

void CMedia::WriteToFile(const void* data, u32 size) {
	const char* at = static_cast<const char*>(data);
	while (size > 0) {
		const ssize_t written = write(m_nFile, at, size);
		if (written < 0 && errno == EINTR) {
			continue;
		}
		if (written <= 0) {
			Fail("Archiving fails (no space?)");
			return;
		}
		at += written;
		size -= static_cast<u32>(written);
	}
}

void CMedia::Read() {
	m_nPosition = m_nFilled = 0;
	const u32 wanted = static_cast<u32>(std::min<u64>(m_nCapacity, m_nUnread));
	while (m_nFilled < wanted) {
		const ssize_t got = read(m_nFile, m_pBuffer + m_nFilled, wanted - m_nFilled);
		if (got < 0 && errno == EINTR) {
			continue;
		}
		if (got <= 0) {
			m_nUnread = m_nFilled; // the file has become shorter, or can't be read
			break;
		}
		m_nFilled += static_cast<u32>(got);
	}
	m_nUnread -= m_nFilled;
}

void CMedia::Put(const void* data, u32 size) {
	if (static_cast<u64>(m_nPosition) + size >= m_nCapacity) {
		Write();
	}
	if (failed || size == 0) {
		return;
	}
	if (size >= m_nCapacity) {
		WriteToFile(data, size);
		return;
	}
	std::memcpy(m_pBuffer + m_nPosition, data, size);
	m_nPosition += size;
}

u64 CMedia::BytesLeft() const {
	return m_nUnread + m_nFilled - m_nPosition;
}

bool CMedia::Take(void* data, u32 size) {
	u8* out = static_cast<u8*>(data);
	while (size > 0 && BytesLeft() >= size) {
		if (m_nPosition == m_nFilled) {
			Read();
			continue;
		}
		const u32 part = std::min(size, m_nFilled - m_nPosition);
		if (out) {
			std::memcpy(out, m_pBuffer + m_nPosition, part);
			out += part;
		}
		m_nPosition += part;
		size -= part;
	}
	if (size > 0 && !m_bTolerant) {
		gm->DPrintf("Archiving fails (Loading::EOF?)");
	}
	return size == 0;
}

u32 CMedia::PeekTag() {
	if (!m_NextTag) {
		u32 tag = MEDIA_MISSING;
		if (!Take(&tag, sizeof tag)) {
			Fail("Archiving fails (no space?)");
		}
		m_NextTag = tag;
	}
	return *m_NextTag;
}

bool CMedia::CheckIntegrity(u32 tag) {
	if (failed) {
		return false;
	}
	if (saving) {
		Put(&tag, sizeof tag);
		return !failed;
	}
	const u32 found = PeekTag();
	m_NextTag.reset();
	if (found != tag) {
		failed = true;
		if (!m_bTolerant) {
			static const char s_Format[] = "CMedia::CheckIntegrity : corrupted file (tag %d instead of %d)";
			gm->DPrintf(s_Format, found, tag);
			gm->Printf(s_Format, found, tag);
		}
	}
	return !failed;
}

void CMedia::ArchiveValue(u32 tag, void* value, u32 size) {
	if (!CheckIntegrity(tag)) {
		return;
	}
	if (saving) {
		Put(value, size);
	} else if (!Take(value, size)) {
		Fail("Archiving fails (no space?)");
	}
}
