#include "game/ai/navigation/link_locker.h"

void CLinkLocker::UnlockAll(i32 storeKind) {}
void CLinkLocker::LockAll(i32 storeKind) {}
