// The console variables of the navigation.
#pragma once

#include "game/core/console_var.h"

// A row for each, however long.
// clang-format off
#define FOR_EACH_NAV_CVAR(X) \
	X(nd_drawroomradius, Int, 0, 0xA10)                  /* 1 adds the room radius to the numbers of nodes */ \
	X(nd_drawnoderadius, Float, 0.0f, 0xA10)             /* 1 prints radius and height of nodes; more draws them too, in steps of so many degrees */ \
	X(nd_drawsaferadius, Float, 0.0f, 0xA10)             /* units from an actor within which tactics of nodes are drawn */ \
	X(nd_drawsafers, Int, 0, 0xA10)                      /* 1 draws cover */ \
	X(nd_drawcamper, Int, 0, 0xA10)                      /* 1 draws places for campers */ \
	X(nd_drawnearnode, Float, 5000.0f, 0xA10)            /* units from the viewer within which nodes are drawn; 0 draws all */ \
	X(nd_drawoccupied, Int, 0, 0xA10)                    /* 1 draws locked and occupied nodes */ \
	X(nd_drawfindermarks, Int, 0, 0xA10)                 /* 1 draws marks that searches left */ \
	X(nd_drawpathnodes, Int, 0, 0xA10)                   /* 1 draws nodes; others choose them by size */ \
	X(nd_drawlinks, Int, 0, 0xA10)                       /* 1 draws links; others choose them by size */ \
	X(nd_drawlinksinfo, Int, 0, 0xA10)                   /* bits: 1 width as text, 2 as a band, 4 height as text, 8 as a line */ \
	X(nd_drawpaths, Int, 0, 0xA10)                       /* 1 draws paths */ \
	X(nd_drawmapcells, Int, 0, 0xA10)                    /* 1 draws the cells of the node index; 2 searches without it */ \
	X(nd_drawnearnodecell, Float, 5000.0f, 0xA10)        /* units from the viewer within which cells are drawn; 0 draws all */ \
	X(nd_linkfilterdist, Float, 550.0f, 0xA10)           /* units; a link is needless when a node lies this near to it */ \
	X(nd_linkfilterfactor, Float, 3.0f, 0xA10)           /* and it is longer than this many times that distance */ \
	X(nd_linklengthmax, Float, 9000.0f, 0xA10)           /* units; longest link, 0 any */ \
	X(nd_linkgroundheight, Float, 1000.0f, 0xA10)        /* units below a link within which there must be ground */ \
	X(nd_linkgrounddifference, Float, 330.0f, 0xA10)     /* units that the ground may rise or fall from one probe to the next */ \
	X(nd_linkgrounddifferenceflag, Float, 100.0f, 0xA10) /* units from which on the link is marked as uneven */ \
	X(nd_linkgroundstep, Float, 20.0f, 0xA10)            /* units from one such probe to the next */ \
	X(nd_linkheightdeltamax, Float, 2000.0f, 0xA10)      /* units between the heights of a link's ends, 0 any */ \
	X(nd_linkwidthmin, Float, 600.0f, 0xA10)             /* units; narrowest link */ \
	X(nd_linkyawmax, Float, 45.0f, 0xA10)                /* degrees; steepest link */ \
	X(nd_linkslopingheight, Float, 100.0f, 0xA10) \
	X(nd_linkdoorfilterfactor, Float, 1.5f, 0xA10)  /* how many times as long as the shortest link through its door a link may be */ \
	X(nd_linkdoorfilterangle, Float, 20.0f, 0xA10)  /* degrees that it may lie off that one */ \
	X(nd_pathheightmin, Float, 1000.0f, 0xA10)      /* units; lowest way */ \
	X(nd_autonodeside, Float, 2000.0f, 0xA10)       /* units from one node to the next when nodes are laid out */ \
	X(nd_autonodeboxside, Float, 300.0f, 0xA10)     /* units; half the side of the box that looks for room there */ \
	X(nd_autonodeboxheight, Float, 1600.0f, 0xA10)  /* units; its height */ \
	X(nd_autonodefractionlimit, Float, 0.5f, 0xA10) /* share of the step that it must get ahead, 0 to 1 */ \
	X(nd_autonodecloselimit, Float, 1300.0f, 0xA10) /* units that new nodes keep from others */ \
	X(nd_analizelimit, Int, 16384, 0xA10)           /* most nodes that one analysis adds */ \
	X(nd_autonodeupperfactor, Float, 1.0f, 0xA10)   /* factor of how steeply fly nodes are laid out upwards */ \
	X(nd_alignnodeheight, Float, 1600.0f, 0xA10)    /* units; height of the box that moves when nodes are aligned */ \
	X(nd_alignnoderadius, Float, 600.0f, 0xA10)     /* units; half the side of that box */ \
	X(nd_alignnodelowerlimit, Float, 800.0f, 0xA10) /* units that a moved node may sink */ \
	X(nd_alignnodelowerside, Float, 50.0f, 0xA10)   /* units; half the side of the probe for the floor */ \
	X(nd_alignnodeedgefactor, Float, 2.0f, 0xA10)   /* factor of the push between two nodes at edges */ \
	X(nd_alignnodeedgeforce, Float, 1.1f, 0xA10)    /* factor of the push away from edges */ \
	X(nd_aligndigupmarkforce, Float, 0.001f, 0xA10) /* a stuck node with less force than this gets selected */ \
	X(nd_alignnodeforce, Float, 500.0f, 0xA10)      /* strength of the push between nodes */ \
	X(nd_alignwallforce, Float, 300.0f, 0xA10)      /* strength of the push away from walls */ \
	X(nd_alignnoderelaxdist, Float, 3000.0f, 0xA10) /* units that the push between nodes reaches */ \
	X(nd_alignforcelimit, Float, 0.0f, 0xA10)       /* least force that moves a node */ \
	X(nd_alignwallrelaxdist, Float, 2000.0f, 0xA10) /* units that the push away from walls reaches */ \
	X(nd_nodeeditor, Int, 0, 0xA10)                 /* 1 while the node editor is on */ \
	X(nd_saferradius, Float, 1000.0f, 0xA10)        /* unused */ \
	X(nd_nodecellvertdiff, Float, 100.0f, 0xA10) \
	X(nd_indexfilterfactor, Float, 2.0f, 0xA10)     /* how many times as far as a nearer node a node of the index may lie */ \
	X(nd_tacticnumber, Int, 0, 0xA10)               /* slot of the tactic whose radius the node editor sets */ \
	X(nd_minnoderadius, Float, 450.0f, 0xA10)       /* units that nodes keep from obstacles */ \
	X(nd_nodeupperdist, Float, 300.0f, 0xA10)       /* units from the ground up to a node */ \
	X(nd_analizespeed, Int, 10, 0xA10)              /* steps of the analysis in a frame */ \
	X(nd_digupforce, Float, 500.0f, 0xA10)          /* force that moves nodes out of walls */ \
	X(nd_testsectors, Float, 12.0f, 0xA10)          /* directions in which aligning looks for walls */ \
	X(nd_maxnoderadius, Float, 3000.0f, 0xA10)      /* units; largest node */ \
	X(nd_maxnodeheight, Float, 4000.0f, 0xA10)      /* units; height of new nodes */ \
	X(nd_nodecloselimit, Float, 450.0f, 0xA10)      /* units; nodes nearer to each other than this are too close */ \
	X(nd_log, Int, 0, 0xA10)                        /* 1 logs the work on nodes */ \
	X(nd_emulatemovefactor, Float, 1.5f, 0xA10)     /* how many times a link's length a trial walk along it may take */ \
	X(nd_emulatemovestep, Float, 150.0f, 0xA10)     /* units; steps of that walk */ \
	X(nd_pathheightnormal, Float, 1800.0f, 0xA10)   /* units; height beyond which links aren't measured */ \
	X(nd_pathwidthnormal, Float, 900.0f, 0xA10)     /* units; width beyond which links aren't measured */ \
	X(nd_pathheightstep, Float, 50.0f, 0xA10)       /* units; steps of that height */ \
	X(nd_pathwidthstep, Float, 50.0f, 0xA10)        /* units; steps of that width */ \
	X(nd_fulllinktest, Int, 1, 0xA10)               /* unused */ \
	X(nd_noderoomradiusmax, Float, 40000.0f, 0xA10) /* units; largest room radius of a node */ \
	X(nd_noderoomradiusdelta, Float, 500.0f, 0xA10) /* units between the rays that measure it */ \
	X(nd_drawwallpitch, Int, 0, 0xA10)              /* 1 draws where the walls of nodes lie */ \
	X(nd_noderadiustype, Int, 0, 0xA10)             /* 1: a node's radius ends at its nearest neighbour */ \
	X(nd_popupdoorlinkerror, Int, 1, 0x214)         /* 1 warns at level start of doors and links that don't fit */ \
	X(nd_linkautoheightdiff, Float, 300.0f, 0xA10)  /* units of height between selected nodes that get linked */ \
	X(nd_drawlinktextinfo, Int, 0, 0xA10)           /* 1 prints numbers at links, 2 also their flags */ \
	X(nd_maxtracedistance, Float, 40000.0f, 0xA10)  /* unused */ \
	X(nd_groupgridstep, Float, 1000.0f, 0xA10)      /* units between the nodes of a new group */ \
	X(nd_groupnodecount, Int, 5, 0xA10)             /* nodes along each side of a new group */ \
	X(nd_drawsaferbox, Int, 0, 0xA10)               /* 1 draws boxes round nodes with cover or for campers */ \
	X(nd_saferboxside, Float, 600.0f, 0xA10)        /* units; side of those boxes */ \
	X(nd_drawtelekineticflag, Float, 1.0f, 0xA10)   /* 1 gives telekinetic nodes a colour of their own */ \
	X(nd_drawflynodes, Int, 0, 0xA10)               /* 1 draws fly nodes too */ \
	X(nd_drawdbgsaferentity, Int, 0, 0xA10)         /* 1 shows a marker at the current node of the editor */ \
	X(nd_autoaccuratelinklimit, Int, 2, 0xA10)      /* a loaded node with no more links than this must be met exactly */ \
	X(nd_saferflags, Int, 0, 0xA10)                 /* 1 prints the flags of cover */ \
	X(nd_linkforcewidth, Int, -1, 0xA10)            /* units; widest link that is written, -1 any */
// clang-format on

FOR_EACH_NAV_CVAR(DECLARE_CONSOLE_VAR)

// Once for each run, when the node stores are made.
void RegisterNavCvars();
