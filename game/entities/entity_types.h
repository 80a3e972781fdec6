// The kinds of entities: one bit for each, the masks that combine them, and their names.
#pragma once

#include "engine/named_value.h"

// The constant, its bit, and the keyword that levels, scripts and commands use for the kind.
#define FOR_EACH_ENTITY_TYPE(X) \
	X(ET_TRIGGER, 0x1, "trigger") \
	X(ET_ACTOR, 0x2, "monster") \
	X(ET_PLAYER, 0x4, "player") \
	X(ET_ITEM, 0x8, "item") \
	X(ET_BULLET, 0x10, "bullet") \
	X(ET_DOOR, 0x20, "door") \
	X(ET_PROJECTILE, 0x40, "projectile") \
	X(ET_SWITCH, 0x80, "switch") \
	X(ET_DIRECTOR, 0x100, "director") \
	X(ET_SOUND, 0x200, "sound") \
	X(ET_PHYSICFETISH, 0x400, "physicfetish") \
	X(ET_TECHNICS, 0x800, "technics") \
	X(ET_SPAWNPOSITION, 0x1000, "spawn_position") \
	X(ET_FAKE_TYPE, 0x2000, "fake") \
	X(ET_BREAKABLE, 0x4000, "breakable") \
	X(ET_CUSTOM, 0x8000, "custom") \
	X(ET_PHYSICITEM, 0x10000, "physicitem") \
	X(ET_DESTRUCTIBLE, 0x20000, "destructible") \
	X(ET_SIMPLEPHYSIC, 0x40000, "simplephysic") \
	X(ET_COMPOSITEPHYSIC, 0x80000, "compositephysic") \
	X(ET_FLAME, 0x100000, "flame") \
	X(ET_RAGDOLL, 0x200000, "ragdoll") \
	X(ET_DUMMY, 0x400000, "dummy") \
	X(ET_CONSTRUCTION, 0x800000, "construction") \
	X(ET_DOOREX, 0x1000000, "doorex") \
	X(ET_PIROPATRON, 0x2000000, "piropatron") \
	X(ET_PHYSICJOINT, 0x4000000, "physicjoint") \
	X(ET_SCRIPTEDACTOR, 0x8000000, "scriptedactor") \
	X(ET_ANIMOBJECT, 0x10000000, "animobject") \
	X(ET_PHYSICGRENADE, 0x20000000, "physicgrenade")

// Every entity has exactly one of the bits 0x1 to 0x20000000.
enum EntityType : u32 {
#define ENTITY_TYPE_ENUMERATOR(id, bit, keyword) id = bit,
	FOR_EACH_ENTITY_TYPE(ENTITY_TYPE_ENUMERATOR)
#undef ENTITY_TYPE_ENUMERATOR
		ET_INVALID_TYPE = 0x40000000, // the answer for an unknown keyword

	// Masks
	ET_ANY = 0x3FFFFFFF,
	ET_MONSTER = ET_ACTOR | ET_PLAYER | ET_TECHNICS,
	ET_ODEPHYSIC = ET_BULLET | ET_PHYSICFETISH | ET_PHYSICITEM | ET_SIMPLEPHYSIC | ET_COMPOSITEPHYSIC |
	               ET_RAGDOLL | ET_PHYSICGRENADE,
	ET_PUSHABLE = ET_ACTOR | ET_PROJECTILE | ET_TECHNICS,
	ET_FREEMOVE = ET_ACTOR | ET_PLAYER | ET_BULLET | ET_PROJECTILE | ET_PHYSICFETISH | ET_TECHNICS |
	              ET_PHYSICITEM | ET_SIMPLEPHYSIC | ET_COMPOSITEPHYSIC | ET_RAGDOLL | ET_SCRIPTEDACTOR | ET_PHYSICGRENADE,
	ET_PERFORM_MOVE = ET_FREEMOVE | ET_TRIGGER | ET_SWITCH | ET_CUSTOM,
	ET_VULNERABLE = ET_TRIGGER | ET_ACTOR | ET_PLAYER | ET_PROJECTILE | ET_TECHNICS | ET_BREAKABLE |
	                ET_DESTRUCTIBLE | ET_SCRIPTEDACTOR,
	ET_OBSTACLES = ET_DOOR | ET_CUSTOM | ET_DOOREX,
	ET_TRACERS = ET_TRIGGER | ET_DOOREX,
	ET_TRACEABLE = ET_FREEMOVE & ~ET_SCRIPTEDACTOR,
	ET_SCANNERS = ET_TRIGGER | ET_ITEM | ET_PHYSICITEM | ET_FLAME | ET_DOOREX,
	ET_MOVEDBYPHYSIC = ET_ODEPHYSIC | ET_PLAYER | ET_PROJECTILE,
	ET_MOVEDBYOTHER = ET_TECHNICS,
	ET_MOVEDBYANIM = ET_ACTOR,
	ET_AIVISABLE = ET_DOOR | ET_TECHNICS | ET_CUSTOM | ET_DOOREX,
	ET_DOORSTOPCOND = ET_ODEPHYSIC | ET_ACTOR | ET_PLAYER,
	ET_MOVEDBYTNT = ET_DOORSTOPCOND,
	ET_STORMMASK = ET_PHYSICFETISH | ET_PHYSICITEM | ET_SIMPLEPHYSIC | ET_COMPOSITEPHYSIC | ET_PHYSICGRENADE,
	ET_LOCKFORUPDATE = ET_ODEPHYSIC | ET_TECHNICS,
	ET_RESCANACTIVATORS = ET_TRIGGER | ET_DOOREX,

