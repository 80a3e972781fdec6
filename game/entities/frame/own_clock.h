// The time that each entity counts for itself.
#pragma once

class CEntity;

// Brings m_nLocalClockBase to now. The frame pass does it for all who run; who sleeps and starts something that takes time
// does it himself. The clock stands still while the entity is held, inside the shell of a shield, and while nobody plays.
void UpdateOwnClock(CEntity& entity);
