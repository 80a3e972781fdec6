// Commands that only post an event to the object that the script drives.
#pragma once

#include "engine/types.h"

class CSMObject;
class SMArguments;

// False when the code isn't such a command.
bool PostEventCommand(i32 code, const SMArguments& arguments, CSMObject& object);
