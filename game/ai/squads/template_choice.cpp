// Chooses the template that a squad follows, and distributes the roles.
//
// The conditions rate the templates of the squad's type. The running template is kept while it is nearly as good as the
// best. Otherwise the new one is drawn at random, with the square of its rating as its weight.
#include <algorithm>
#include <limits>

#include "game/ai/ai_manager.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"

namespace {
// The entries of the group that are still in question, with their tickets.
struct Lottery {
	bool IsIn(i32 candidate) const { return isIn & (1u << candidate); }
	void Remove(i32 candidate) {
		isIn &= ~(1u << candidate);
		total -= tickets[candidate];
	}

	u32 isIn = 0;
	u32 total = 0;
	u32 tickets[MAX_TEMPLATE_CANDIDATES] = {};
	i32 best = -1; // even if it doesn't fit the situation, because it is better than none
	f32 bestWeight = -1;
	f32 currentWeight = -1; // for the running template
};
} // namespace

// The numbers are small enough for the sum of all candidates to fit into 32 bits.
static u32 GetTickets(f32 weight) {
	static constexpr f32 MOST = 67108863, NONE = 0.1f;
	const f32 tickets = weight * weight;
	return tickets > 1 ? u32(std::min(tickets, MOST)) : tickets > NONE ? 1u : 0u;
}

static i32 Draw(const Lottery& lottery) {
	const u32 high = u32(Random());
	Random();
	const u32 middle = u32(Random());
	Random();
	const u32 drawn = ((high << 17) | (middle << 2) | (u32(Random()) & 3)) % lottery.total;
	u32 sum = 0;
	for (i32 candidate = 0;; candidate++) {
		if (lottery.IsIn(candidate)) {
			sum += lottery.tickets[candidate];
			if (sum >= drawn) {
				return candidate;
			}
		}
	}
}

// --- The choice

static bool FitsSquad(const TAITemplate& plan, i32 friendCount) {
	return !(plan.flags & TAITemplate::Disabled) && plan.mandatoryRoleCount <= friendCount && friendCount <= plan.roles.GetCount();
}

void CTAIMaster::TakeCandidate(const TAITemplateGroup& group, i32 candidate) {
	const TAITemplateGroup::Entry& entry = group.entries[candidate];
	m_nCandidate = candidate;
	m_nTemplate = i16(entry.templateIndex);
	m_nCondition = i16(entry.conditionIndex);
	m_pTemplate = &g_pAIManager->m_Brain.m_Templates[entry.templateIndex];
}

// The template counts for less for a while.
void CTAIMaster::BlockCandidate(const TAITemplateStep& step) {
	m_Candidates[m_nCandidate].blockedUntil = g_fAITime + step.blockTime;
	m_Candidates[m_nCandidate].blockedFactor = step.blockedFactor;
}

// Rates all entries of the group. Those that don't fit are out; the running template is dropped then.
static Lottery RateCandidates(CTAIMaster& master, const TAITemplateGroup& group) {
	static constexpr f32 UNFIT = -std::numeric_limits<f32>::infinity();
	const CTAIBrain& brain = g_pAIManager->m_Brain;
	Lottery lottery;
	for (i32 i = 0; i < std::min(group.entries.GetCount(), MAX_TEMPLATE_CANDIDATES); i++) {
		const TAICondition& condition = brain.m_Conditions[group.entries[i].conditionIndex];
		const bool isPossible = !(condition.flags & TAICondition::Disabled) &&
		                        FitsSquad(brain.m_Templates[group.entries[i].templateIndex], master.m_Friends.GetCount());
		if (isPossible && lottery.best == -1) {
			lottery.best = i;
		}
		f32 weight = isPossible && condition.precondition.Test(master) ? condition.GetValue(master) : UNFIT;
		const bool isCurrent = master.m_nCandidate == i;
		if (!(weight > condition.threshold)) {
			if (isCurrent) {
				master.DropTemplate();
			}
			continue;
		}
		if (g_fAITime < master.m_Candidates[i].blockedUntil) {
			weight *= master.m_Candidates[i].blockedFactor;
		}
		if (weight > lottery.bestWeight) {
			lottery.best = i;
			lottery.bestWeight = weight;
		}
		if (isCurrent) {
			lottery.currentWeight = weight;
		}
		lottery.isIn |= 1u << i;
		lottery.tickets[i] = GetTickets(weight);
		lottery.total += lottery.tickets[i];
	}
	return lottery;
}

