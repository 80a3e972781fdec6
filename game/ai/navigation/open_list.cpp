#include "game/ai/navigation/open_list.h"

TNodeSearchState* g_OpenList[OPEN_LIST_SIZE];
u32 g_nSearchNesting = 0;

static void Place(TNodeSearchState* state, u32 position) {
	g_OpenList[position] = state;
	state->heapPosition = i32(position);
}

void OpenListPush(u32& count, TNodeSearchState& state, u32 stamp) {
	state.status = NSS_OPEN;
	state.stamp = stamp;
	Place(&state, ++count);
	OpenListUp(count);
}

void OpenListUp(u32 position) {
	TNodeSearchState* state = g_OpenList[position];
	for (; position > 1 && state->f < g_OpenList[position / 2]->f; position /= 2) {
		Place(g_OpenList[position / 2], position);
	}
	Place(state, position);
}

void OpenListDown(u32 count, u32 position, HeapTie tie) {
	TNodeSearchState* state = g_OpenList[position];
	for (u32 child = position * 2; child <= count; child = position * 2) {
		if (child < count) {
			const f32 left = g_OpenList[child]->f, right = g_OpenList[child + 1]->f;
			child += right < left || (right == left && tie == HT_RIGHT);
		}
		if (!(g_OpenList[child]->f < state->f)) {
			break;
		}
		Place(g_OpenList[child], position);
		position = child;
	}
	Place(state, position);
}

TNodeSearchState& OpenListPop(u32& count, HeapTie tie) {
	TNodeSearchState& top = *g_OpenList[1];
	top.heapPosition = -1;
	if (--count > 0) {
		Place(g_OpenList[count + 1], 1);
		OpenListDown(count, 1, tie);
	}
	return top;
}
