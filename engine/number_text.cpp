#include "engine/number_text.h"

#include <charconv>
#include <cstdlib>
#include <cstring>
#include <limits>

#include "engine/text.h"

namespace {

bool IsDigit(char c) {
	return c >= '0' && c <= '9';
}

// Skips blanks and a sign. The number must follow directly, because from_chars would also accept a second sign, "inf" and
// "nan".
const char* SkipToNumber(const char* text, bool& negative) {
	while (*text == ' ' || (*text >= '\t' && *text <= '\r')) {
		text++;
	}
	negative = *text == '-';
	return *text == '-' || *text == '+' ? text + 1 : text;
}

} // namespace

i32 ParseInt(const char* text, const char** end) {
	bool negative;
	const char* at = SkipToNumber(text, negative);
	if (end) {
		*end = text;
	}
	if (!IsDigit(*at)) {
		return 0;
	}
	i64 value = 0;
	for (; IsDigit(*at); at++) {
		if (value <= std::numeric_limits<i32>::max()) {
			value = value * 10 + (*at - '0');
		}
	}
	if (end) {
		*end = at;
	}
	if (negative) {
		value = -value;
	}
	if (value > std::numeric_limits<i32>::max()) {
		return std::numeric_limits<i32>::max();
	}
	return value < std::numeric_limits<i32>::min() ? std::numeric_limits<i32>::min() : static_cast<i32>(value);
}

f32 ParseFloat(const char* text, const char** end) {
	return static_cast<f32>(ParseDouble(text, end));
}

f64 ParseDouble(const char* text, const char** end) {
	bool negative;
	const char* at = SkipToNumber(text, negative);
	if (end) {
		*end = text;
	}
	if (!IsDigit(*at) && !(*at == '.' && IsDigit(at[1]))) {
		return 0;
	}
	f64 value = 0;
	const std::from_chars_result result = std::from_chars(at, at + std::strlen(at), value);
	if (result.ec == std::errc::result_out_of_range) {
		// Only the C library tells whether the number was too large or too small.
		CLocaleScope locale;
		value = std::strtod(at, nullptr);
	}
	if (end) {
		*end = result.ptr;
	}
	return negative ? -value : value;
}

i32 FloatToInt(f64 value) {
	if (value != value) {
		return 0;
	}
	if (value >= 2147483648.0) {
		return std::numeric_limits<i32>::max();
	}
	return value < -2147483648.0 ? std::numeric_limits<i32>::min() : static_cast<i32>(value);
}

char* WriteFloat(char* out, f32 value) {
	const std::to_chars_result result = std::to_chars(out, out + FLOAT_TEXT_SIZE - 1, static_cast<f64>(value), std::chars_format::fixed, 6);
	*result.ptr = '\0';
	return result.ptr;
}
