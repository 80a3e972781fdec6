// Fills objects from texts of keywords and values.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "game/core/text/struct_field.h"

// A class that is to be read derives from this and names its fields:
//
//     std::vector<TStructField> GetTemplate() override {
//         return {MakeField("mass", m_fMass, REQUIRED), MakeField("name", m_Name)};
//     }
//     CStructParser* ElementAt(i32 index) override { return this + index; }
//
// A text holds keywords with their values in any order, each at most once: numbers, words, "texts", blocks in braces for
// nested objects, and arrays of such blocks as "keyword [count] { {...} {...} }". Comments are // and /* */, even inside
// quotes. When a template has a single field, its keyword may be left out.
//
// This class reads effects (effects.mesf), item kinds (items.imgr), surfaces (*.phs), physics objects and systems (*.cph,
// *.psy), force fields and storms (forcefield.cfg, stormsettings.cfg), and the weapon parameters (*.prm) of the quick
// actions. Other files are read by CScript, which doesn't know /* */.
class CStructParser {
public:
	enum ErrorCode : i32 {
		UnknowKeyWord,
		KeyWordWithoutStructValue,
		KeyWordWithoutIntegerValue,
		KeyWordWithoutFloatValue,
		KeyWordWithoutDoubleValue,
		KeyWordWithoutCharValue,
		KeyWordWithoutBoolValue,
		OpenBracedNotFound,
		CloseBracedNotFound,
		UselessCloseBraced,
		BadString,
		BadArrayCount,
		CantAllocMemory,
		BadBoolValue,
		BadArrayItemName,
		IncompleteString,
		FieldAlreadyLoaded,
		NecessaryFieldNotLoaded,
		ArrayCountGreatRealBlocksCount,
		AnyTextAfterArrayBlocks,
		CustomError,
	};
	class CParserError;

	virtual ~CStructParser() = default;

	// Called when the object's block has been read, after the nested objects have been told.
	virtual void OnParsed() {}
	virtual std::vector<TStructField> GetTemplate() = 0;
	// The object that many places behind this one in an array of its class.
	virtual CStructParser* ElementAt(i32 index) = 0;

	// Reads a whole text. Throws CParserError at the first mistake; the values read before it stay.
	void Parse(const char* text);
	// The same for a block of a text that Parse has prepared.
	void ParseBlock(std::string_view text);

	static const char* GetErrorName(i32 code);
	[[noreturn]] static void ThrowCustomError(const char* text);
};

// What went wrong, and at which word or text.
class CStructParser::CParserError {
public:
	CParserError(ErrorCode code, std::string_view detail) : code(code), detail(detail) {}

	const char* GetName() const { return GetErrorName(code); }
	const char* GetDetail() const { return detail.c_str(); }

	ErrorCode code;
	std::string detail;
};
