#include "game/ai/navigation/open_list.h"

TNodeSearchState* g_OpenList[OPEN_LIST_SIZE];
u32 g_nSearchNesting = 0;

// The keys of the heap's places once more: a comparison then needs no look at two records.
static f32 s_Keys[OPEN_LIST_SIZE + 1];

static void Place(TNodeSearchState* state, f32 key, u32 position) {
	g_OpenList[position] = state;
	s_Keys[position] = key;
	state->heapPosition = i32(position);
}

// Which of two records with equal keys stays above the other, when one of them rises.
enum EqualKeys {
	EK_KEEP_PLACE,
	EK_PASS
};

template <EqualKeys equal>
static void Rise(TNodeSearchState* state, u32 position) {
	const f32 key = state->f;
	for (; position > 1 && (equal == EK_PASS ? key <= s_Keys[position / 2] : key < s_Keys[position / 2]); position /= 2) {
		Place(g_OpenList[position / 2], s_Keys[position / 2], position);
	}
	Place(state, key, position);
}

void OpenListPush(u32& count, TNodeSearchState& state, u32 stamp) {
	state.status = NSS_OPEN;
	state.stamp = stamp;
	Rise<EK_KEEP_PLACE>(&state, ++count);
}

void OpenListUp(u32 position) {
	Rise<EK_KEEP_PLACE>(g_OpenList[position], position);
}

static u32 GetLowerChild(u32 left, HeapTie tie) {
	const f32 leftKey = s_Keys[left], rightKey = s_Keys[left + 1];
	return left + u32(tie == HT_RIGHT ? rightKey <= leftKey : rightKey < leftKey);
}

void OpenListDown(u32 count, u32 position, HeapTie tie) {
	TNodeSearchState* state = g_OpenList[position];
	const f32 key = state->f;
	for (u32 child = position * 2; child <= count; child = position * 2) {
		child = child < count ? GetLowerChild(child, tie) : child;
		if (!(s_Keys[child] < key)) {
			break;
		}
		Place(g_OpenList[child], s_Keys[child], position);
		position = child;
	}
	Place(state, key, position);
}

TNodeSearchState& OpenListPop(u32& count, HeapTie tie) {
	TNodeSearchState& top = *g_OpenList[1];
	top.heapPosition = -1;
	if (--count > 0) {
		// The last record nearly always belongs far down, so it is quicker to lead the gap to the bottom and let
		// the record rise from there. The order comes out the same.
		TNodeSearchState* last = g_OpenList[count + 1];
		u32 gap = 1;
		for (u32 child = 2; child <= count; child = gap * 2) {
			child = child < count ? GetLowerChild(child, tie) : child;
			Place(g_OpenList[child], s_Keys[child], gap);
			gap = child;
		}
		Rise<EK_PASS>(last, gap);
	}
	return top;
}
