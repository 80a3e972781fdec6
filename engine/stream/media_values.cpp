// The values of the stream, each preceded by its type tag.
#include <cstring>
#include <utility>

#include "engine/client_records.h"
#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/memory_manager.h"
#include "engine/stream/media.h"
#include "engine/stream/media_tags.h"

void CMedia::ArchiveParts(std::initializer_list<Part> parts) {
	for (Part part : parts) {
		if (failed) {
			return;
		}
		part(*this);
	}
}

void CMedia::ArchiveLaterParts(std::initializer_list<Part> parts) {
	for (Part part : parts) {
		const bool isOver = !saving && !m_NextTag && BytesLeft() == 0;
		if (failed || isOver) {
			return;
		}
		part(*this);
	}
}

void CMedia::Forget(std::function<void()> forget) {
	if (saving) {
		m_Unsaved.push_back(std::move(forget));
	} else {
		forget();
	}
}

void CMedia::ForgetUnsaved() {
	for (const std::function<void()>& forget : m_Unsaved) {
		forget();
	}
	m_Unsaved.clear();
}

void CMedia::Archive(bool& value) {
	// A damaged file may hold any byte, but a bool must be 0 or 1.
	u8 byte = value;
	ArchiveValue(MEDIA_BOOL, &byte, 1);
	value = byte != 0;
}

// Nearly everything in a save is a number that lies in the buffer as a whole. Anything else takes the long way.
template <class Number>
void CMedia::ArchiveNumber(u32 tag, Number& value) {
	struct __attribute__((packed)) {
		u32 tag;
		Number value;
	} stored = {tag, value};
	if (!failed && !m_NextTag && m_nPosition + sizeof stored < (saving ? m_nCapacity : m_nFilled)) {
		u8* place = m_pBuffer + m_nPosition;
		saving ? std::memcpy(place, &stored, sizeof stored) : std::memcpy(&stored, place, sizeof stored);
		if (stored.tag == tag) {
			value = stored.value;
			m_nPosition += sizeof stored;
			return;
		}
	}
	ArchiveValue(tag, &value, sizeof value);
}

void CMedia::Archive(char& value) {
	ArchiveNumber(MEDIA_CHAR, value);
}

void CMedia::Archive(u8& value) {
	ArchiveNumber(MEDIA_U8, value);
}

void CMedia::Archive(i16& value) {
	ArchiveNumber(MEDIA_I16, value);
}

void CMedia::Archive(u16& value) {
	ArchiveNumber(MEDIA_U16, value);
}

void CMedia::Archive(i32& value) {
	ArchiveNumber(MEDIA_I32, value);
}

void CMedia::Archive(u32& value) {
	ArchiveNumber(MEDIA_U32, value);
}

void CMedia::ArchiveLong(i32& value) {
	ArchiveNumber(MEDIA_LONG, value);
}

void CMedia::Archive(f32& value) {
	ArchiveNumber(MEDIA_F32, value);
}

void CMedia::Archive(f64& value) {
	ArchiveNumber(MEDIA_F64, value);
}

void CMedia::ArchiveUnsigned(i32& value) {
	ArchiveNumber(MEDIA_U32, value);
}

void CMedia::ArchiveSigned(u32& value) {
	ArchiveNumber(MEDIA_I32, value);
}

void CMedia::ArchiveUnsignedRows(std::span<i32> values) {
	for (i32& value : values) {
		if (failed || (!saving && PeekTag() != MEDIA_U32)) {
			return;
		}
		ArchiveUnsigned(value);
	}
}

bool CMedia::Require(bool inRange, const char* what) {
	if (!saving && !failed && !inRange) {
		failed = true;
		if (!m_bTolerant) {
			gm->DPrintf("CMedia::Archive : corrupted file (bad %s)", what);
			gm->Printf("CMedia::Archive : corrupted file (bad %s)", what);
		}
	}
	return !failed;
}

void CMedia::Archive(QVec3& vector) {
	if (CheckIntegrity(MEDIA_VECTOR)) {
		Archive(vector.x);
		Archive(vector.y);
		Archive(vector.z);
	}
}

void CMedia::Archive(QEuler& angles) {
	if (CheckIntegrity(MEDIA_EULER)) {
		Archive(angles.elevation);
		Archive(angles.heading);
		Archive(angles.roll);
	}
}

