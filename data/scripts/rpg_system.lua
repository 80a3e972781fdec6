-- What a player's skills are worth. Each goes from 0 to 1.

function ApplySkill_health(skill) return 100 + 100 * skill end          -- most health
function ApplySkill_energy(skill) return 20 + 20 * skill end            -- most psychic energy
function ApplySkill_shield(skill) return 0.25 - 0.2 * skill end         -- share of it that sends caught bullets back
function ApplySkill_speed(skill) return 1 + 0.25 * skill end
function ApplySkill_accuracy(skill) return 1 - 0.5 * skill end          -- factor on the spread of shots
function ApplySkill_emotion_time(skill) return 1 + skill end
