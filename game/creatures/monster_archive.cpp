// A creature in saved games.
#include "game/creatures/monster.h"

void CMonster::Archive(CMedia& media) {
	CEntity::Archive(media);
}

void CMonster::ArchiveIdentity(CMedia& media) {
	CEntity::ArchiveIdentity(media);
}
