// A value on its way from the module to a script.
#pragma once

#include <concepts>
#include <new>
#include <string>
#include <string_view>

#include "game/scripting/lua/lua_object.h"

class CLuaValue;

// How a record is copied into a userdata, which then owns the copy.
struct LuaRecordType {
	i32 classId;
	size_t size;
	void (*copy)(void* to, const void* from);
	void (*destroy)(void* record); // null when nothing needs to be destroyed
};

template <class T>
inline constexpr LuaRecordType RECORD_TYPE = {
	LuaClassId<T>,
	sizeof(T),
	[](void* to, const void* from) { new (to) T(*static_cast<const T*>(from)); },
	std::is_trivially_destructible_v<T> ? nullptr : static_cast<void (*)(void*)>([](void* record) { static_cast<T*>(record)->~T(); }),
};

// Made from anything that can be given to scripts: numbers, booleans, texts, script values, entities and other objects by
// pointer (a null pointer becomes nil), parts of objects (see ViewOf), and records such as QVec3 by value. It refers to its
// source, so use it only for the length of a call.
class LuaArgument {
public:
	enum Kind : u8 { NIL, BOOLEAN, NUMBER, TEXT, VALUE, OBJECT, RECORD };

	LuaArgument(std::nullptr_t = nullptr) : kind(NIL), number(0) {}
	LuaArgument(std::same_as<bool> auto value) : kind(BOOLEAN), boolean(value) {}
	template <class T>
	requires((std::is_arithmetic_v<T> || std::is_enum_v<T>)&&!std::same_as<T, bool>) LuaArgument(T value)
		: kind(NUMBER), number(f64(value)) {}
	LuaArgument(std::string_view value) : kind(value.data() ? TEXT : NIL), text(value) {}
	LuaArgument(const char* value) : LuaArgument(value ? std::string_view(value) : std::string_view()) {}
	LuaArgument(const std::string& value) : LuaArgument(std::string_view(value)) {}
	LuaArgument(const CLuaValue& source) : kind(VALUE), value(&source) {}
	explicit LuaArgument(const LuaObject& source) : kind(OBJECT), object(source) {}
	template <class T>
	LuaArgument(const LuaView<T>& view) : LuaArgument(view.object) {}
	template <class T>
	requires(LuaClassId<T> != 0) LuaArgument(T* target);
	template <class T>
	requires(LuaClassId<T> != 0) LuaArgument(const T& source) : kind(RECORD), record{&source, &RECORD_TYPE<T>} {
		static_assert(!std::is_base_of_v<CEntity, T> && !std::is_base_of_v<CScriptObject, T>, "hand over a pointer");
		static_assert(alignof(T) <= 8);
	}

	Kind kind;
	union {
		bool boolean;
		f64 number;
		std::string_view text;
		const CLuaValue* value;
		LuaObject object;
		struct {
			const void* source;
			const LuaRecordType* type;
		} record;
	};
};

template <class T>
requires(LuaClassId<T> != 0) LuaArgument::LuaArgument(T* target) : kind(target ? OBJECT : NIL), number(0) {
	if (!target) {
		return;
	}
	if constexpr (std::is_base_of_v<CEntity, T>) {
		const TEntityRef ref(target);
		object = {LuaObject::ENTITY, LuaClassId<T>, ref.GetIndex(), i32(ref.uid), 0, {}};
	} else {
		static_assert(std::is_base_of_v<CScriptObject, T>, "hand over a view, see lua_object.h");
		const TScriptObjectRef ref = target->GetScriptRef();
		object = {LuaObject::OBJECT, LuaClassId<T>, ref.slot, ref.serial, 0, {}};
	}
}
