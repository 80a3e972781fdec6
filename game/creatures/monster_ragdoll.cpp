// The limp body of a creature that lies or is dead. A ragdoll waits, hidden, beside the creature. When the creature is
// knocked down, the ragdoll falls in its place and gives the creature's model its pose. When it dies, the ragdoll replaces
// it.
#include <cstring>

#include "engine/model.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/tag_array.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/projectiles/projectile.h"

CEntity* CMonster::GetPhysicEntity() {
	return m_pRagdollForBackUp ? m_pRagdollForBackUp : m_pRagdoll;
}

// --- Death

bool CMonster::ReplaceWithRagdoll() {
	CRagdollPhysic* ragdoll = m_pRagdollForBackUp ? m_pRagdollForBackUp : m_pRagdoll;
	if (!ragdoll) {
		return false;
	}
	if (m_pRagdollForBackUp) {
		ragdoll->CreateForMonster();
		dwFlags &= ~EF_EXTRA_CLIENT_DATA;
		g_pEM->ReplaceEntity(dwNumber, ragdoll);
		g_pEM->LinkToRooms(ragdoll);
	} else {
		g_pEM->ReplaceEntity(dwNumber, ragdoll);
		ragdoll->CreateFromActor(this, true, false);
	}
	if (m_pszName) {
		ragdoll->SetName(m_pszName, false); // scripts continue to find it by name
	}
	m_pRagdoll = m_pRagdollForBackUp = nullptr;
	NotifyPositionJump(2);
	return true;
}

// --- Knocked down

bool CMonster::StartKnockDown() {
	const bool isDown = m_pRagdollForBackUp;
	CRagdollPhysic* ragdoll = isDown ? m_pRagdollForBackUp : m_pRagdoll;
	if (!ragdoll) {
		return false;
	}
	ragdoll->CreateFromActor(this, false, isDown);
	m_pRagdollForBackUp = ragdoll;
	if (m_pModel) {
		SetAnim("default", 0);
		SetAnim("default", 1);
	}
	dwFlags |= EF_EXTRA_CLIENT_DATA | EF_TELEPORTED;
	m_nRagdollPoseMode = RPM_RAGDOLL;
	NotifyPositionJump(2);
	m_pRagdoll = nullptr;
	m_nRagdollBlend = 0;
	m_fRagdollBlend = 0;
	if (m_pShadow) {
		m_pShadow->SetCollide(false);
	}
	return true;
}

bool CMonster::ReleaseLinkedObject() {
	CRagdollPhysic* ragdoll = m_pRagdollForBackUp;
	if (!ragdoll) {
		return false;
	}
	const i32 place = ragdoll->room;
	ragdoll->DisablePhysic();
	ragdoll->ReleaseLink(place);
	ragdoll->UnlinkFromRoom();
	ragdoll->room = -1;
	ragdoll->m_dwPhysicFlags |= EPHF_HIDDEN;
	ragdoll->m_dwRagdollFlags &= ~RDF_LINKED;
	m_pRagdoll = ragdoll;
	m_pRagdollForBackUp = nullptr;
	m_nRagdollBlend = 0;
	m_fRagdollBlend = 0;
	// An entity that is being removed must not enter another room.
	if (place != room && place != -1 && !(m_dwState & ESB_DELETED) && g_pEM->GetEntityAt(dwNumber) == this) {
		OnRoomChange(room, place);
		room = place;
		g_pEM->LinkToRooms(this);
	}
	return true;
}

void CMonster::SetRagdollPoseMode(i32 mode) {
	m_nRagdollPoseMode = mode;
	dwFlags |= EF_EXTRA_CLIENT_DATA;
}

// --- Pose

void CMonster::PreUpdate() {
	CRagdollPhysic* ragdoll = m_pRagdollForBackUp;
	if (!ragdoll || !m_pTags || !m_pTags->m_pFirst || !m_pModel || m_pTags->m_nFirstCount != m_pModel->GetBoneCount() ||
	    m_pTags->m_nSecondCount != m_pModel->GetTagCount()) {
		CEntity::PreUpdate();
		return;
	}
	const bool isRising = m_nRagdollBlend != 0 && m_fRagdollBlend >= 0;
	CEntity& posed = isRising ? static_cast<CEntity&>(*this) : *ragdoll;
	posed.channels[0].poseMode = isRising ? 3 : 2;
	posed.channels[0].origin = ragdoll->origin;
	posed.m_dwState &= ~ESB_CHANNELS_PUSHED;
	posed.UpdateAnimStates(!isRising);
	ragdoll->TurnBones(*m_pModel);
	m_pModel->SetTransform(&origin, &angles);
	m_pModel->Update(false);
	m_pTags->TakePose(*m_pModel);
	if (!isRising) {
		m_dwState &= ~ESB_CHANNELS_PUSHED;
		UpdateAnimStates(false);
	}
}

// Writes the first words of a channel, beginning with its animation.
static i32 WriteChannel(u8* out, PoseRecordKind kind, const TAnimChannelState& channel) {
	static constexpr u16 LENGTH = 20; // includes kind and length
	const u16 head[2] = {kind, LENGTH};
	std::memcpy(out, head, sizeof head);
	std::memcpy(out + sizeof head, &channel.animation, LENGTH - sizeof head);
	return LENGTH;
}

static bool HasAnimation(const TAnimChannelState& channel) {
	return i32(channel.animation) >= 0;
}

i32 CMonster::GetExtraClientData(void** data, bool full) {
	static u8 s_Buffer[256];
	i32 length = 0;
	if (m_nRagdollPoseMode == RPM_RAGDOLL && m_pRagdollForBackUp) {
		length = m_pRagdollForBackUp->GetExtraClientData(data, true);
	}
	if (length == 0) {
		*data = s_Buffer;
	}
	u8* out = static_cast<u8*>(*data);
	if (m_nRagdollPoseMode == RPM_FIXED) {
		const u16 fixed[2] = {PRK_FIXED, 0};
		std::memcpy(out, fixed, sizeof fixed);
		length = sizeof fixed;
	}
	m_dwState &= ~ESB_CHANNELS_PUSHED;
	UpdateAnimStates(false);
	if (HasAnimation(channels[0])) {
		length += WriteChannel(out + length, PRK_FIRST_CHANNEL, channels[0]);
	}
	if ((dwFlags & EF_TWO_CHANNELS) && HasAnimation(channels[1])) {
		length += WriteChannel(out + length, PRK_SECOND_CHANNEL, channels[1]);
	}
	return length;
}

// --- What stays behind

// The corpse lies there for a while when the creature itself returns to life elsewhere.
void CMonster::SpawnCorpse() {
	static constexpr i32 AWAKE = 1000;
	auto* corpse = game_corpsettl.Int() > 0 ? static_cast<CProjectile*>(g_pEM->Create(ET_PROJECTILE)) : nullptr;
	if (!corpse) {
		return;
	}
	corpse->m_nGroundEntity = GetRef();
	corpse->SetOrigin(origin);
	corpse->angles = angles;
	corpse->CopyAppearance(this);
	corpse->BecomeBody(game_corpsettl.Float());
	corpse->room = room;
	g_pEM->LinkToRooms(corpse);
	g_pEM->WakeEntity(corpse, AWAKE);
}

i32 CMonster::GetSplinterEffect() const {
	return m_pSplinter ? m_pSplinter->nEffect : TSplinter().nEffect;
}
