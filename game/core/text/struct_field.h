// The rows by which a class describes itself to CStructParser.
#pragma once

#include <memory>

#include "game/core/tagged_memory.h"

class CStructParser;

enum class StructFieldType : u8 {
	Loaded, // set by the parser once a field has been read
	Struct,
	Integer,
	Float,
	Double,
	Text,
	Character,
	Array,
	ShortString,
	Bool,
	Unsigned,
	VariantArray,
	Variant, // a kind of element of the variant array with the same name
};

// Makes that many objects and returns the first, or null without memory. Count 0 makes one object.
using StructFactory = CStructParser* (*)(i32 count, i32 memoryTag);

struct TStructField {
	const char* name;
	StructFieldType type;
	bool required = false;
	void* destination = nullptr;
	i32 parameter = 0;               // capacity of a text, or memory tag of an array
	i32* count = nullptr;            // receives the size of an array
	StructFactory factory = nullptr; // makes the objects of an array or a variant
	const char* variantKeyword = nullptr;
	// Stores an object at its index in an array, under its real class.
	void (*store)(void* destination, i32 index, CStructParser* object) = nullptr;
};

inline constexpr bool REQUIRED = true;

inline TStructField MakeField(const char* name, i32& value, bool required = false) {
	return {name, StructFieldType::Integer, required, &value};
}
inline TStructField MakeField(const char* name, u32& value, bool required = false) {
	return {name, StructFieldType::Unsigned, required, &value};
}
inline TStructField MakeField(const char* name, f32& value, bool required = false) {
	return {name, StructFieldType::Float, required, &value};
}
inline TStructField MakeField(const char* name, f64& value, bool required = false) {
	return {name, StructFieldType::Double, required, &value};
}
inline TStructField MakeField(const char* name, char& value, bool required = false) {
	return {name, StructFieldType::Character, required, &value};
}
inline TStructField MakeField(const char* name, bool& value, bool required = false) {
	return {name, StructFieldType::Bool, required, &value};
}
inline TStructField MakeField(const char* name, TShortString& value, bool required = false) {
	return {name, StructFieldType::ShortString, required, &value};
}
template <size_t size>
TStructField MakeField(const char* name, char (&value)[size], bool required = false) {
	return {name, StructFieldType::Text, required, value, i32(size)};
}
inline TStructField MakeField(const char* name, CStructParser& value, bool required = false) {
	return {name, StructFieldType::Struct, required, &value};
}

// Objects that lie side by side in memory.
template <class T>
CStructParser* MakeStructs(i32 count, i32 memoryTag) {
	size_t number = count > 0 ? size_t(count) : 1;
	T* first = static_cast<T*>(TaggedNew(sizeof(T) * number, memoryTag));
	if (first) {
		std::uninitialized_value_construct_n(first, number);
	}
	return first;
}

template <class T>
void FreeStructs(T*& first, i32& count) {
	std::destroy_n(first, first ? count : 0);
	TaggedDelete(first);
	first = nullptr;
	count = 0;
}

// An array of objects of one class. The owner frees it with FreeStructs, also after an error.
template <class T>
TStructField MakeArrayField(const char* name, T*& first, i32& count, i32 memoryTag, bool required = false) {
	return {name,
	        StructFieldType::Array,
	        required,
	        &first,
	        memoryTag,
	        &count,
	        MakeStructs<T>,
	        nullptr,
	        [](void* destination, i32, CStructParser* object) { *static_cast<T**>(destination) = static_cast<T*>(object); }};
}

// An array of pointers to objects of several classes, each with a row of MakeVariant. The owner deletes the objects with
// DeleteObject and the array with TaggedDelete. After an error some of the pointers are null.
template <class T>
TStructField MakeVariantArrayField(const char* name, T**& elements, i32& count, i32 memoryTag, bool required = false) {
	return {
		name,
		StructFieldType::VariantArray,
		required,
		&elements,
		memoryTag,
		&count,
		nullptr,
		nullptr,
		[](void* destination, i32 index, CStructParser* object) { (*static_cast<T***>(destination))[index] = static_cast<T*>(object); }};
}
inline TStructField MakeVariant(const char* arrayName, const char* keyword, StructFactory factory) {
	return {arrayName, StructFieldType::Variant, false, nullptr, 0, nullptr, factory, keyword};
}
template <class T>
TStructField MakeVariant(const char* arrayName, const char* keyword) {
	return MakeVariant(arrayName, keyword, MakeStructs<T>);
}