	ET_FORCE_DWORD = 0x7FFFFFFF
};

struct EntityTypeInfo {
	EntityType type;
	const char* keyword;
};

// In the order of the bits, so that the row of a type is the number of its bit.
inline constexpr EntityTypeInfo ENTITY_TYPES[] = {
#define ENTITY_TYPE_ROW(id, bit, keyword) {id, keyword},
	FOR_EACH_ENTITY_TYPE(ENTITY_TYPE_ROW)
#undef ENTITY_TYPE_ROW
};
inline constexpr i32 ENTITY_TYPE_COUNT = 30;

// The names that scripts know, in the order in which they are registered.
inline constexpr NamedValue ENTITY_TYPE_CONSTANTS[] = {
	FOR_EACH_ENTITY_TYPE(NAMED_VALUE)
		NAMED_VALUE(ET_INVALID_TYPE)
			NAMED_VALUE(ET_ANY)
				NAMED_VALUE(ET_MONSTER)
					NAMED_VALUE(ET_ODEPHYSIC)
						NAMED_VALUE(ET_PUSHABLE)
							NAMED_VALUE(ET_FREEMOVE)
								NAMED_VALUE(ET_PERFORM_MOVE)
									NAMED_VALUE(ET_VULNERABLE)
										NAMED_VALUE(ET_OBSTACLES)
											NAMED_VALUE(ET_TRACERS)
												NAMED_VALUE(ET_TRACEABLE)
													NAMED_VALUE(ET_SCANNERS)
														NAMED_VALUE(ET_MOVEDBYPHYSIC)
															NAMED_VALUE(ET_MOVEDBYOTHER)
																NAMED_VALUE(ET_MOVEDBYANIM)
																	NAMED_VALUE(ET_AIVISABLE)
																		NAMED_VALUE(ET_DOORSTOPCOND)
																			NAMED_VALUE(ET_MOVEDBYTNT)
																				NAMED_VALUE(ET_STORMMASK)
																					NAMED_VALUE(ET_LOCKFORUPDATE)
																						NAMED_VALUE(ET_RESCANACTIVATORS)
																							NAMED_VALUE(ET_FORCE_DWORD)};

static_assert(std::size(ENTITY_TYPES) == ENTITY_TYPE_COUNT && std::size(ENTITY_TYPE_CONSTANTS) == 52);
static_assert(ET_MONSTER == 0x806 && ET_ODEPHYSIC == 0x202D0410 && ET_FREEMOVE == 0x282D0C56);
static_assert(ET_PERFORM_MOVE == 0x282D8CD7 && ET_VULNERABLE == 0x8024847 && ET_TRACEABLE == 0x202D0C56);
static_assert(ET_SCANNERS == 0x1110009 && ET_STORMMASK == 0x200D0400 && ET_LOCKFORUPDATE == 0x202D0C10);
