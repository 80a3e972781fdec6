// Lets code give an entity settings in the way a level does.
#pragma once

class CEntity;

// Gives the entity the model of that file, and runs the file's lines for the server. The entity must not have a model yet.
void ReadModelSetting(CEntity& entity, const char* file);
