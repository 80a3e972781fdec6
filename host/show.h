// The state of the game as text: one line for each thing, its fields as key=value in a fixed order.
#pragma once

#include "engine/types.h"

#include <string>

class Host;

// Name and box of a room as the level file gives them; the number for a room that isn't there.
std::string RoomName(Host& host, i32 room);
bool FindRoomBox(Host& host, i32 room, BBox* box);

// Its number when it has no name.
std::string EntityName(Host& host, i32 index);
// What kind of entity it is, in the words of level files; empty for one that stands in no room.
std::string EntityTypeName(Host& host, i32 index);

// The filter keeps the lines that hold it; empty keeps all.
std::string ShowEntities(Host& host, const std::string& filter);
// By name or index; with its animations. Empty when there is none.
std::string ShowEntity(Host& host, const std::string& nameOrIndex);
std::string ShowPlayer(Host& host, i32 client);
std::string ShowRooms(Host& host);
std::string ShowMemory(Host& host);
std::string ShowVariables(Host& host, const std::string& filter);
std::string ShowCommands(Host& host, const std::string& filter);
