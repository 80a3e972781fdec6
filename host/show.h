// Describes the state of the game as text: a line for each thing, with its fields as key=value in a fixed order.
#pragma once

#include "engine/types.h"

#include <string>

class Host;

// The name and the box of a room in the level file. A room that doesn't exist is named by its number.
std::string RoomName(Host& host, i32 room);
bool FindRoomBox(Host& host, i32 room, BBox* box);

// The entity's name, or its number when it has none.
std::string EntityName(Host& host, i32 index);
// The kind of entity, by its keyword in level files. Empty for an entity outside all rooms.
std::string EntityTypeName(Host& host, i32 index);

// By name or index; -1 when there is none.
i32 FindEntity(Host& host, const std::string& nameOrIndex);

// Adds the line if it contains the filter.
void AddLine(std::string& text, const std::string& line, const std::string& filter);

// --- The game (show.cpp). Only lines that contain the filter are kept; an empty filter keeps all.
std::string ShowEntities(Host& host, const std::string& filter);
std::string ShowEntity(Host& host, const std::string& nameOrIndex); // with its animations
std::string ShowRooms(Host& host, const std::string& filter);       // and the portals between them
std::string ShowMemory(Host& host, const std::string& filter);
std::string ShowVariables(Host& host, const std::string& filter);
std::string ShowCommands(Host& host, const std::string& filter);
// How many milliseconds of real time a frame and its sections took.
std::string ShowTimes(Host& host, const std::string& filter);

// --- What a person sees (show_clients.cpp)
std::string ShowPlayer(Host& host, i32 client, const std::string& filter);
std::string ShowSentEntities(Host& host, i32 client, const std::string& filter);
std::string ShowFields(Host& host, const std::string& filter); // of the debug display
std::string ShowMenu(Host& host, const std::string& filter);
