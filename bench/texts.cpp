// Reading settings files: CScript word by word, beside std::istringstream; and CStructParser.
#include <chrono>
#include <cstdio>
#include <sstream>

#include "game/core/text/struct_parser.h"
#include "game/core/text/tokenizer.h"
#include "tests/support/test_host.h"

template <class Work>
static void Measure(const char* what, size_t bytes, Work work) {
	f64 best = 1e9;
	size_t result = 0;
	for (i32 round = 0; round < 10; round++) {
		auto start = std::chrono::steady_clock::now();
		result = work();
		best = std::min(best, std::chrono::duration<f64, std::milli>(std::chrono::steady_clock::now() - start).count());
	}
	std::printf("%-34s %8.2f ms for %.2f MB (%zu)\n", what, best, f64(bytes) / 1e6, result);
}

class Item : public CStructParser {
public:
	TShortString name;
	QVec3 origin;

	std::vector<TStructField> GetTemplate() override {
		return {MakeField("name", name), MakeField("x", origin.x), MakeField("y", origin.y), MakeField("z", origin.z)};
	}
	CStructParser* ElementAt(i32 index) override { return this + index; }
};

class ItemList : public CStructParser {
public:
	Item* items = nullptr;
	i32 count = 0;

	~ItemList() { FreeStructs(items, count); }
	std::vector<TStructField> GetTemplate() override { return {MakeArrayField("items", items, count, TAG_LEVEL)}; }
	CStructParser* ElementAt(i32 index) override { return this + index; }
};

int main() {
	TestHost test;
	std::string settings, structs = "items {\n";
	while (settings.size() < 1'000'000) {
		settings += "entity_type 'door' // opens slowly\r\n\torigin 1000.5 -20 3.25 angles 0 90 0 speed 150\n";
	}
	while (structs.size() < 1'000'000) {
		structs += "{ name \"box\" x 1000.5 y -20 z 3.25 } // one of many\n";
	}
	structs += "}";

	Measure("CScript, all tokens", settings.size(), [&] {
		CScript script;
		script.LoadMemory(settings.data(), i32(settings.size()));
		char token[128];
		size_t count = 0;
		for (script.GetToken(token); *token; script.GetToken(token)) {
			count++;
		}
		return count;
	});
	Measure("CScript, search of a missing word", settings.size(), [&] {
		CScript script;
		script.LoadMemory(settings.data(), i32(settings.size()));
		return size_t(script.FindKeyword("missing", true));
	});
	Measure("std::istringstream, all words", settings.size(), [&] {
		std::istringstream stream(settings);
		std::string word;
		size_t count = 0;
		while (stream >> word) {
			count++;
		}
		return count;
	});
	Measure("CStructParser, an array of blocks", structs.size(), [&] {
		ItemList list;
		list.Parse(structs.c_str());
		return size_t(list.count);
	});
}
