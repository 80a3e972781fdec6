-- Sounds of the level, placed with the sound editor. A name behind a colon is that of an entity to stay with.
SpawnSound( "pond_water", QVec3:new(19500.00, 0.00, 2400.00), "yard", "", "waves/ambient/water", true, "yard" );
SpawnSound( "ticking:clock", QVec3:new(6000.00, 1800.00, 9960.00), "hall", "", "waves/ambient/clock", true, "hall passage" );
