// Objects of the module that scripts can hold.
#pragma once

#include "engine/types.h"

class CScriptObject;

// Names such an object by a slot and the slot's serial number, so that it can't be mistaken for the next object in the
// slot.
struct TScriptObjectRef {
	i32 slot = -1;
	i32 serial = 0;

	CScriptObject* Get() const; // null when the object no longer exists
};

// Base class for everything that scripts can hold and that is neither an entity nor a part of something else: running
// behaviours and state machines. Script values of it read as null once it is deleted.
class CScriptObject {
public:
	CScriptObject() = default;
	CScriptObject(const CScriptObject&) {} // a copy is another object
	CScriptObject& operator=(const CScriptObject&) { return *this; }
	virtual ~CScriptObject();

	TScriptObjectRef GetScriptRef();

private:
	i32 m_nScriptSlot = -1;
};
