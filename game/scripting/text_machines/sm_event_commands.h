// The commands that only post an event to the object which the script drives.
#pragma once

#include "engine/types.h"

class CSMObject;
class SMArguments;

// False for a code that is another kind of command.
bool PostEventCommand(i32 code, const SMArguments& arguments, CSMObject& object);
