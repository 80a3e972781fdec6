#include "game/ai/brain/brain_reader.h"

#include "game/ai/brain/params/tai_params.h"
#include "game/ai/brain/tai_brain.h"

bool CBrainReader::ReadBytes(void* out, size_t size) {
	if (size > size_t(m_nBytesLeft)) {
		return false;
	}
	if (size > 0) {
		memcpy(out, m_pData, size);
	}
	m_pData += size;
	m_nBytesLeft -= i32(size);
	return true;
}

bool CBrainReader::ReadTag(std::string_view tag) {
	if (tag.size() > size_t(m_nBytesLeft) || memcmp(m_pData, tag.data(), tag.size()) != 0) {
		return false;
	}
	m_pData += tag.size();
	m_nBytesLeft -= i32(tag.size());
	return true;
}

bool CBrainReader::ReadText(COwnedText& text, i32 length) {
	if (length < 0 || length > m_nBytesLeft || !text.Set({m_pData, size_t(length)}, TAG_AI)) {
		return false;
	}
	m_pData += length;
	m_nBytesLeft -= length;
	return true;
}

bool CBrainReader::ReadText(COwnedText& text) {
	i32 length;
	return Read(length) && ReadText(text, length);
}

bool CBrainReader::ReadTerm(TAITerm& term) {
	return Read(term.row, term.argument, term.scale, term.offset) &&
	       ValidateTerm(term.row, term.argument, m_Brain.m_Variables.GetCount(), m_Brain.m_MonsterTypes.GetCount());
}
