#include "game/scripting/lua/lua_object.h"

#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/universal_behavior.h"
#include "game/creatures/player/player.h"
#include "game/objects/items/item.h"

CScriptObject* LuaObject::GetScriptObject() const {
	return owner == OBJECT && !find ? TScriptObjectRef{index, serial}.Get() : nullptr;
}

void* LuaObject::GetPart() const {
	void* base = nullptr;
	switch (owner) {
	case ENTITY: base = TEntityRef(index, EntityUid(serial)).Get(); break;
	case OBJECT: base = TScriptObjectRef{index, serial}.Get(); break;
	case MODULE: return find(nullptr, number);
	case RECORD: return classId ? const_cast<LuaObject*>(this + 1) : nullptr;
	case COLLECTED: return address;
	}
	return base && find ? find(base, number) : base;
}

void* LuaObject::GetAny() const {
	return GetPart();
}

bool LuaObject::IsOfClass(i32 wanted) const {
	switch (wanted) {
	case LuaClassId<CEntity>: return Get<CEntity>() != nullptr;
	case LuaClassId<CMonster>: return Get<CMonster>() != nullptr;
	case LuaClassId<CActor>: return Get<CActor>() != nullptr;
	case LuaClassId<CPlayer>: return Get<CPlayer>() != nullptr;
	case LuaClassId<CItem>: return Get<CItem>() != nullptr;
	case LuaClassId<CBehavior>: return Get<CBehavior>() != nullptr;
	case LuaClassId<CTAIBUniversal>: return Get<CTAIBUniversal>() != nullptr;
	default: return classId == wanted;
	}
}
