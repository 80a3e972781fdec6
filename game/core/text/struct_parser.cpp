#include "game/core/text/struct_parser.h"

#include <algorithm>
#include <cstring>
#include <limits>

#include "engine/number_text.h"
#include "engine/text.h"
#include "game/core/text/text_tools.h"

using CParserError = CStructParser::CParserError;
using enum CStructParser::ErrorCode;
using ErrorCode = CStructParser::ErrorCode;

static constexpr const char* errorNames[] = {
	"UnknowKeyWord",
	"KeyWordWithoutStructValue",
	"KeyWordWithoutIntegerValue",
	"KeyWordWithoutFloatValue",
	"KeyWordWithoutDoubleValue",
	"KeyWordWithoutCharValue",
	"KeyWordWithoutBoolValue",
	"OpenBracedNotFound",
	"CloseBracedNotFound",
	"UselessCloseBraced",
	"BadString",
	"BadArrayCount",
	"CantAllocMemory",
	"BadBoolValue",
	"BadArrayItemName",
	"IncompleteString",
	"FieldAlreadyLoaded",
	"NecessaryFieldNotLoaded",
	"ArrayCountGreatRealBlocksCount",
	"AnyTextAfterArrayBlocks",
	"CustomError",
};
static_assert(std::size(errorNames) == CustomError + 1);

const char* CStructParser::GetErrorName(i32 code) {
	bool isKnown = code >= 0 && code < i32(std::size(errorNames));
	return isKnown ? errorNames[code] : "StructParser unknown error";
}

void CStructParser::ThrowCustomError(const char* text) {
	throw CParserError(CustomError, text);
}

// --- Preparing the text: words with single spaces between them, and quoted texts unchanged

// Replaces each comment by a space, even inside quotes.
static std::string CutComments(std::string_view source) {
	std::string out;
	out.reserve(source.size() + 1);
	for (size_t at = 0; at < source.size();) {
		std::string_view rest = source.substr(at);
		if (rest.starts_with("//") || rest.starts_with("/*")) {
			bool isLine = rest[1] == '/';
			size_t end = isLine ? rest.find('\n') : rest.find("*/", 2);
			out += ' ';
			at = end == rest.npos ? source.size() : at + end + (isLine ? 0 : 2);
		} else {
			out += source[at++];
		}
	}
	return out;
}

static std::string PrepareText(const char* source) {
	std::string text = CutComments(source) + ' ';
	std::string out;
	out.reserve(text.size());
	for (size_t at = 0; at < text.size();) {
		char c = text[at];
		if (c == '"') {
			size_t end = text.find('"', at + 1);
			if (end == text.npos) {
				throw CParserError(IncompleteString, "<prepare string process>");
			}
			out.append(text, at, end + 1 - at);
			at = end + 1;
			continue;
		}
		// Characters beyond ASCII are negative here and count as blanks.
		if (i8(c) > ' ') {
			out += c;
		} else if (out.empty() || out.back() != ' ') {
			out += ' ';
		}
		at++;
	}
	return out;
}

// --- Reading a prepared text

struct BlockReader {
	std::string_view text;
	size_t at = 0;

	std::string_view Rest() const { return text.substr(at); }
	void SkipSpaces() { at = std::min(text.find_first_not_of(' ', at), text.size()); }
	// The text up to the next space; empty at the end.
	std::string_view Word();
	std::string_view PeekWord() { return BlockReader(*this).Word(); }
	std::string_view Quoted();
	// The text up to the brace that closes the present block. Moves behind the brace.
	std::string_view Block();
	// The number of elements in an array. Moves behind its opening brace.
	i32 ReadArrayCount();

private:
	i32 CountBlocks();
	void SkipQuoted();
};

std::string_view BlockReader::Word() {
	SkipSpaces();
	size_t start = at;
	at = std::min(text.find(' ', at), text.size());
	return text.substr(start, at - start);
}

