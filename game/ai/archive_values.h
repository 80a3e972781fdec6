// Archives several values of one type, one after the other. The tag in the file tells whether a whole number is signed
// there, which may differ from the variable.
#pragma once

#include "engine/stream/media.h"

template <class... Values>
void ArchiveEach(CMedia& media, Values&... values) {
	(media.Archive(values), ...);
}

inline void ArchiveAsUnsigned(CMedia& media, i32& value) {
	media.ArchiveUnsigned(value);
}
inline void ArchiveAsUnsigned(CMedia& media, u32& value) {
	media.Archive(value);
}
template <class Enum>
requires std::is_enum_v<Enum>
void ArchiveAsUnsigned(CMedia& media, Enum& value) {
	media.ArchiveUnsigned(value);
}
template <class... Values>
void ArchiveEachUnsigned(CMedia& media, Values&... values) {
	(ArchiveAsUnsigned(media, values), ...);
}

template <class... Values>
void ArchiveEachSigned(CMedia& media, Values&... values) {
	(media.ArchiveSigned(values), ...);
}
