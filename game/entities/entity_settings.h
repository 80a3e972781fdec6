// Settings that code gives an entity in the way of a level's own.
#pragma once

class CEntity;

// The model of that file, with all that its lines for the server set. The entity must not have a model yet.
void ReadModelSetting(CEntity& entity, const char* file);
