#include "game/core/text/quoted_text.h"

std::string QuoteForScript(std::string_view text) {
	std::string literal = "\"";
	for (char c : text) {
		switch (c) {
		case '\n': literal += "\\n"; break;
		case '\r': literal += "\\r"; break;
		case '\0': literal += "\\000"; break;
		case '"':
		case '\\': literal += '\\'; [[fallthrough]];
		default: literal += c;
		}
	}
	return literal + '"';
}
