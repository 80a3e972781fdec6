#include "game/clients/notices.h"

#include <string>

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "game/core/text/encodings.h"

static constexpr i32 PLAYERS = 2;

// The text comes from outside and its placeholders may not match the words, so it must not be used as a format.
static std::string Fill(const char* text, std::initializer_list<const char*> words) {
	std::string filled;
	const char* const* word = words.begin();
	for (; *text; text++) {
		if (text[0] != '%' || !text[1]) {
			filled += *text;
			continue;
		}
		text++;
		if (*text == '%') {
			filled += '%';
		} else if (word != words.end()) {
			filled += *word++;
		}
	}
	return filled;
}

void PrintNotice(const char* key, std::initializer_list<const char*> words) {
	i32 kind = TEXT_ENTRY;
	ITextDatabase* texts = gm->GetTextDatabase();
	if (texts->HasEntry(key, &kind)) {
		gm->PrintNotice(PLAYERS, "%s", Fill(WideToMultiByte(texts->GetText(key, &kind)), words).c_str());
	}
}
