-- Sounds of the level, placed with the sound editor.
SpawnSound( "pond_water", QVec3:new(19500.00, 0.00, 2400.00), "yard", "", "waves/ambient/water", true, "yard" );
