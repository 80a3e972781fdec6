// References from scripts to the module's objects, which are never held by address.
#pragma once

#include <functional>
#include <type_traits>

#include "game/entities/entity_ref.h"
#include "game/scripting/lua/lua_classes.h"
#include "game/scripting/lua/script_object.h"

// The content of the userdata that a script sees as an object. Call Get at each use: it gives null when the object no
// longer exists or isn't of that type.
struct LuaObject {
	enum Owner : u8 {
		ENTITY,   // an entity, or a part of one
		OBJECT,   // a CScriptObject, or a part of one
		MODULE,   // something that exists only once in the module
		RECORD,   // a value that belongs to the script, stored behind this in the userdata
		COLLECTED // see CLuaState::CloneToCollect
	};
	using Find = void* (*)(void* owner, i32 number);

	Owner owner;
	i32 classId; // the script class
	i32 index;   // of the entity or object
	i32 serial;
	i32 number; // argument for the search
	union {
		Find find;                     // finds the part in its owner; null for the owner itself
		void (*destroy)(void* record); // may be null
		void* address;
	};

	template <class T>
	T* Get() const;
	// The object's address, whatever its type.
	void* GetAny() const;
	// Whether the object is of that script class or derives from it, whichever class the script sees.
	bool IsOfClass(i32 wanted) const;

private:
	CEntity* GetEntity() const { return owner == ENTITY && !find ? TEntityRef(index, EntityUid(serial)).Get() : nullptr; }
	CScriptObject* GetScriptObject() const;
	void* GetPart() const;
};

template <class T>
T* LuaObject::Get() const {
	if constexpr (std::is_same_v<T, CEntity>) {
		return GetEntity();
	} else if constexpr (std::is_base_of_v<CEntity, T>) {
		return dynamic_cast<T*>(GetEntity());
	} else if constexpr (std::is_base_of_v<CScriptObject, T>) {
		return dynamic_cast<T*>(GetScriptObject());
	} else {
		static_assert(LuaClassId<T> != 0, "scripts know no such type");
		return classId == LuaClassId<T> ? static_cast<T*>(GetPart()) : nullptr;
	}
}

// A part of an object. Scripts read and write the part itself, and get null once the owner no longer exists.
template <class T>
struct LuaView {
	LuaObject object;
};

template <auto part, class Owner>
auto* FindPart(Owner& owner, i32 number) {
	if constexpr (std::is_member_object_pointer_v<decltype(part)>) {
		return &(owner.*part);
	} else if constexpr (std::is_invocable_v<decltype(part), Owner&, i32>) {
		return std::invoke(part, owner, number);
	} else {
		return std::invoke(part, owner);
	}
}

// The part is a data member, or a function that takes the owner (and a number) and returns a pointer:
//     ViewOf<&CEntity::m_vVelocity>(entity)
template <auto part, class Owner>
auto ViewOf(Owner& owner, i32 number = 0) {
	using Part = std::remove_pointer_t<decltype(FindPart<part>(owner, number))>;
	constexpr bool isEntity = std::is_base_of_v<CEntity, Owner>;
	using Base = std::conditional_t<isEntity, CEntity, CScriptObject>;
	LuaView<Part> view{};
	if constexpr (isEntity) {
		view.object = {LuaObject::ENTITY, LuaClassId<Part>, owner.dwNumber, i32(owner.m_nUID), number, {}};
	} else {
		const TScriptObjectRef ref = owner.GetScriptRef();
		view.object = {LuaObject::OBJECT, LuaClassId<Part>, ref.slot, ref.serial, number, {}};
	}
	view.object.find = [](void* base, i32 number) -> void* {
		Owner* owner = dynamic_cast<Owner*>(static_cast<Base*>(base));
		return owner ? FindPart<part>(*owner, number) : nullptr;
	};
	return view;
}

// Something that exists only once in the module, looked up at each use: ViewOfModule<[] { return g_pEM; }>()
template <auto find>
auto ViewOfModule() {
	using Part = std::remove_pointer_t<decltype(find())>;
	LuaView<Part> view{};
	view.object = {LuaObject::MODULE, LuaClassId<Part>, 0, 0, 0, {}};
	view.object.find = [](void*, i32) -> void* { return find(); };
	return view;
}
