#include "game/ai/brain/behavior_command.h"

#include "engine/game_import.h"
#include "engine/number_text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/squads/tai_master.h"

f32 GetSquadVariable(const CTAIMaster& master, const TAIVariable& variable) {
	return master.m_nSeniorFriend == -1 ? variable.value : master.m_Friends[master.m_nSeniorFriend].m_pActor->GetVariable(variable);
}

namespace {
class CommandText {
public:
	// False when there is no room. Then nothing is added, because a truncated command could mean something else.
	bool Add(std::string_view text) {
		if (m_nLength + text.size() >= sizeof m_Text) {
			return false;
		}
		memcpy(m_Text + m_nLength, text.data(), text.size());
		m_nLength += text.size();
		m_Text[m_nLength] = 0;
		return true;
	}
	void Clear() { m_Text[m_nLength = 0] = 0; }
	const char* Text() const { return m_Text; }

private:
	char m_Text[512];
	size_t m_nLength = 0;
};
} // namespace

static bool AddValue(CommandText& out, const CTAIMaster& master, const TAIVariable& variable) {
	char value[FLOAT_TEXT_SIZE];
	const char* end = WriteFloat(value, GetSquadVariable(master, variable));
	return out.Add({value, size_t(end - value)});
}

// Null when the text is correct, otherwise a description of the mistake.
static const char* Expand(std::string_view text, CommandText& out, const CTAIMaster& master) {
	while (!text.empty()) {
		const size_t plain = std::min(text.find_first_of("{}"), text.size());
		if (!out.Add(text.substr(0, plain))) {
			return "Incorrect behavior command";
		}
		text.remove_prefix(plain);
		if (text.empty()) {
			break;
		}
		const size_t end = text.find_first_of("{}", 1);
		if (text[0] == '}' || (end != text.npos && text[end] == '{')) {
			return "Incorrect behavior command";
		}
		if (end == text.npos) {
			return "Unclosed braced in behavior command";
		}
		char name[128] = {};
		const TAIVariable* variable = nullptr;
		if (end - 1 < sizeof name) {
			text.copy(name, end - 1, 1);
			variable = g_pAIManager->m_Brain.FindVariable(name);
		}
		if (!variable) {
			return "Incorrect variable name in behavior command";
		}
		if (!AddValue(out, master, *variable)) {
			return "Incorrect behavior command";
		}
		text.remove_prefix(end + 1);
	}
	return nullptr;
}

const char* ParseBehaviorCommand(const TAIBehaviorCommand& command, const CTAIMaster& master) {
	static CommandText parsed;
	parsed.Clear();
	if (const char* fault = Expand(command.text.Text(), parsed, master)) {
		gm->DPrintf("%s", fault);
		return command.text.Text();
	}
	return parsed.Text();
}
