-- Runs last, when every entity of the level is there.

-- Somebody stands at the door to the yard, or has left it.
function OnActivate_yard_plate(trigger, activator, on)
	if on == 1 then
		sample.door_openings = sample.door_openings + 1
		PostQEvent("door_yard", ET_SetAnim, "open")
	else
		PostQEvent("door_yard", ET_SetAnim, "close")
	end
	PostQEvent("door_yard", ET_OpenDoor, on)
end

-- The lamp's switch has been used.
function OnActivate_lamp_use(trigger, activator, on)
	PostQEvent("lamp_switch", ET_Active, on)
	PostQEvent("lamp_switch", ET_SetAnim, on == 1 and "on" or "off")
end