bool CTAIMaster::ChooseTemplate() {
	const CTAIBrain& brain = g_pAIManager->m_Brain;
	if (brain.m_Templates.GetCount() == 0) {
		return false;
	}
	const bool countsAsNew = m_dwMasterFlags & MSF_NOKEEP;
	const bool mayKeep = m_pTemplate && !(m_dwMasterFlags & (MSF_NOKEEP | MSF_RECHOOSE));
	m_dwMasterFlags &= ~(MSF_NOKEEP | MSF_RECHOOSE);
	const TAITemplateGroup* group = brain.FindTemplateGroup(GetMonsterType());
	if (!group || group->entries.GetCount() == 0) {
		return false;
	}
	i32 oldRoles[MAX_SQUAD_FRIENDS];
	for (i32 slot = 0; slot < MAX_SQUAD_FRIENDS; slot++) {
		oldRoles[slot] = m_Friends.IsUsed(slot) ? m_Friends[slot].m_nRole : -1;
	}

	Lottery lottery = RateCandidates(*this, *group);
	if (lottery.best == -1) {
		DropTemplate();
		return false;
	}
	if (mayKeep && lottery.currentWeight >= 0 &&
	    lottery.bestWeight - lottery.currentWeight <= brain.m_Conditions[m_nCondition].keepMargin) {
		if (m_dwMasterFlags & MSF_REASSIGNROLES) {
			AssignRoles(false, oldRoles);
		}
		return false;
	}

	const i32 before = countsAsNew ? -1 : m_nTemplate;
	m_dwMasterFlags |= MSF_CHOOSEENEMIES;
	while (true) {
		const bool isLot = lottery.total > 0;
		const i32 candidate = isLot ? Draw(lottery) : lottery.best;
		if (isLot) {
			lottery.Remove(candidate);
		}
		TakeCandidate(*group, candidate);
		const bool isNew = m_nTemplate != before;
		if (!isNew && !(m_dwMasterFlags & MSF_REASSIGNROLES)) {
			return false;
		}
		const f32 rating = AssignRoles(isNew, oldRoles) * (1.0f / f32(m_Friends.GetCount()));
		if (!isLot || !(rating < m_pTemplate->leastSuitability)) {
			return isNew;
		}
		// The next one needs roles of its own.
		BlockCandidate(m_pTemplate->steps[0]);
		m_dwMasterFlags |= MSF_REASSIGNROLES;
		DropTemplate();
	}
}

// --- Roles

// Each friend in turn takes the role that suits him best among the remaining ones.
f32 CTAIMaster::LetFriendsPickRoles(i32 (&roleFriends)[MAX_SQUAD_FRIENDS]) {
	f32 sum = 0;
	for (i32 slot : m_Friends) {
		m_nCurrentFriend = slot;
		i32 best = -1;
		f32 bestRating = -1;
		for (i32 role = 0; role < m_pTemplate->roles.GetCount(); role++) {
			const f32 rating = roleFriends[role] == -1 ? m_pTemplate->roles[role].suitability.GetValue(*this) : -1;
			if (rating > bestRating) {
				best = role;
				bestRating = rating;
			}
		}
		if (best != -1) {
			roleFriends[best] = slot;
			sum += bestRating;
		}
	}
	return sum;
}

// Each role in turn takes the friend who suits it best among the remaining ones.
f32 CTAIMaster::LetRolesPickFriends(i32 (&roleFriends)[MAX_SQUAD_FRIENDS]) {
	f32 sum = 0;
	const i32 count = std::min(m_pTemplate->roles.GetCount(), m_Friends.GetCount());
	u32 taken = 0;
	for (i32 role = 0; role < count; role++) {
		const bool isLast = role == m_Friends.GetCount() - 1;
		f32 bestRating = -1;
		for (i32 slot : m_Friends) {
			if (taken & (1u << slot)) {
				continue;
			}
			m_nCurrentFriend = slot;
			const f32 rating = m_pTemplate->roles[role].suitability.GetValue(*this);
			if (rating > bestRating) {
				roleFriends[role] = slot;
				bestRating = rating;
				if (isLast) {
					break;
				}
			}
		}
		if (roleFriends[role] != -1) {
			taken |= 1u << roleFriends[role];
			sum += bestRating;
		}
	}
	return sum;
}

f32 CTAIMaster::AssignRoles(bool isNewTemplate, const i32 (&oldRoles)[MAX_SQUAD_FRIENDS]) {
	i32 roleFriends[MAX_SQUAD_FRIENDS] = {-1, -1, -1, -1, -1, -1};
	const f32 sum =
		m_pTemplate->flags & TAITemplate::RolesPickFriends ? LetRolesPickFriends(roleFriends) : LetFriendsPickRoles(roleFriends);
	m_nCurrentFriend = -1;
	std::copy(std::begin(roleFriends), std::end(roleFriends), m_nRoleFriend);
	for (i32 role = 0; role < MAX_TEMPLATE_ROLES; role++) {
		if (CTAIFriend* member = GetRoleFriend(role)) {
			member->m_nRole = role;
		}
	}
	for (i32 slot : m_Friends) {
		const bool isCompared = !isNewTemplate && (oldRoles[slot] != -1 || (m_pTemplate->flags & TAITemplate::StrictRoleCheck));
		if (isCompared && m_Friends[slot].m_nRole != oldRoles[slot]) {
			m_dwMasterFlags |= MSF_ROLESCHANGED;
		}
	}
	if (isNewTemplate || (m_dwMasterFlags & MSF_ROLESCHANGED)) {
		for (i32 slot : m_Friends) {
			m_Friends[slot].m_nBehavior = -1;
			m_Friends[slot].m_nVariant = 0;
		}
	}
	m_dwMasterFlags &= ~MSF_REASSIGNROLES;
	return sum;
}
