#define DOCTEST_CONFIG_IMPLEMENT_WITH_MAIN
#include <doctest/doctest.h>

#include <cstdlib>

static const int s_Stops = setenv("GAME_STOP_WHEN_BROKEN", "1", 1);
