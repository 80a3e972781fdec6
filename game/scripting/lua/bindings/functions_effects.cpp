// Functions that send effects to the clients.
#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "game/entities/entity.h"
#include "game/entities/manager/client_table.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/bindings/designation.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

// A place is a vector, or a word for the place of the effect's entity. Any other word only says that there is a place.
static void ReadPlace(const CLuaValue& value, CEntity* entity, u32 flag, ClientFXRecord& record, QVec3& place) {
	if (value.IsString()) {
		const std::string_view word = value.ToString();
		record.flags |= flag;
		if (entity && (word == "entity" || word == "entity32")) {
			place = entity->origin;
		}
	} else if (const QVec3* vector = value.GetObject<QVec3>()) {
		record.flags |= flag;
		place = *vector;
	}
}

// Fills the record from the table in argument 1. False, with a report, when the table describes no effect.
static bool ReadClientEffectTable(CLuaState& state, ClientFXRecord& record) {
	if (state.stack.GetTop() < 1) {
		state.Error("`ClientFX' must have more than one parameters");
		return false;
	}
	const CLuaValue table = state.stack.GetArg(1);
	if (!table.IsTable()) {
		gm->Warning(0, "ClientFX must have first parameters - table");
		return false;
	}
	const CLuaValue type = table.GetField("type");
	if (!type.IsNumber()) {
		gm->Warning(0, "Unknown ClientFX type: %s", state.Where(1));
		return false;
	}
	record.type = type.ToInteger();
	if (const CLuaValue originator = table.GetField("originator"); originator.IsNumber()) {
		record.originator = originator.ToInteger();
	}
	CEntity* entity = nullptr;
	if (const CLuaValue index = table.GetField("entity"); index.IsNumber()) {
		record.flags |= FXF_ENTITY;
		entity = g_pEM->GetEntityAt(index.ToInteger());
		record.entity = entity ? entity->dwNumber : NO_ENTITY;
	}
	if (const CLuaValue info = table.GetField("info"); info.IsNumber()) {
		record.flags |= FXF_INFO;
		record.info = info.ToInteger();
	}
	if (const CLuaValue text = table.GetField("string"); text.IsString()) {
		record.SetText(text.ToString());
	}
	ReadPlace(table.GetField("origin"), entity, FXF_ORIGIN, record, record.origin);
	ReadPlace(table.GetField("auxpos"), entity, FXF_AUXPOS, record, record.auxpos);
	return true;
}

static i32 ClientFX(CLuaState& state) {
	ClientFXRecord record;
	if (ReadClientEffectTable(state, record)) {
		gm->SendClientFX(record);
	}
	return 0;
}

// Only a call with exactly two arguments names a client.
static i32 UniClientFX(CLuaState& state) {
	ClientFXRecord record;
	if (!ReadClientEffectTable(state, record)) {
		return 0;
	}
	const CEntity* receiver = state.stack.GetTop() == 2 ? GetDesignatedEntity(state.stack, 2) : nullptr;
	if (receiver && receiver->m_pClientRecord) {
		gm->SendUniClientFX(receiver->GetClientNum(), record);
	} else {
		gm->Warning(0, "UniClientFX must have second parameters - entity with client");
	}
	return 0;
}

static i32 PrecachedShadersToDD(CLuaState& state) {
	const i32 count = state.stack.GetTop();
	for (i32 i = 1; i <= count; i++) {
		if (state.stack.GetType(i) == LT_STRING) {
			gm->SendClientFX(ClientFXRecord(EFX_PRECACHEDSHADERSINDD).SetInfo(count).SetText(state.stack.GetText(i)));
		}
	}
	return 0;
}

void RegisterEffectFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"ClientFX", ClientFX},
		{"UniClientFX", UniClientFX},
		{"PrecachedShadersToDD", PrecachedShadersToDD},
	};
	AddMethods(state.globals, FUNCTIONS);
}
