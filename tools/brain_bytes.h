// The bytes of a brain file, and records that are counted as they are added.
#pragma once

#include <string>

#include "engine/types.h"

class Bytes : public std::string {
public:
	template <class... Values>
	Bytes& Add(const Values&... values) {
		(append(reinterpret_cast<const char*>(&values), sizeof values), ...);
		return *this;
	}
	Bytes& AddTag(const char* tag) {
		append(tag);
		return *this;
	}
	Bytes& AddBytes(const std::string& bytes) {
		append(bytes);
		return *this;
	}
	Bytes& AddText(const std::string& text) { return Add(i32(text.size())).AddBytes(text); }
	Bytes& AddShortText(const std::string& text) { return Add(u8(text.size())).AddBytes(text); }
};

struct Records {
	Bytes bytes;
	i32 count = 0;

	Bytes& Next() {
		count++;
		return bytes;
	}
};
