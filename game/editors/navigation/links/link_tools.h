// Tools for the passes over links.
#pragma once

#include "engine/types.h"

struct TEditLink;
struct TEditNode;

// Sets the free width, limited to nd_linkforcewidth, and the free height.
void SetPassage(TEditLink& link, f32 width, f32 height);
// Finds the door that the link leads through, and marks both nodes as door nodes.
void UpdateLinkDoor(TEditLink& link, TEditNode& from, TEditNode& to);
// Makes or overwrites the link from one node to the other.
void WriteLink(TEditNode& from, TEditNode& to, f32 width, f32 height, u16 linkFlags);
// The same with measured sizes.
void SetMeasuredLink(TEditNode& from, TEditNode& to, u16 linkFlags);

// Adds a link to a list that is sorted by length; null without memory.
TEditLink* InsertLinkByLength(TEditNode& node, f32 length);
// Whether the link's changed length breaks that order.
bool IsOutOfOrder(const TEditLink& link);
// The next link with another target.
TEditLink* NextLinkElsewhere(const TEditLink& link);
// Sets or clears the flag for uneven ground.
void SetUneven(TEditLink& link, bool isUneven);

// False when a rising link runs into a wall.
bool TestClimbLink(const TEditNode& from, const TEditNode& to);
