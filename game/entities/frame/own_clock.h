// Each entity's own time.
#pragma once

class CEntity;

// Moves m_nLocalClockBase on to the present time. The frame pass does this for every entity that runs. A sleeping entity
// must call it before it starts something that takes time. The clock stands still while the entity is held, while it is
// inside the shell of a shield, and while nobody plays.
void UpdateOwnClock(CEntity& entity);