std::string_view BlockReader::Quoted() {
	SkipSpaces();
	size_t end = Rest().starts_with('"') ? text.find('"', at + 1) : text.npos;
	if (end == text.npos) {
		throw CParserError(BadString, Rest());
	}
	std::string_view value = text.substr(at + 1, end - at - 1);
	at = end + 1;
	return value;
}

// Moves from an opening quote to behind the closing one, or to the end of the text.
void BlockReader::SkipQuoted() {
	size_t end = text.find('"', at + 1);
	at = end == text.npos ? text.size() : end + 1;
}

std::string_view BlockReader::Block() {
	size_t start = at;
	i32 depth = 0;
	while (true) {
		at = text.find_first_of("{}\"", at);
		if (at == text.npos) {
			throw CParserError(CloseBracedNotFound, text.substr(start));
		}
		char c = text[at];
		if (c == '}' && depth-- == 0) {
			return text.substr(start, at++ - start);
		}
		depth += c == '{';
		if (c == '"') {
			SkipQuoted();
		} else {
			at++;
		}
	}
}

// --- Numbers

struct Digits {
	u64 value = 0; // at most 2 to the power of 32
	bool negative = false;
	bool whole = false; // the word holds nothing else
};

// "h1F" is hexadecimal, "b101" binary; either letter alone is 0.
static Digits ReadDigits(std::string_view word) {
	u32 base = 10;
	if (word.starts_with('h') || word.starts_with('H')) {
		base = 16;
	} else if (word.starts_with('b') || word.starts_with('B')) {
		base = 2;
	}
	Digits digits;
	if (base != 10) {
		word.remove_prefix(1);
		digits.whole = word.empty();
	}
	if (word.starts_with('-') || word.starts_with('+')) {
		digits.negative = word[0] == '-';
		word.remove_prefix(1);
	}
	for (char c : word) {
		char lower = LowerCase(c);
		u32 digit = c >= '0' && c <= '9' ? u32(c - '0') : lower >= 'a' && lower <= 'f' ? u32(lower - 'a' + 10) : base;
		digits.whole = digit < base;
		if (!digits.whole) {
			break;
		}
		digits.value = std::min(digits.value * base + digit, u64(1) << 32);
	}
	return digits;
}

static i32 ToInteger(std::string_view word, ErrorCode error) {
	Digits digits = ReadDigits(word);
	if (!digits.whole) {
		throw CParserError(error, word.empty() ? "<null>" : word);
	}
	i64 value = digits.negative ? -i64(digits.value) : i64(digits.value);
	return i32(std::clamp<i64>(value, std::numeric_limits<i32>::min(), std::numeric_limits<i32>::max()));
}

static u32 ToUnsigned(std::string_view word) {
	Digits digits = ReadDigits(word);
	if (!digits.whole) {
		throw CParserError(KeyWordWithoutIntegerValue, word);
	}
	if (digits.value > std::numeric_limits<u32>::max()) {
		return std::numeric_limits<u32>::max();
	}
	return digits.negative ? 0 - u32(digits.value) : u32(digits.value);
}

static f64 ToFloat(std::string_view word, ErrorCode error) {
	std::string number(word);
	const char* end;
	f64 value = ParseDouble(number.c_str(), &end);
	if (*end) {
		throw CParserError(error, word);
	}
	return value;
}

// --- Arrays

i32 BlockReader::ReadArrayCount() {
	std::string_view word = PeekWord();
	if (word == "{") {
		Word();
		return BlockReader(*this).CountBlocks();
	}
	i32 count = ToInteger(Word(), BadArrayCount);
	if (count < 0) {
		throw CParserError(BadArrayCount, word);
	}
	std::string_view brace = Word();
	if (brace != "{") {
		throw CParserError(OpenBracedNotFound, brace);
	}
	return count;
}

