// What the passes over links have in common.
#pragma once

#include "engine/types.h"

struct TEditLink;
struct TEditNode;

// Writes the free width, no more than nd_linkforcewidth, and height.
void SetPassage(TEditLink& link, f32 width, f32 height);
// Finds the door through which the link leads; both nodes are door nodes then.
void UpdateLinkDoor(TEditLink& link, TEditNode& from, TEditNode& to);
// Makes or overwrites the link from one node to the other.
void WriteLink(TEditNode& from, TEditNode& to, f32 width, f32 height, u16 linkFlags);
// The same with the sizes that are found there.
void SetMeasuredLink(TEditNode& from, TEditNode& to, u16 linkFlags);

// A new link among those of a node that are sorted by length; null without memory.
TEditLink* InsertLinkByLength(TEditNode& node, f32 length);
// Whether a changed length has put it out of that order.
bool IsOutOfOrder(const TEditLink& link);
// The next link that leads to another node than this one.
TEditLink* NextLinkElsewhere(const TEditLink& link);
// Puts the flag for uneven ground, or takes it away.
void SetUneven(TEditLink& link, bool isUneven);

// False when a rising link runs into a wall that faces it.
bool TestClimbLink(const TEditNode& from, const TEditNode& to);
