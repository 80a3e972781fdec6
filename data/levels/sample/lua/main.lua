-- Runs last, when every entity of the level is there.

local function move_door(door, on)
	PostQEvent(door, ET_SetAnim, on == 1 and "open" or "close")
	PostQEvent(door, ET_OpenDoor, on)
end

-- Somebody stands at the door to the yard, or has left it.
function OnActivate_yard_plate(trigger, activator, on)
	sample.door_openings = sample.door_openings + on
	move_door("door_yard", on)
end

-- The lever opens the gate to the field, and shuts it the next time. Soldiers don't try a locked door.
function OnActivate_gate_lever(trigger, activator, on)
	PostQEvent("door_gate", ET_LockDoor, 1 - on)
	move_door("door_gate", on)
end

-- With several players everybody waits as a spectator until he wants to play.
function OnPlayerRespawnCommand(player, buttons)
	PostQEvent(player, ET_SetSpectatorMode, 4095)
	PostQEvent(player, ET_Respawn)
end

-- A player's field pushes other players out of it. Without this it would reach 50 m, because games with several players don't load
-- scripts/emotion_system.lua.
if not OnStartEmotionSystem then
	function OnStartEmotionSystem(status, system)
		system.m_fFactorMinRadius, system.m_fFactorMaxRadius = 20, 50
	end
end

-- The lamp is dark or lit, and changes when an event with the other number comes.
local function turn(on)
	return function(info)
		PostQEvent(info.self_id, ET_Active, on)
		PostQEvent(info.self_id, ET_SetAnim, on == 1 and "on" or "off")
		con_print("lamp", on)
	end
end

RegisterSM({
	init = { on_entry = turn(0), on_script_event = function(info) return info.ev.number == 1 and "lit" end },
	lit = { on_entry = turn(1), on_script_event = function(info) return info.ev.number == 0 and "init" end }
}, "lamp")
PostQEvent("lamp_switch", ET_SetLuaSM, "lamp")

-- Its switch has been used.
function OnActivate_lamp_use(trigger, activator, on)
	PostQEvent("lamp_switch", ET_SendLuaSMEvent, "used", activator, on)
end

-- It burns during an alarm.
function OnChangeSMVar_alarm(name, before, now)
	PostQEvent("lamp_switch", ET_SendLuaSMEvent, name, nil, now)
end

-- Something hits the fence: up to 300 it holds.
function OnChangeSMVar_fence_hit(name, before, now)
	local from = QVec3:new(17000, 450, 9500)
	PostQEvent("fence_middle", ET_PushPhysics, 0, now, QVec3:new(17000, 450, 10500), from)
end

-- The player hears the bell, and his compass shows him the bandages.
function OnLevelStart()
	local player = GetPlayer()
	if not player then return end
	local bandages = EntityPtr("bandages", "CEntity")
	SPT_PlayFXSound(g_pEM:FindEntityByName("bell"), "waves/bell")
	SetCompasTarget(bandages:ID(), "medikit")
	g_pEM:HUDControl(player, true, "hint", "show", "Bandages, " .. math.floor(player:GetDistanceTo(bandages) / 1000) .. " m")
end
