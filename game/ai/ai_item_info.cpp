#include "game/ai/ai_item_info.h"

void CAIItemInfo::ReadType(CEvent* event) {}
void CAIItemInfo::Archive(CMedia& media) {}
