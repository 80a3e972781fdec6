#include "game/weapons/weapon.h"

CWeapon::CWeapon(CMonster* owner, bool hidden) : m_pOwner(owner), m_bHidden(hidden) {}
CWeapon::~CWeapon() {}
void CWeapon::PrecacheWeaponry() {}
void CWeapon::UpdateLeadShots() {}
void CWeapon::ClearFireLead() {}
void CWeapon::GlobalArchive(CMedia& media) {}
void CWeapon::Archive(CMedia& media) {}