// Called behind the array's opening brace; reads up to its closing one.
i32 BlockReader::CountBlocks() {
	size_t start = at;
	i32 count = 0;
	for (i32 depth = 1; depth > 0;) {
		SkipSpaces();
		if (Rest().starts_with('"')) {
			SkipQuoted();
			continue;
		}
		std::string_view word = Word();
		if (word.empty()) {
			throw CParserError(BadArrayCount, "{" + std::string(text.substr(start)));
		}
		if (word == "{") {
			count += ++depth == 2;
		} else if (word == "}") {
			depth--;
		}
	}
	return count;
}

// --- Fields

// Reads one block into the fields of its object.
class FieldLoader {
public:
	FieldLoader(std::string_view text, std::vector<TStructField>& fields) : reader{text}, fields(fields) {}

	void ParseFields();

private:
	TStructField* Find(std::string_view keyword);
	const TStructField& FindVariant(const TStructField& array, std::string_view keyword);
	std::string_view ValueWord(ErrorCode missing);
	void Read(TStructField& field);
	void ReadStruct(const TStructField& field);
	bool ReadBool();
	i32 BeginArray(const TStructField& field);
	std::string_view ElementWord(const TStructField& field, i32 count, i32 index);
	void EndArray();
	void ReadArray(const TStructField& field);
	void ReadVariantArray(const TStructField& field);

	BlockReader reader;
	std::vector<TStructField>& fields;
};

void FieldLoader::ParseFields() {
	while (true) {
		std::string_view word = reader.PeekWord();
		if (word.empty()) {
			break;
		}
		TStructField* field = Find(word);
		if (field) {
			reader.Word();
		} else if (fields.size() == 1) {
			field = &fields[0]; // its keyword may be left out
		} else {
			throw CParserError(UnknowKeyWord, word);
		}
		if (field->type == StructFieldType::Loaded) {
			throw CParserError(FieldAlreadyLoaded, word);
		}
		Read(*field);
		field->type = StructFieldType::Loaded;
	}
	for (const TStructField& field : fields) {
		if (field.required && field.type != StructFieldType::Loaded) {
			throw CParserError(NecessaryFieldNotLoaded, field.name);
		}
	}
}

TStructField* FieldLoader::Find(std::string_view keyword) {
	for (TStructField& field : fields) {
		if (field.type != StructFieldType::Variant && keyword == field.name) {
			return &field;
		}
	}
	return nullptr;
}

const TStructField& FieldLoader::FindVariant(const TStructField& array, std::string_view keyword) {
	for (const TStructField& field : fields) {
		if (field.type == StructFieldType::Variant && std::strcmp(field.name, array.name) == 0 && keyword == field.variantKeyword) {
			return field;
		}
	}
	throw CParserError(BadArrayItemName, keyword);
}

std::string_view FieldLoader::ValueWord(ErrorCode missing) {
	std::string_view word = reader.Word();
	if (word.empty()) {
		throw CParserError(missing, reader.text);
	}
	return word;
}

template <class T>
static T& As(const TStructField& field) {
	return *static_cast<T*>(field.destination);
}

void FieldLoader::Read(TStructField& field) {
	using enum StructFieldType;
	switch (field.type) {
	case Struct: ReadStruct(field); break;
	case Integer: As<i32>(field) = ToInteger(ValueWord(KeyWordWithoutIntegerValue), KeyWordWithoutIntegerValue); break;
	case Unsigned: As<u32>(field) = ToUnsigned(ValueWord(KeyWordWithoutIntegerValue)); break;
	case Float: As<f32>(field) = f32(ToFloat(ValueWord(KeyWordWithoutFloatValue), KeyWordWithoutFloatValue)); break;
	case Double: As<f64>(field) = ToFloat(ValueWord(KeyWordWithoutDoubleValue), KeyWordWithoutDoubleValue); break;
	case Character: As<char>(field) = ValueWord(KeyWordWithoutCharValue)[0]; break;
	case Bool: As<bool>(field) = ReadBool(); break;
	case Text: CopyText(&As<char>(field), size_t(field.parameter), reader.Quoted()); break;
	case ShortString: SetText(As<TShortString>(field), reader.Quoted()); break;
	case Array: ReadArray(field); break;
	case VariantArray: ReadVariantArray(field); break;
	case Variant:
	case Loaded: throw CParserError(UnknowKeyWord, reader.text);
	}
}

