#include "game/core/crc32.h"

#include <array>

static constexpr std::array<u32, 256> crcTable = [] {
	std::array<u32, 256> table{};
	for (u32 i = 0; i < 256; i++) {
		u32 value = i;
		for (i32 bit = 0; bit < 8; bit++) {
			value = value >> 1 ^ (value & 1 ? 0xEDB88320 : 0);
		}
		table[i] = value;
	}
	return table;
}();

void CCrc32::InitTable() {
	table = crcTable.data();
}

bool CCrc32::Update(const void* data, i32 length, u32& crcRegister) const {
	if (!table) {
		return false;
	}
	const u8* bytes = static_cast<const u8*>(data);
	u32 crc = crcRegister;
	for (i32 i = 0; i < length; i++) {
		crc = table[(crc ^ bytes[i]) & 0xFF] ^ crc >> 8;
	}
	crcRegister = crc;
	return true;
}
