// The packaged ODE computes masses and the contacts of primitive shapes. Its functions carry the names of this
// library's own, so ode_adapter.cpp alone includes its headers.
#pragma once

#include "game/physics/engine/mass.h"