void FieldLoader::ReadStruct(const TStructField& field) {
	std::string_view brace = ValueWord(KeyWordWithoutStructValue);
	if (brace != "{") {
		throw CParserError(OpenBracedNotFound, brace);
	}
	As<CStructParser>(field).ParseBlock(reader.Block());
}

bool FieldLoader::ReadBool() {
	std::string_view word = ValueWord(KeyWordWithoutBoolValue);
	if (word != "true" && word != "false") {
		throw CParserError(BadBoolValue, reader.text);
	}
	return word == "true";
}

// The number of elements, limited to what the text can really hold.
i32 FieldLoader::BeginArray(const TStructField& field) {
	i32 count = reader.ReadArrayCount();
	if (size_t(count) > reader.Rest().size()) {
		throw CParserError(ArrayCountGreatRealBlocksCount, MakeText("%s %d", field.name, count).text);
	}
	return count;
}

// The word that an element begins with.
std::string_view FieldLoader::ElementWord(const TStructField& field, i32 count, i32 index) {
	std::string_view word = reader.Word();
	if (word.empty()) {
		throw CParserError(OpenBracedNotFound, MakeText("%s %d, %d block", field.name, count, index + 1).text);
	}
	if (word == "}") {
		throw CParserError(ArrayCountGreatRealBlocksCount, MakeText("%s %d", field.name, count).text);
	}
	return word;
}

void FieldLoader::EndArray() {
	std::string_view left = reader.Block();
	if (left.size() > 1) {
		throw CParserError(AnyTextAfterArrayBlocks, left.substr(0, 255));
	}
}

void FieldLoader::ReadArray(const TStructField& field) {
	i32 count = BeginArray(field);
	CStructParser* first = nullptr;
	*field.count = 0;
	field.store(field.destination, 0, nullptr);
	if (count > 0) {
		first = field.factory(count, field.parameter);
		if (!first) {
			throw CParserError(CantAllocMemory, field.name);
		}
		field.store(field.destination, 0, first);
		*field.count = count;
	}
	for (i32 i = 0; i < count; i++) {
		std::string_view brace = ElementWord(field, count, i);
		if (brace != "{") {
			throw CParserError(OpenBracedNotFound, brace);
		}
		first->ElementAt(i)->ParseBlock(reader.Block());
	}
	EndArray();
}

void FieldLoader::ReadVariantArray(const TStructField& field) {
	i32 count = BeginArray(field);
	void*& elements = As<void*>(field);
	elements = nullptr;
	*field.count = 0;
	if (count > 0) {
		size_t size = sizeof(void*) * size_t(count);
		elements = TaggedNew(size, field.parameter);
		if (!elements) {
			throw CParserError(CantAllocMemory, field.name);
		}
		std::memset(elements, 0, size);
		*field.count = count;
	}
	for (i32 i = 0; i < count; i++) {
		const TStructField& variant = FindVariant(field, ElementWord(field, count, i));
		std::string_view brace = reader.Word();
		if (brace != "{") {
			throw CParserError(OpenBracedNotFound, brace);
		}
		std::string_view block = reader.Block();
		CStructParser* element = variant.factory(0, field.parameter);
		if (!element) {
			throw CParserError(CantAllocMemory, field.name);
		}
		field.store(field.destination, i, element);
		element->ParseBlock(block);
	}
	EndArray();
}

void CStructParser::ParseBlock(std::string_view text) {
	std::vector<TStructField> fields = GetTemplate();
	FieldLoader(text, fields).ParseFields();
	OnParsed();
}

void CStructParser::Parse(const char* text) {
	std::string prepared = PrepareText(text);
	ParseBlock(prepared);
}
