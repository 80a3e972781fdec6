-- What a player's skills are worth. Each goes from 0 to 1.

-- Most health. As in the difficulty's own file, easy gives more of it and hard less.
function ApplySkill_health(skill)
	local factors = { [0] = 1.25, [2] = 0.8 }
	return 100 * (factors[GetIntCVar("game_difficulty_level")] or 1) * (1 + skill)
end

function ApplySkill_energy(skill) return 20 + 20 * skill end            -- most psychic energy
function ApplySkill_shield(skill) return 0.25 - 0.2 * skill end         -- share of it that sends caught bullets back
function ApplySkill_speed(skill) return 1 + 0.25 * skill end
function ApplySkill_accuracy(skill) return 1 - 0.5 * skill end          -- factor on the spread of shots
function ApplySkill_emotion_time(skill) return 1 + skill end
