// The ids of events, and the one list that names them.
#pragma once

#include "engine/types.h"

// Each row is an event id, numbered from 0, and the keyword by which settings texts name it. An event without a keyword is
// only sent by code and scripts.
//
// The comment behind each row lists the arguments in order: [optional], "-" for one that isn't read. That is usually the
// keyword itself, the first word of a settings line. Lengths are in game units, and entities are given by index unless the
// row says "name".
//
// One more event takes:
// - its row directly before ET_Null, because scripts and saved games know events by number
// - a handler in the EventTable of each class that takes it
// - its row in data/ENTITIES.md if it has a keyword, or in data/SCRIPTS.md if scripts send it
//
// One line for each row, however long it is.
// clang-format off
#define FOR_EACH_EVENT(X) \
	X(ET_Test, "test")                                             /* any, which are printed */ \
	X(ET_PlaySound, "playsound")                                   /* -, sound channel, sound */ \
	X(ET_SetEffect, "seteffect")                                   /* -, "texbits", texture bits */ \
	X(ET_Fire, "fire")                                             /* -, weapon type, "continued" for a further melee blow; others may leave both out */ \
	X(ET_PrecacheSound, "precachesound")                           /* -, sound */ \
	X(ET_FootStep, "footstep")                                     /* none; counts on the first animation channel only */ \
	X(ET_BoundBox, "bbox")                                         /* -, min, max; items also min, max of the box for picking up */ \
	X(ET_DuckedBoundBox, "bbox_ducked")                            /* -, min, max */ \
	X(ET_ViewOffset, "viewoffset")                                 /* -, vector from the origin to the eyes */ \
	X(ET_DuckedViewOffset, "viewoffset_ducked")                    /* -, vector */ \
	X(ET_WeaponOffset, "weaponoffset")                             /* -, vector from the origin to the weapon */ \
	X(ET_DuckedWeaponOffset, "weaponoffset_ducked")                /* -, vector */ \
	X(ET_Loopsound, "loopsound")                                   /* -, sound or "none", [milliseconds until it ends] */ \
	X(ET_ItemParms, "itemparms")                                   /* -, kind, amount, flag, sub-type */ \
	X(ET_StopAction, "stopaction")                                 /* -, action: a number for actors, "end_open" or "end_close" for items */ \
	X(ET_StopRagdollBlend, "stopragdollblend")                     /* none */ \
	X(ET_EscapeTimeout, "escapetimeout")                           /* nobody handles it */ \
	X(ET_Velocity, "velocity")                                     /* nobody handles it */ \
	X(ET_Sensitivity, "sensitivity")                               /* -, upper and lower bound of sight, the same of hearing; per cent */ \
	X(ET_MemorySettings, "memorysettings")                         /* -, reaction time, memory time, full delay time, no delay time (seconds), memory radius, keep-seeing distance, least radius, [jitter] */ \
	X(ET_VisibilitySettings, "visibilitysettings")                 /* -, half view angle (degrees), weights of angle and distance, a third value, near, far */ \
	X(ET_HumorCount, "humorcount")                                 /* nobody handles it */ \
	X(ET_MoveStopAngle, "movestopangle")                           /* -, degrees, 0.5 to 180 */ \
	X(ET_AimingParameters, "aimingparameters")                     /* nobody handles it */ \
	X(ET_YawRotateLimit, "yawrotatelimit")                         /* -, how far the aim goes up, and down; degrees, 0 to 90 */ \
	X(ET_TopRotateLimit, "toprotatelimit")                         /* -, degrees between body and legs, [a second limit, the limit when ducked] */ \
	X(ET_TurnSpeed, "turnspeed")                                   /* -, speeds of aim, body, legs */ \
	X(ET_Mass, "mass")                                             /* -, mass */ \
	X(ET_Side, "side")                                             /* -, party */ \
	X(ET_AddWeapon, "addweapon")                                   /* actors: -, weapon, [parameter file]; players: weapon */ \
	X(ET_BehaviorSettings, "behaviorsettings")                     /* -, words, each sets a flag */ \
	X(ET_CriticalDamage, "criticaldamage")                         /* -, share of the full health that makes a hit critical, share below which every hit is */ \
	X(ET_WeaponTiming, "weapontiming")                             /* -, attack type, seconds between shots */ \
	X(ET_DisableAttackType, "disableattacktype")                   /* -, attack type */ \
	X(ET_EnableAttackType, "enableattacktype")                     /* -, attack type */ \
	X(ET_DisableAttacking, "disableattacking")                     /* none */ \
	X(ET_EnableAttacking, "enableattacking")                       /* none */ \
	X(ET_EnemyDetector, "enemydetector")                           /* -, ["on" or "off"] */ \
	X(ET_AddSound, "addsound")                                     /* -, sound type, sound */ \
	X(ET_AddSoundProfile, "addsoundprofile")                       /* -, profile */ \
	X(ET_MonsterType, "monstertype")                               /* -, monster type of the brain file */ \
	X(ET_Healths, "healths")                                       /* -, health, [highest health] */ \
	X(ET_PathfinderSettings, "pathfindersettings")                 /* -, weight of nodes that others occupy, search cone (degrees) */ \
	X(ET_ObstacleParameters, "obstacleparameters")                 /* -, number of sensors, [reach, force, a third value] */ \
	X(ET_ObstacleSensor, "obstaclesensor")                         /* -, force weight, side weight, length factor, yaw, pitch, start distance, mount offset, walkable angle, "selfbbox" or min and max of a box, [flags] */ \
	X(ET_SetLevelKey, nullptr)                                     /* nobody handles it */ \
	X(ET_Shoot, nullptr)                                           /* ignored */ \
	X(ET_BodyType, "bodytype")                                     /* -, body type, [words, each sets a flag] */ \
	X(ET_PickupSound, "pickupsound")                               /* -, sound */ \
	X(ET_SetVariable, "setvariable")                               /* -, variable, value */ \
	X(ET_BossPriority, "bosspriority")                             /* -, priority: the highest leads the squad */ \
	X(ET_ActorScript, "actorscript")                               /* -, file of the party's folder, without its ending */ \
	X(ET_Children, "children")                                     /* nobody handles it */ \
	X(ET_AlarmDistance, "alarmdistance")                           /* -, alarm type, distance */ \
	X(ET_MonsterMetaType, "monstermetatype")                       /* -, meta type, monster type */ \
	X(ET_AllowJump, "allowjump")                                   /* -, ["on" or "off"] */ \
	X(ET_AllowDuck, "allowduck")                                   /* -, ["on" or "off"] */ \
	X(ET_AllowSpeed, "allowspeed")                                 /* -, ["on" or "off"] */ \
	X(ET_DropMode, "dropmode")                                     /* -, "weapon_used" or "none" */ \
	X(ET_DropWeapon, nullptr)                                      /* none */ \
	X(ET_JumpParameters, "jumpparameters")                         /* -, two values, the farthest leap, one more value */ \
	X(ET_ManualWakeUp, "manualwakeup")                             /* ["on" or "off"] */ \
	X(ET_BuiltInWeapon, "builtinweapon")                           /* -, 0 or 1 */ \
	X(ET_SetEntityName, "setentityname")                           /* -, name */ \
	X(ET_VehicleType, "vehicletype")                               /* -, "stationary" or "vehicle" */ \
	X(ET_VehicleDriverOffset, "vehicledriveroffset")               /* -, vector */ \
	X(ET_VehicleCameraOffset, "vehiclecameraoffset")               /* -, vector */ \
	X(ET_VehicleLRBounds, "vehiclelrbounds")                       /* -, least and greatest turn to the side, degrees */ \
	X(ET_VehicleUDBounds, "vehicleudbounds")                       /* -, least and greatest tilt, degrees */ \
	X(ET_VehicleWeapon, "vehicleweapon")                           /* -, weapon, [parameter file] */ \
	X(ET_VehicleAmmo, "vehicleammo")                               /* -, amount */ \
	X(ET_VehicleHidesCrew, "vehiclehidescrew")                     /* -, 0 or 1 */ \
	X(ET_VehiclePhysParms, "vehiclephysparms")                     /* -, [aim speed, highest turn speed, time to reach it, launch delay, reload time] */ \
	X(ET_VehicleMountDistance, "vehiclemountdistance")             /* -, distance */ \
	X(ET_VehicleLRBone, "vehiclelrbone")                           /* -, tag that turns to the side */ \
	X(ET_VehicleUDBone, "vehicleudbone")                           /* -, tag that tilts */ \
	X(ET_VehicleIgnoreCollisions, "vehicleignorecollisions")       /* none */ \
	X(ET_VehicleUDInvert, "vehicleudinvert")                       /* none */ \
	X(ET_VehicleCameraSmoothTime, "vehiclecamerasmoothtime")       /* -, two intervals, two weights: of the place, of the lag */ \
	X(ET_VehicleDontShowUD, "vehicledontshowud")                   /* none */ \
	X(ET_VehicleRotateDriverXZ, "vehiclerotatedriverxz")           /* none */ \
	X(ET_DamageModel, "damagemodel")                               /* -, model of the broken object */ \
	X(ET_DamageParms, "damageparms")                               /* -, effect: of the death of vehicles, of hits on destructible objects */ \
	X(ET_AddToDiary, "add2diary")                                  /* -, entry */ \
	X(ET_SetFX, "setfx")                                           /* -, "bulletfx", "grenade_smoke", "statis_fx", "marlek_fx" or "glasses" */ \
	X(ET_SwipeOn, "swipeon")                                       /* nobody handles it */ \
	X(ET_SwipeOff, "swipeoff")                                     /* nobody handles it */ \
	X(ET_Hide, "hide")                                             /* -, 1 hides, 0 shows */ \
	X(ET_Autorotate, "autorotate")                                 /* ignored */ \
	X(ET_LoadPhysicFile, "loadphysicfile")                         /* -, file */ \
	X(ET_SetPhysicSurface, "setphysicsurface")                     /* -, surface */ \
	X(ET_VisibilityDistance, "visibilitydistance")                 /* -, far distance, near distance */ \
	X(ET_SetAmmo, "setammo")                                       /* -, ammunition type or "<all>", amount */ \
	X(ET_SetExplosionType, "setexplosiontype")                     /* ignored */ \
	X(ET_Splinter, "splinter")                                     /* -, model, [vector, number, effect word] */ \
	X(ET_TemplateScript, "templatescript")                         /* -, template */ \
	X(ET_PhysicHealths, "physichealths")                           /* -, health, [effect of its destruction] */ \
	X(ET_VisibleWeapons, "visibleweapons")                         /* -, weapons in one text */ \
	X(ET_HiddenWeapons, "hiddenweapons")                           /* -, weapons in one text */ \
	X(ET_ManualSleep, "manualsleep")                               /* ["on" or "off"] */ \
	X(ET_DisablePhysic, "disablephysic")                           /* none */ \
	X(ET_EnablePhysic, "enablephysic")                             /* [1 restarts the wait for sleep] */ \
	X(ET_Delete, "delete")                                         /* none */ \
	X(ET_NoVelLimit, "novellimit")                                 /* -, ["off"] */ \
	X(ET_OnlyForcedPush, "onlyforcedpush")                         /* none */ \
	X(ET_MoveablePhysic, "moveablephysic")                         /* -, "on" or "off", ["nomove"] */ \
	X(ET_ShootableEntity, "shootableentity")                       /* -, "on" or "off", ["noshot"]; others than physics objects need none */ \
	X(ET_DetachTimer, "detachtimer")                               /* -, about how many milliseconds a broken-off part stays */ \
	X(ET_Flame, "flame")                                           /* [milliseconds, 0 for a fire that only shows, effect of its destruction] */ \
	X(ET_PhysicShadowTemplate, "physicshadowtemplate")             /* -, template */ \
	X(ET_PhysicFlameSettings, "physicflamesettings")               /* -, milliseconds that it burns, ["flamingalways"] */ \
	X(ET_PhysicControlTouchScanners, "physiccontroltouchscanners") /* -, 0 or 1: whether triggers notice it */ \
	X(ET_ShellShockParameters, "shellshockparameters")             /* -, pause (seconds), shock threshold, pain decay a second, least time, pain threshold, chance of strong pain, of losing the weapon (per cent) */ \
	X(ET_JointOverForce, "jointoverforce")                         /* -, push that breaks its joints, ["gradual": pushes add up] */ \
	X(ET_SaferBoundValues, "saferboundvalues")                     /* -, least distance from the threat, way back, half the width of the way, longest way */ \
	X(ET_MeleeDistances, "meleedistances")                         /* -, distance to draw the melee weapon, the same without ammunition, to put it away, the same without ammunition */ \
	X(ET_ContactDamage, "contactdamage")                           /* height, counted from where it is now */ \
	X(ET_WeaponProfile, "weaponprofile")                           /* vehicles: -, party, file below scripts/ */ \
	X(ET_Extinguisher, "extinguisher")                             /* -, thrust, longest and shortest time (milliseconds), chance that it works, that it explodes (per cent) */ \
	X(ET_FirstEffect, "firsteffect")                               /* -, effect, shortest and longest time (milliseconds), chance (per cent) */ \
	X(ET_NoStorm, "nostorm")                                       /* none */ \
	X(ET_KickMass, "kickmass")                                     /* -, factor of pushes by blasts, by bullets */ \
	X(ET_FullLockNode, "fulllocknode")                             /* -, "on" or "off" */ \
	X(ET_DisableMonsterSounds, "disablemonstersounds")             /* seconds of silence */ \
	X(ET_StartShield, "startshield")                               /* players: energy, 0 ends it; creatures: on, least energy, radius */ \
	X(ET_DropAttachedItem, "dropattacheditem")                     /* [item slot; else all] */ \
	X(ET_PhysicControlDestruction, "physiccontroldestruction")     /* [1 protects from pushes, 0 ends that] */ \
	X(ET_TeleportPlayerToThis, nullptr)                            /* none */ \
	X(ET_Bleed, nullptr)                                           /* none */ \
	X(ET_Explosion, nullptr)                                       /* effect, -, radius, damage, push */ \
	X(ET_ScriptActorTurn, nullptr)                                 /* mode, whether the angle is relative, degrees */ \
	X(ET_ScriptActorSelectWeapon, "script_actor_select_weapon")    /* weapon; a line has its keyword first */ \
	X(ET_ScriptActorAttack, "script_actor_attack")                 /* attack mode; a line has its keyword first */ \
	X(ET_ScriptWeaponVisible, nullptr)                             /* 0 or 1 */ \
	X(ET_ScriptTurnScripted, nullptr)                              /* -, "on" or "off" */ \
	X(ET_ScriptTurnCorpse, nullptr)                                /* [1 drops the weapons] */ \
	X(ET_SetForce, nullptr)                                        /* force; nobody handles it */ \
	X(ET_SetTexBits, "settexbits")                                 /* texture bits */ \
	X(ET_Pause, nullptr)                                           /* 1 pauses the animation, 0 goes on */ \
	X(ET_SetEnemy, nullptr)                                        /* creature, by index or name */ \
	X(ET_SetBehavior, "setbehavior")                               /* behaviour with its parameters, in one text */ \
	X(ET_SetMonsterType, nullptr)                                  /* monster type */ \
	X(ET_SetMetaMonsterType, nullptr)                              /* meta type */ \
	X(ET_SetScriptCam, nullptr)                                    /* 0 ends the scene, others begin it */ \
	X(ET_FleshHitSound, nullptr)                                   /* none */ \
	X(ET_ForceWakeUp, nullptr)                                     /* none */ \
	X(ET_ForceSleep, nullptr)                                      /* none */ \
	X(ET_DamageActivators, nullptr)                                /* damage, strength and direction of the push */ \
	X(ET_SetAnim, nullptr)                                         /* animation */ \
	X(ET_SetUpperAnim, nullptr)                                    /* animation */ \
	X(ET_SetLowerAnim, nullptr)                                    /* animation */ \
	X(ET_SetPosition, nullptr)                                     /* x, y, z */ \
	X(ET_Die, nullptr)                                             /* none */ \
	X(ET_DeleteEnemy, nullptr)                                     /* unique id of the enemy */ \
	X(ET_ResetForcedEnemy, nullptr)                                /* none */ \
	X(ET_ScriptedDamage, nullptr)                                  /* attacker, damage, flag words in one text, strength of the push */ \
	X(ET_InflictDamage, nullptr)                                   /* what hits, attacker, damage, means of death with flags, push, [start, point of the hit, hit zone, flags] */ \
	X(ET_SetUpdateInterval, nullptr)                               /* ignored */ \
	X(ET_TriggerParms, nullptr)                                    /* doors: -, type keywords in one text */ \
	X(ET_OpenDoor, nullptr)                                        /* 1 opens, 0 closes, ["left" or "right", factor of the duration] */ \
	X(ET_LockDoor, nullptr)                                        /* 1 locks, 0 unlocks */ \
	X(ET_AddToTriggerList, nullptr)                                /* entity that uses it, kind of use (joints: 1 or 2, the side) */ \
	X(ET_InflictShockWave, nullptr)                                /* players: push; actors: [seconds of shock] */ \
	X(ET_ForceMove, nullptr)                                       /* velocity, 0 adds it, 1 sets it */ \
	X(ET_UserInput, nullptr)                                       /* number of the command */ \
	X(ET_MovementTrace, nullptr)                                   /* nobody handles it */ \
	X(ET_RescanActivators, nullptr)                                /* none */ \
	X(ET_MountTechnics, nullptr)                                   /* ignored */ \
	X(ET_DismountTechnics, nullptr)                                /* none */ \
	X(ET_AISound, nullptr)                                         /* source, alarm type, [place of the sound, or the victim] */ \
	X(ET_Incarnate, nullptr)                                       /* creature */ \
	X(ET_Untie, nullptr)                                           /* none */ \
	X(ET_RemovingFromWorld, nullptr)                               /* entity that goes */ \
	X(ET_ManualControl, nullptr)                                   /* user, 1 begins, 0 ends */ \
	X(ET_Active, "active")                                         /* 1 or 0, [triggers: activator] */ \
	X(ET_NextWeapon, nullptr)                                      /* client, when the entity manager hands it on; else none */ \
	X(ET_PrevWeapon, nullptr)                                      /* as ET_NextWeapon */ \
	X(ET_Weapon, nullptr)                                          /* client (for the entity manager), weapon slot */ \
	X(ET_Solid, nullptr)                                           /* 1 or 0 */ \
	X(ET_WakeUpActors, nullptr)                                    /* player who moved */ \
	X(ET_KickAngle, nullptr)                                       /* pitch, yaw, and of each of the two: limit, speed, return speed, return acceleration */ \
	X(ET_KickCamera, nullptr)                                      /* direction, amount; speed, acceleration, return speed, return acceleration and limit of the shift; the same five of the turn */ \
	X(ET_MsgToLastActivator, nullptr)                              /* client effect, text */ \
	X(ET_RadioToLastActivator, nullptr)                            /* sound */ \
	X(ET_WalkingOn, nullptr)                                       /* who walks on it */ \
	X(ET_WalkingOff, nullptr)                                      /* who leaves it */ \
	X(ET_Effect, nullptr)                                          /* client effect */ \
	X(ET_LockUnlockNodes, nullptr)                                 /* 0 locks the navigation nodes, 1 frees them */ \
	X(ET_PushPhysics, nullptr)                                     /* who pushes, strength, point of the hit, source, [id of the part that is hit, flags] */ \
	X(ET_PullPhysics, "pullphysics")                               /* [seconds] to hold it where it is; target point, id of the body to pull for one frame */ \
	X(ET_ApplyForcePhysics, nullptr)                               /* ignored */ \
	X(ET_ForceUpdateGeom, nullptr)                                 /* none */ \
	X(ET_PushSplinters, nullptr)                                   /* start of the hit, which nobody reads */ \
	X(ET_RoomEnabled, nullptr)                                     /* none */ \
	X(ET_CrashGlass, nullptr)                                      /* start and end of the hit */ \
	X(ET_SMVarChangeNotification, nullptr)                         /* variable of the state machines */ \
	X(ET_Detonate, "detonate")                                     /* none */ \
	X(ET_AttachModel, "attachmodel")                               /* nobody handles it */ \
	X(ET_CastEffect, "casteffect")                                 /* way to cast it (the line's keyword), effect, [name of the other entity, or the animation channel that counts] */ \
	X(ET_CastEffectTag, "casteffect_tag")                          /* -, effect, tag, [animation channel that counts, -1 turns it round] */ \
	X(ET_SetTimer, nullptr)                                        /* timer, seconds */ \
	X(ET_StopTimer, nullptr)                                       /* timer */ \
	X(ET_ThrowGrenade, nullptr)                                    /* nobody handles it */ \
	X(ET_AIVisible, nullptr)                                       /* nobody handles it */ \
	X(ET_Unfreeze, nullptr)                                        /* milliseconds to wait */ \
	X(ET_StopEffect, "stopeffect")                                 /* -, effect */ \
	X(ET_ManualDoor, nullptr)                                      /* 1 begins, 0 ends control by hand */ \
	X(ET_LinkEntity, nullptr)                                      /* name of the entity that follows this one, tag */ \
	X(ET_TakeWeapon, "take_weapon")                                /* weapon, spread to the side, spread up and down */ \
	X(ET_ActorShoot, "actor_shoot")                                /* seconds, seconds between shots, mode 0 to 2 */ \
	X(ET_HitEffect, nullptr)                                       /* effect of a surface */ \
	X(ET_SetMoveMode, "setmovemode")                               /* mode, [name of an entity, "collide" or "notcollide"] */ \
	X(ET_EnableLuaCallback, nullptr)                               /* none */ \
	X(ET_SetForcedAttack, "setforcedattack")                       /* attack type */ \
	X(ET_ForceTarget, "forcetarget")                               /* [name of the target; else it is free again] */ \
	X(ET_Owner, nullptr)                                           /* -, entity to follow */ \
	X(ET_UniqueActivators, nullptr)                                /* -, indices or names of all who may activate it */ \
	X(ET_Teleport, nullptr)                                        /* -, entity whose place it takes, by index or name */ \
	X(ET_Blink, "blink")                                           /* -, 1 or 0 */ \
	X(ET_LuaEventUse, "luaeventuse")                               /* words, each asks for a script callback */ \
	X(ET_AttachItem, "attachitem")                                 /* item slot's name */ \
	X(ET_DetachItem, "detachitem")                                 /* item slot's name */ \
	X(ET_SpawnBloodPool, "spawnbloodpool")                         /* none */ \
	X(ET_RemoveMarks, nullptr)                                     /* none */ \
	X(ET_RemoveWeapon, "removeweapon")                             /* [weapon; else all] */ \
	X(ET_AimAt, nullptr)                                           /* name of an entity; actors: [smoothing, least and greatest yaw, least and greatest pitch] */ \
	X(ET_StopSpawnParticles, "stopspawnparticles")                 /* none */ \
	X(ET_DeleteEntityInBox, nullptr)                               /* -, type keywords */ \
	X(ET_AlwaysBlink, "always_blink")                              /* [0 ends it] */ \
	X(ET_ReloadDistance, nullptr)                                  /* distance of the cover for reloading */ \
	X(ET_SpyMode, nullptr)                                         /* [1 begins it; else it ends] */ \
	X(ET_ForceMount, nullptr)                                      /* name of the vehicle; who sits in one gets out instead */ \
	X(ET_ShockStatesTime, nullptr)                                 /* seconds of each stage of a shock */ \
	X(ET_SpawnTorpedo, "spawn_torpedo")                            /* tag, end of the torpedo's name */ \
	X(ET_EnemyDetected, "enemydetected")                           /* who saw it, enemy (both by index), a number for the squad's memory */ \
	X(ET_AnimGroup, "anim_group")                                  /* -, group, weapons that use it */ \
	X(ET_Respawn, nullptr)                                         /* none */ \
	X(ET_ChangeModel, nullptr)                                     /* -, model */ \
	X(ET_ChangeWeaponType, nullptr)                                /* -, weapon slot; 4, the quick grenade, takes the next kind */ \
	X(ET_SetSpectatorMode, nullptr)                                /* whom to watch */ \
	X(ET_IgnoreStatis, nullptr)                                    /* 1 or 0 */ \
	X(ET_UpdateEmotionStatus, nullptr)                             /* energy to add */ \
	X(ET_SetLuaSM, nullptr)                                        /* state machine */ \
	X(ET_SetCustomMode, "setcustommode")                           /* 1 or 0 */ \
	X(ET_SetDamageFactor, "setdamagefactor")                       /* [factor, its rate, seconds that it holds] */ \
	X(ET_BlockMount, nullptr)                                      /* [0 allows it again] */ \
	X(ET_SetScanItemRay, nullptr)                                  /* [length; else that of the setting] */ \
	X(ET_SendBehaviorEvent, nullptr)                               /* type, entity, number, text */ \
	X(ET_SendLuaSMEvent, nullptr)                                  /* type, entity, number, text */ \
	X(ET_ObtainedItem, "obtained_item")                            /* none */ \
	X(ET_NotDropAttachedItems, nullptr)                            /* 1 or 0 */ \
	X(ET_CustomEvent, "custom_event")                              /* -, [text for the script] */ \
	X(ET_AttachSlotOnly, nullptr)                                  /* numbers of item slots; all others are emptied */ \
	X(ET_WeaponLock, nullptr)                                      /* 1 or 0 */ \
	X(ET_SetDamageMult, nullptr)                                   /* factor, a whole number */ \
	X(ET_NoRender, nullptr)                                        /* 1 or 0 */ \
	X(ET_DeleteTimer, nullptr)                                     /* milliseconds */ \
	X(ET_DipictInHUD, "dipict_in_hud")                             /* client effect, [text, 1 or 0] */ \
	X(ET_TexBitsRandomCount, "tex_bits_random_count")              /* -, number of textures to choose from */ \
	X(ET_AllowedItemGroups, "allowed_item_groups")                 /* -, groups, of which one is chosen */ \
	X(ET_MeleePositions, "meleepositions")                         /* -, height of the blow at low targets, at others */ \
	X(ET_EnableShadow, nullptr)                                    /* [0 switches it off] */ \
	X(ET_BlockWpnAimToMe, nullptr)                                 /* [1 or 0] */ \
	X(ET_ActorWeaponProfile, nullptr)                              /* weapon, profile */ \
	X(ET_NotUseMetalMark, "notusemetalmark")                       /* [0 ends it] */ \
	X(ET_VelocityKoeff, "velocitykoeff")                           /* -, factor of the speed */ \
	X(ET_Undead, "undead")                                         /* -, [0 ends it] */ \
	X(ET_EnableAiming, nullptr)                                    /* -, [0 forbids it] */ \
	X(ET_ClearCollideBits, nullptr)                                /* bits, all of them together */ \
	X(ET_FreeDoor, nullptr)                                        /* ragdoll that lies in it */ \
	X(ET_TeamSide, nullptr)                                        /* team */ \
	X(ET_Null, nullptr)
// clang-format on

// ET_Null stands for no event and is never handled.
enum EventId : i32 {
#define EVENT_ENUMERATOR(id, keyword) id,
	FOR_EACH_EVENT(EVENT_ENUMERATOR)
#undef EVENT_ENUMERATOR
		ET_NumberOfEvents
};

struct EventInfo {
	const char* name;    // "ET_Fire", the constant's name in scripts
	const char* keyword; // "fire", or null
};

// Indexed by id, from 0 to ET_NumberOfEvents itself, which scripts know too.
extern const EventInfo g_EventInfo[ET_NumberOfEvents + 1];

static_assert(ET_TeamSide == 270, "scripts and saved games know events by number: a new one stands directly before ET_Null");
