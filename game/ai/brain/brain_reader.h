// Reads the data of a brain file, any byte of which may be wrong. Nothing behind the end is read, and no count is
// believed for which the bytes left can't suffice.
#pragma once

#include <cmath>
#include <cstring>
#include <type_traits>

#include "game/core/owned_text.h"
#include "game/core/tagged_array.h"

class CTAIBrain;
struct TAITerm;

// Every operation returns false when the data is invalid.
class CBrainReader {
public:
	// The records refer to those of the brain.
	CBrainReader(const CTAIBrain& brain, const char* data, i32 size) : m_Brain(brain), m_pData(data), m_nBytesLeft(size) {}

	bool ReadTag(std::string_view tag);
	// Reads a number, or a record that has the same form in the file and in memory. Floats must be finite.
	template <class T>
	bool Read(T& value) {
		static_assert(std::is_trivially_copyable_v<T>);
		if (!ReadBytes(&value, sizeof value)) {
			return false;
		}
		if constexpr (std::is_floating_point_v<T>) {
			return std::isfinite(value);
		}
		return true;
	}
	template <class T, class... More>
	bool Read(T& value, More&... more) {
		return Read(value) && Read(more...);
	}
	bool ReadText(COwnedText& text, i32 length);
	bool ReadText(COwnedText& text); // preceded by its length
	bool ReadTerm(TAITerm& term);

	// Makes that many objects. Each of them takes at least the given number of bytes in the file.
	template <class T>
	bool Allocate(TTaggedArray<T>& array, i64 count, i32 leastSize) {
		return count >= 0 && count <= m_nBytesLeft / leastSize && array.Allocate(i32(count), TAG_AI);
	}
	// The same, and copies them from the file.
	template <class T>
	bool ReadArray(TTaggedArray<T>& array, i32 count) {
		static_assert(std::is_trivially_copyable_v<T>);
		return Allocate(array, count, sizeof(T)) && ReadBytes(array.begin(), size_t(count) * sizeof(T));
	}

	const CTAIBrain& GetBrain() const { return m_Brain; }

	// Lives while a node reads its children: trees that are too deep are refused before the stack ends.
	class Nesting {
	public:
		explicit Nesting(CBrainReader& reader) : m_nDepth(reader.m_nDepth) { m_nDepth++; }
		~Nesting() { m_nDepth--; }
		Nesting(const Nesting&) = delete;

		bool IsAllowed() const {
			static constexpr i32 DEEPEST = 64;
			return m_nDepth <= DEEPEST;
		}

	private:
		i32& m_nDepth;
	};

private:
	bool ReadBytes(void* out, size_t size);

	const CTAIBrain& m_Brain;
	const char* m_pData;
	i32 m_nBytesLeft;
	i32 m_nDepth = 0;
};
