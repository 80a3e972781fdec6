-- Runs first: what the other scripts of the level share.
sample = { door_openings = 0 }
