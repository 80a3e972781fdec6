// The type tags in the files of the save stream.
#pragma once

#include "engine/types.h"

enum MediaTag : u32 {
	MEDIA_BOOL = 0,
	MEDIA_CHAR = 1,
	MEDIA_U8 = 2,
	MEDIA_I16 = 3,
	MEDIA_U16 = 4,
	MEDIA_I32 = 5,
	MEDIA_U32 = 6,
	MEDIA_LONG = 7,
	MEDIA_F32 = 8,
	MEDIA_F64 = 9,
	MEDIA_SHORT_STRING = 10,
	MEDIA_PATH_STRING = 11,
	MEDIA_VECTOR = 12,
	MEDIA_EULER = 13,
	MEDIA_QUATERNION = 14,
	MEDIA_BOX = 15,
	MEDIA_STRING = 16,
	MEDIA_WIDE_STRING = 17,
	MEDIA_EVENT = 18,
	MEDIA_ARGUMENTS = 19,
	MEDIA_RAW = 20,
	MEDIA_RAW_VARIANT = 21,
	MEDIA_BUFFER = 22,
	MEDIA_MISSING = 23, // no value has this tag; it stands for the end of the file
};
