#include "game/scripting/lua/script_object.h"

#include <vector>

namespace {

struct Slot {
	CScriptObject* object = nullptr;
	i32 serial = 0;
};

struct SlotTable {
	std::vector<Slot> slots;
	std::vector<i32> free;
};

SlotTable& GetTable() {
	static SlotTable table;
	return table;
}

} // namespace

CScriptObject* TScriptObjectRef::Get() const {
	const std::vector<Slot>& slots = GetTable().slots;
	return slot >= 0 && slot < i32(slots.size()) && slots[slot].serial == serial ? slots[slot].object : nullptr;
}

TScriptObjectRef CScriptObject::GetScriptRef() {
	SlotTable& table = GetTable();
	if (m_nScriptSlot == -1) {
		if (table.free.empty()) {
			table.free.push_back(i32(table.slots.size()));
			table.slots.emplace_back();
		}
		m_nScriptSlot = table.free.back();
		table.free.pop_back();
		table.slots[m_nScriptSlot].object = this;
	}
	return {m_nScriptSlot, table.slots[m_nScriptSlot].serial};
}

CScriptObject::~CScriptObject() {
	if (m_nScriptSlot != -1) {
		SlotTable& table = GetTable();
		table.slots[m_nScriptSlot].object = nullptr;
		table.slots[m_nScriptSlot].serial++;
		table.free.push_back(m_nScriptSlot);
	}
}
