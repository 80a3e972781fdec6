-- A player who strikes or aims well gets into a special state for a while.

local KNIFE_HITS, HEADSHOTS = 3, 3      -- how many of them bring the state
local WINDOW = 6                        -- seconds in which the next one counts
local POINTS = 2                        -- for skills, after each level

function OnStartEmotionSystem(status, system)
	system.m_nPerLevelBonusPoints = POINTS
	-- The field reaches from 2 to 5 m with full energy. Somebody who shoots from inside it hits, and soldiers see 40 m far.
	system.m_fFactorMinRadius, system.m_fFactorMaxRadius = 20, 50
end

local function start(system, emotion, seconds, modifiers)
	if system:IsEmotionActive(emotion) then return end
	local state = system:ActivateEmotion(emotion, seconds)
	for modifier, factor in pairs(modifiers) do
		state:AddModifier(modifier, factor)
	end
end

function OnProcessEmotionEvent(event, status, system)
	if event == ESE_MONSTER_KILLED_KNIFE then
		status.m_nKnifeHitCounter = status.m_nKnifeHitCounter + 1
		status.m_fKnifeHitTimer = WINDOW * status.m_fKnifeHitTimerScale
		if status.m_nKnifeHitCounter >= KNIFE_HITS then
			status.m_nKnifeHitCounter = 0
			start(system, EET_BERSERK, system.m_fBerserkTime * status.m_fBerserkTimeMultiplier,
				{ [EMT_ARMOR] = 2, [EMT_HEALTH] = 5 })
		end
	elseif event == ESE_MONSTER_KILLED_HEADSHOT then
		status.m_nHeadshotCounter = status.m_nHeadshotCounter + 1
		status.m_fHeadshotTimer = WINDOW * status.m_fHeadshotTimerScale
		if status.m_nHeadshotCounter >= HEADSHOTS then
			status.m_nHeadshotCounter = 0
			status.m_nNumTripleHeadshots = status.m_nNumTripleHeadshots + 1
			start(system, EET_SNIPER, system.m_fSniperTime * status.m_fSniperTimeMultiplier, { [EMT_DAMAGE] = 1.5 })
		end
	end
end
