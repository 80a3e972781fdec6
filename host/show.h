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

// By name or index; -1 when there is none.
i32 FindEntity(Host& host, const std::string& nameOrIndex);

// Adds a line that holds the filter.
void AddLine(std::string& text, const std::string& line, const std::string& filter);

// --- The game (show.cpp). The filter keeps the lines that hold it; empty keeps all.
std::string ShowEntities(Host& host, const std::string& filter);
std::string ShowEntity(Host& host, const std::string& nameOrIndex); // with its animations
std::string ShowRooms(Host& host, const std::string& filter);       // and the portals between them
std::string ShowMemory(Host& host, const std::string& filter);
std::string ShowVariables(Host& host, const std::string& filter);
std::string ShowCommands(Host& host, const std::string& filter);
// Milliseconds of real time that a frame and its sections took.
std::string ShowTimes(Host& host, const std::string& filter);

// --- What a person sees (show_clients.cpp)
std::string ShowPlayer(Host& host, i32 client, const std::string& filter);
std::string ShowSentEntities(Host& host, i32 client, const std::string& filter);
std::string ShowFields(Host& host, const std::string& filter); // of the debug display
std::string ShowMenu(Host& host, const std::string& filter);
