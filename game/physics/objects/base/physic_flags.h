// The flag words of physics objects, and the categories of physics shapes.
#pragma once

#include "engine/named_value.h"

enum PhysicFlags : u32 {
	EPHF_ENABLED = 0x1,           // the body was awake at the last update
	EPHF_MOVED = 0x2,             // moved since the last Move report
	EPHF_LUACALLBACK = 0x4,       // scripts hear of detached parts and joints
	EPHF_NOSTORM = 0x8,           // the telekinetic storm leaves it alone
	EPHF_FIRSTUPDATE = 0x10,      // no update has run yet
	EPHF_SLEEPHANDLED = 0x20,     // the last update after falling asleep is done
	EPHF_CONSTRUCTIONPART = 0x40, // part of a breakable construction
	EPHF_MODELOFFSET = 0x80,      // the model stands beside the body's centre
	EPHF_SCRIPTCREATED = 0x100,
	EPHF_ROOMUSER = 0x200,                    // counts as a user of its room's space
	EPHF_DESTROYED = 0x400,                   // destruction has run; no more damage
	EPHF_IMPACTSENT = 0x800,                  // no new hits until the effect interval has passed
	EPHF_CONTROLLED = 0x1000,                 // neither damage nor pushes
	EPHF_HIDDEN = 0x2000,                     // no update, and the geom outside every space
	EPHF_SHOOTABLE = 0x4000,                  // shots trace against it
	EPHF_DESTRUCTIBLE = 0x8000,               // health is counted
	EPHF_HIDEONSLEEP = 0x10000,               // hides itself when its body falls asleep
	EPHF_FAKE = 0x20000,                      // the body is frozen until it is unhidden
	EPHF_MASTER = 0x40000,                    // owns its body's user data
	EPHF_DELETEONDETACH = 0x80000,            // a destroyed part deletes itself when it breaks away
	EPHF_FACTOCCUPYNODE = 0x100000,           // blocks the navigation nodes under it now
	EPHF_OCCUPYNODEFREE = 0x200000,           // blocks nodes while free
	EPHF_OCCUPYNODEINCONSTRUCTION = 0x400000, // blocks nodes while part of a construction
	EPHF_NOSHOTINCONSTRUCTION = 0x800000,     // shots miss it while in a construction
	EPHF_NOROOMCHECK = 0x1000000,             // may leave its room's box
	EPHF_FULLLOCKSET = 0x2000000,             // "fulllocknode" was given
	EPHF_FLAMINGALWAYS = 0x4000000,           // any damage sets it on fire
	EPHF_TOUCHSCANNERS = 0x8000000,           // touches trigger volumes while it moves
	EPHF_GRADUALOVERFORCE = 0x10000000,       // pushes below the over-force limit wear it down
	EPHF_ONLYFORCEDPUSH = 0x20000000,         // only moved by forced pushes
	EPHF_FULLLOCK = 0x40000000,               // blocks nodes whatever its mass is
};

enum PhysicFlags2 : u32 {
	EPHF2_ACTIVATED = 0x1, // is in the stepper's list of woken objects
	EPHF2_PULLING = 0x2,
	EPHF2_NOVELLIMIT = 0x4,    // the body's velocity limit is off
	EPHF2_IMPACTPENDING = 0x8, // a hit waits to become an effect
	EPHF2_HARDCONTACT = 0x10,  // touched metal, sand, wood, concrete, tiles or steel
	EPHF2_INFORCEFIELD = 0x20,
	EPHF2_PUT = 0x40, // somebody has put it where it is, and it hasn't slept since
};

// How an ET_PushPhysics event pushes (its argument 5).
enum PhysicPushFlags : i32 {
	PPF_SPLASH = 0x2, // comes from an explosion
	PPF_BULLET = 0x4,
	PPF_FORCED = 0x10 // also moves objects that need a forced push
};

// A geom's category bits say what it is. Its collide bits say which categories it can touch.
enum GeomCategory : i32 {
	ECLB_GEOM_ACTOR = 0x1,
	ECLB_GEOM_PHYSIC = 0x2,
	ECLB_GEOM_STATIC = 0x4,
	ECLB_GEOM_RAGDOLL = 0x8,
	ECLB_GEOM_TECHNIC = 0x10,
	ECLB_GEOM_ITEMS = 0x20,
	ECLB_GEOM_OPENDOOR = 0x40,
	ECLB_GEOM_PLAYER = 0x80,
	ECLB_GEOM_HARDACTOR = 0x100, // a character that is not pushed
	ECLB_GEOM_MONSTER = ECLB_GEOM_ACTOR | ECLB_GEOM_PLAYER | ECLB_GEOM_HARDACTOR,
	ECLB_GEOM_ALL = 0x1FF,
	ECLB_FORCE_DWORD = 0x7FFFFFFF
};

inline constexpr NamedValue GEOM_CATEGORY_CONSTANTS[] = {
	NAMED_VALUE(ECLB_GEOM_ACTOR),     NAMED_VALUE(ECLB_GEOM_PHYSIC),  NAMED_VALUE(ECLB_GEOM_STATIC),   NAMED_VALUE(ECLB_GEOM_RAGDOLL),
	NAMED_VALUE(ECLB_GEOM_TECHNIC),   NAMED_VALUE(ECLB_GEOM_ITEMS),   NAMED_VALUE(ECLB_GEOM_OPENDOOR), NAMED_VALUE(ECLB_GEOM_PLAYER),
	NAMED_VALUE(ECLB_GEOM_HARDACTOR), NAMED_VALUE(ECLB_GEOM_MONSTER), NAMED_VALUE(ECLB_GEOM_ALL),      NAMED_VALUE(ECLB_FORCE_DWORD),
};
