// The console variables of the navigation.
#pragma once

#include "game/core/console_var.h"

#define FOR_EACH_NAV_CVAR(X) \
	X(nd_drawroomradius, Int, 0, 0xA10) \
	X(nd_drawnoderadius, Float, 0.0f, 0xA10) \
	X(nd_drawsaferadius, Float, 0.0f, 0xA10) \
	X(nd_drawsafers, Int, 0, 0xA10) \
	X(nd_drawcamper, Int, 0, 0xA10) \
	X(nd_drawnearnode, Float, 5000.0f, 0xA10) \
	X(nd_drawoccupied, Int, 0, 0xA10) \
	X(nd_drawfindermarks, Int, 0, 0xA10) \
	X(nd_drawpathnodes, Int, 0, 0xA10) \
	X(nd_drawlinks, Int, 0, 0xA10) \
	X(nd_drawlinksinfo, Int, 0, 0xA10) \
	X(nd_drawpaths, Int, 0, 0xA10) \
	X(nd_drawmapcells, Int, 0, 0xA10) \
	X(nd_drawnearnodecell, Float, 5000.0f, 0xA10) \
	X(nd_linkfilterdist, Float, 550.0f, 0xA10) \
	X(nd_linkfilterfactor, Float, 3.0f, 0xA10) \
	X(nd_linklengthmax, Float, 9000.0f, 0xA10) \
	X(nd_linkgroundheight, Float, 1000.0f, 0xA10) \
	X(nd_linkgrounddifference, Float, 330.0f, 0xA10) \
	X(nd_linkgrounddifferenceflag, Float, 100.0f, 0xA10) \
	X(nd_linkgroundstep, Float, 20.0f, 0xA10) \
	X(nd_linkheightdeltamax, Float, 2000.0f, 0xA10) \
	X(nd_linkwidthmin, Float, 600.0f, 0xA10) \
	X(nd_linkyawmax, Float, 45.0f, 0xA10) \
	X(nd_linkslopingheight, Float, 100.0f, 0xA10) \
	X(nd_linkdoorfilterfactor, Float, 1.5f, 0xA10) \
	X(nd_linkdoorfilterangle, Float, 20.0f, 0xA10) \
	X(nd_pathheightmin, Float, 1000.0f, 0xA10) \
	X(nd_autonodeside, Float, 2000.0f, 0xA10) \
	X(nd_autonodeboxside, Float, 300.0f, 0xA10) \
	X(nd_autonodeboxheight, Float, 1600.0f, 0xA10) \
	X(nd_autonodefractionlimit, Float, 0.5f, 0xA10) \
	X(nd_autonodecloselimit, Float, 1300.0f, 0xA10) \
	X(nd_analizelimit, Int, 16384, 0xA10) \
	X(nd_autonodeupperfactor, Float, 1.0f, 0xA10) \
	X(nd_alignnodeheight, Float, 1600.0f, 0xA10) \
	X(nd_alignnoderadius, Float, 600.0f, 0xA10) \
	X(nd_alignnodelowerlimit, Float, 800.0f, 0xA10) \
	X(nd_alignnodelowerside, Float, 50.0f, 0xA10) \
	X(nd_alignnodeedgefactor, Float, 2.0f, 0xA10) \
	X(nd_alignnodeedgeforce, Float, 1.1f, 0xA10) \
	X(nd_aligndigupmarkforce, Float, 0.001f, 0xA10) \
	X(nd_alignnodeforce, Float, 500.0f, 0xA10) \
	X(nd_alignwallforce, Float, 300.0f, 0xA10) \
	X(nd_alignnoderelaxdist, Float, 3000.0f, 0xA10) \
	X(nd_alignforcelimit, Float, 0.0f, 0xA10) \
	X(nd_alignwallrelaxdist, Float, 2000.0f, 0xA10) \
	X(nd_nodeeditor, Int, 0, 0xA10) \
	X(nd_saferradius, Float, 1000.0f, 0xA10) \
	X(nd_nodecellvertdiff, Float, 100.0f, 0xA10) \
	X(nd_indexfilterfactor, Float, 2.0f, 0xA10) \
	X(nd_tacticnumber, Int, 0, 0xA10) \
	X(nd_minnoderadius, Float, 450.0f, 0xA10) \
	X(nd_nodeupperdist, Float, 300.0f, 0xA10) \
	X(nd_analizespeed, Int, 10, 0xA10) \
	X(nd_digupforce, Float, 500.0f, 0xA10) \
	X(nd_testsectors, Float, 12.0f, 0xA10) \
	X(nd_maxnoderadius, Float, 3000.0f, 0xA10) \
	X(nd_maxnodeheight, Float, 4000.0f, 0xA10) \
	X(nd_nodecloselimit, Float, 450.0f, 0xA10) \
	X(nd_log, Int, 0, 0xA10) \
	X(nd_emulatemovefactor, Float, 1.5f, 0xA10) \
	X(nd_emulatemovestep, Float, 150.0f, 0xA10) \
	X(nd_pathheightnormal, Float, 1800.0f, 0xA10) \
	X(nd_pathwidthnormal, Float, 900.0f, 0xA10) \
	X(nd_pathheightstep, Float, 50.0f, 0xA10) \
	X(nd_pathwidthstep, Float, 50.0f, 0xA10) \
	X(nd_fulllinktest, Int, 1, 0xA10) \
	X(nd_noderoomradiusmax, Float, 40000.0f, 0xA10) \
	X(nd_noderoomradiusdelta, Float, 500.0f, 0xA10) \
	X(nd_drawwallpitch, Int, 0, 0xA10) \
	X(nd_noderadiustype, Int, 0, 0xA10) \
	X(nd_popupdoorlinkerror, Int, 1, 0x214) \
	X(nd_linkautoheightdiff, Float, 300.0f, 0xA10) \
	X(nd_drawlinktextinfo, Int, 0, 0xA10) \
	X(nd_maxtracedistance, Float, 40000.0f, 0xA10) \
	X(nd_groupgridstep, Float, 1000.0f, 0xA10) \
	X(nd_groupnodecount, Int, 5, 0xA10) \
	X(nd_drawsaferbox, Int, 0, 0xA10) \
	X(nd_saferboxside, Float, 600.0f, 0xA10) \
	X(nd_drawtelekineticflag, Float, 1.0f, 0xA10) \
	X(nd_drawflynodes, Int, 0, 0xA10) \
	X(nd_drawdbgsaferentity, Int, 0, 0xA10) \
	X(nd_autoaccuratelinklimit, Int, 2, 0xA10) \
	X(nd_saferflags, Int, 0, 0xA10) \
	X(nd_linkforcewidth, Int, -1, 0xA10)

FOR_EACH_NAV_CVAR(DECLARE_CONSOLE_VAR)

// Once for each run, when the node stores are made.
void RegisterNavCvars();
