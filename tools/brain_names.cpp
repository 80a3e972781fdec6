#include "tools/brain_names.h"

#include <algorithm>

// --- Lines

f32 BrainLines::NumberWithin(const char* what, i32 low, i32 high) {
	const f64 number = Number(what);
	Require(number >= low && number <= high, std::string(what) + " should be from " + std::to_string(low) + " to " + std::to_string(high));
	return f32(number);
}

f32 BrainLines::NumberFrom(const char* what, i32 low) {
	const f64 number = Number(what);
	Require(number >= low, std::string(what) + " should be at least " + std::to_string(low));
	return f32(number);
}

i32 BrainLines::WholeNumber(const char* what, i32 low, i32 high) {
	return m_bChecked ? Integer(what, low, high) : i32(Number(what));
}

// --- Names

void BrainNames::Give(const BrainLines& lines, const std::string& kind, const std::string& name, i32 number) {
	static constexpr size_t LONGEST = 255;
	lines.Require(!name.empty() && name.size() <= LONGEST, "a name should have 1 to 255 characters");
	lines.Require(m_bAllKnown || !m_Numbers.count(kind + " " + name), "there is already a " + kind + " \"" + name + "\"");
	Set(kind, name, number);
}

i32 BrainNames::Find(const TextLines& lines, const std::string& kind, const std::string& name) const {
	const auto found = m_Numbers.find(kind + " " + name);
	if (found != m_Numbers.end()) {
		return found->second;
	}
	if (m_bAllKnown) {
		lines.Fail("there is no " + kind + " \"" + name + "\"");
	}
	return 0;
}

// --- Contents

bool BrainNames::FitsBudget(const BrainContent& content, i32& nodesLeft, bool& isAboutFriend) const {
	nodesLeft -= content.nodes;
	isAboutFriend |= content.isAboutFriend;
	return nodesLeft >= 0 && std::all_of(content.others.begin(), content.others.end(), [&](const std::string& other) {
			   const auto found = m_Contents.find(other);
			   return found == m_Contents.end() || FitsBudget(found->second, nodesLeft, isAboutFriend);
		   });
}

static constexpr i32 MOST_NODES = 4096; // as in the game

bool BrainNames::IsBounded(const BrainContent& content) const {
	i32 nodesLeft = MOST_NODES;
	bool isAboutFriend = false;
	return FitsBudget(content, nodesLeft, isAboutFriend);
}

bool BrainNames::IsAboutFriend(const BrainContent& content) const {
	i32 nodesLeft = MOST_NODES;
	bool isAboutFriend = false;
	return FitsBudget(content, nodesLeft, isAboutFriend) && isAboutFriend;
}