void CMedia::Archive(f32 (&quaternion)[4]) {
	if (CheckIntegrity(MEDIA_QUATERNION)) {
		// In the file w comes first.
		for (i32 i : {3, 0, 1, 2}) {
			Archive(quaternion[i]);
		}
	}
}

void CMedia::Archive(BBox& box) {
	if (CheckIntegrity(MEDIA_BOX)) {
		Archive(box.min);
		Archive(box.max);
	}
}

void CMedia::Archive(QVec3 (&axes)[3]) {
	for (QVec3& axis : axes) {
		Archive(axis);
	}
}

void CMedia::ArchiveMatrix4x4(QMatrix4& matrix) {
	for (auto& row : matrix.m) {
		for (f32& value : row) {
			Archive(value);
		}
	}
}

void CMedia::Archive(TAnimChannelState& channel) {
	u8 spare = 0;
	for (u8* flag : {&channel.finished, &channel.one, &channel.changed, &spare}) {
		ArchiveValue(MEDIA_BOOL, flag, 1);
	}
	Archive(channel.poseMode);
	Archive(channel.flags);
	Archive(channel.animation);
	Archive(channel.frame);
	Archive(channel.startTime);
	Archive(channel.blendAnimation);
	Archive(channel.blendFrame);
	Archive(channel.blendStart);
	Archive(channel.blendWeight);
	Archive(channel.speed);
	Archive(channel.origin);
	Archive(channel.motion);
	Archive(channel.frameMotion);
	Archive(channel.played);
}

void CMedia::Archive(CEntityState& state) {
	Archive(state.dwNumber);
	ArchiveUnsigned(state.nClient);
	Archive(state.dwSelfNumber);
	ArchiveUnsigned(state.nModel);
	ArchiveUnsigned(state.nLoopSound);
	ArchiveSigned(state.dwFlags);
	ArchiveSigned(state.dwRenderFlags);
	ArchiveUnsigned(state.room);
	Archive(state.origin);
	Archive(state.angles);
	for (i32 i = 0; i < 2; i++) {
		ArchiveUnsigned(state.nBoneController[i]);
		Archive(state.aBoneController[i]);
	}
	Archive(state.channels[0]);
	Archive(state.channels[1]);
	Archive(state.localBox);
	ArchiveSigned(state.dwAttachedItems);
}

void CMedia::Archive(UserCmd& command) {
	ArchiveSigned(command.buttons);
	Archive(command.yaw);
	Archive(command.pitch);
	Archive(command.forward);
	Archive(command.seconds);
	Archive(command.side);
	Archive(command.up);
	Archive(command.word);
}

void CMedia::ArchiveArgument(CEventVar& value, bool emptyAsText) {
	i16 type = static_cast<i16>(value.type);
	Archive(type);
	if (failed) {
		return;
	}
	switch (type) {
	case EVT_VECTOR: {
		QVec3 vector = value.GetVector();
		Archive(vector);
		if (!saving && !failed) {
			value.SetVector(vector);
		}
		break;
	}
	case EVT_INTEGER: {
		u32 integer = static_cast<u32>(value.GetInt());
		Archive(integer);
		if (!saving && !failed) {
			value.SetInt(static_cast<i32>(integer));
		}
		break;
	}
	case EVT_FLOAT: {
		f32 number = value.GetFloat();
		Archive(number);
		if (!saving && !failed) {
			value.SetFloat(number);
		}
		break;
	}
	default: {
		if (type != EVT_STRING && !emptyAsText) {
			break;
		}
		char* text = saving ? const_cast<char*>(value.GetStringOrNull()) : nullptr;
		ArchiveString(text);
		if (!saving && !failed) {
			value.SetString(text);
			im->Free(text);
		}
		break;
	}
	}
}

void CMedia::Archive(CVarsContainer& values) {
	if (!CheckIntegrity(MEDIA_ARGUMENTS)) {
		return;
	}
	u32 count = saving ? values.count : 0;
	Archive(count);
	for (u32 i = 0; i < count && !failed; i++) {
		if (saving) {
			ArchiveArgument(values.values[i], true);
			continue;
		}
		CEventVar value;
		ArchiveArgument(value, true);
		if (!failed) {
			values.Add(value);
		}
	}
}
