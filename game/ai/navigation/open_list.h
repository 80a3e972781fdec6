// The one open list of the navigation.
#pragma once

#include "game/ai/navigation/node_records.h"

// Path searches keep their open nodes here as a heap on f, from place 1 on; floods use it as a queue and
// FindNodeHeap for its candidates. So none of them runs inside another.
inline constexpr u32 OPEN_LIST_SIZE = 16384;
extern TNodeSearchState* g_OpenList[OPEN_LIST_SIZE];

// Above 0 while somebody uses the list. Searches, floods and occupation passes raise it.
extern u32 g_nSearchNesting;

// Which of two children with equal keys a heap moves up.
enum HeapTie {
	HT_LEFT,
	HT_RIGHT
};

// Opens a node for the search with that stamp.
void OpenListPush(u32& count, TNodeSearchState& state, u32 stamp);
void OpenListUp(u32 position);
void OpenListDown(u32 count, u32 position, HeapTie tie = HT_RIGHT);
// Takes the node with the lowest f off a list that isn't empty.
TNodeSearchState& OpenListPop(u32& count, HeapTie tie = HT_RIGHT);
