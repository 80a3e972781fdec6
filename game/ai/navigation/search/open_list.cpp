#include "game/ai/navigation/search/open_list.h"

TOpenNode g_OpenList[OPEN_LIST_SIZE * 2];
u16 g_OpenPlaces[OPEN_LIST_SIZE + 1];
u32 g_nSearchNesting = 0;
