#include "game/weapons/projectiles/projectile.h"

#include <bit>
#include <cfloat>
#include <string_view>

#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "engine/stream/media.h"
#include "engine/world.h"
#include "game/ai/ai_manager.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/core/text/tokenizer.h"
#include "game/effects/effects_manager.h"
#include "game/entities/entity_pool.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/projectiles/projectile_kinds.h"

static constexpr f32 BODY_HEALTH = 20;

static EntityPool<CProjectile, 32> s_Pool;

const EventTable<CProjectile> CProjectile::s_Events = {
	{ET_InflictDamage, &CProjectile::EH_InflictDamage},
	{ET_ForceMove, &CProjectile::EH_ForceMove},
	{ET_PlaySound, &CProjectile::EH_PlaySound},
};

static f32 GetRandomSpin() {
	static constexpr f32 FASTEST = 810;
	return RandomSpan() * FASTEST;
}

CProjectile::CProjectile() {
	m_dwType = ET_PROJECTILE;
	dwFlags |= EF_NOT_SOLID | EF_NO_MODEL_BOX;
	m_fHealth = 30;
	m_vSpin.elevation = GetRandomSpin();
	m_vSpin.heading = GetRandomSpin();
	g_pEM->AddEntityToLists(this, RLB_PVS);
}

void* CProjectile::operator new(size_t size) noexcept {
	return s_Pool.Take();
}

void CProjectile::operator delete(void* memory) {
	s_Pool.Give(memory);
}

void CProjectile::InitPool() {
	s_Pool.Relink();
}

i32 CProjectile::CountFree() {
	return s_Pool.CountFree();
}

f32 CProjectile::GetKindValue() const {
	return std::bit_cast<f32>(m_dwKindParam);
}

void CProjectile::SetKindValue(f32 value) {
	m_dwKindParam = std::bit_cast<u32>(value);
}

// --- Frame

i32 CProjectile::Update() {
	static constexpr i32 AWAKE = 1000;
	gm->ProfileBegin("CProjectile::Update");
	GetWorldBoxCached();
	const i32 isThere = CEntity::Update();
	if (isThere) {
		if (Has(PKT_AGES) && GetKindValue() > 0) {
			m_fHealth -= GetKindValue() * m_fFrameTime;
		}
		if (m_Info.m_nKind == EPK_BODY && m_fHealth <= 0) {
			if (m_dwState & ESB_INVULNERABLE) {
				m_fHealth = BODY_HEALTH;
			} else {
				Delete();
			}
		}
		g_pEM->WakeEntity(this, AWAKE);
	}
	gm->ProfileEnd();
	return isThere;
}

void CProjectile::SetCompasMark(i32 kind) {
	static constexpr i32 NO_MARK = 8;
	m_bCompasMark = kind != NO_MARK;
}

// --- Bodies

void CProjectile::BecomeBody(f32 seconds) {
	static constexpr f32 DEEPEST_FALL = 100000;
	m_Info.m_nKind = EPK_BODY;
	m_Info.m_fRadius = 0;
	m_fDamage = m_fSplashDamage = m_fImpactForce = 0;
	m_nExplosionEffect = -1;
	m_vFlight = {};
	m_fMaxRange = DEEPEST_FALL;
	m_fHealth = BODY_HEALTH;
	SetLifetime(seconds);
	SetLocalBox(DefaultBodyBox);
	dwFlags &= ~EF_FX_CODE_MASK;
}

void CProjectile::SetLifetime(f32 seconds) {
	static constexpr f32 FOR_EVER = -1;
	if (seconds == FOR_EVER) {
		m_fTimer = FOR_EVER;
		SetKindValue(FOR_EVER);
	} else {
		m_fTimer = GetGameMoment() + seconds;
		SetKindValue(seconds > 0 ? BODY_HEALTH / seconds : 0);
	}
}

static void AimBySpine(CEntity& body) {
	if (body.m_pModel) {
		body.SetControllerTag(0, body.m_pModel->FindTag("Bip01_Spine2"));
	}
}

void CProjectile::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	CEntity::ReadPropertiesFromScript(settings, object);
	if (settings->FindKeyword("projectile_type", true)) {
		TShortString kind;
		settings->ReadString(kind, true);
		if (std::string_view(kind.text) == "body") {
			BecomeBody(game_corpsettl.Int() < 1 ? 1 : game_corpsettl.Float());
			m_nGroundEntity = {};
			dwFlags |= EF_TWO_CHANNELS;
			AimBySpine(*this);
			m_dwState &= ~ESB_CHANNELS_PUSHED;
			UpdateAnimStates(true);
		} else {
			gm->Warning(0, "Projectiles other than 'body' are not currently supported");
		}
	}
	if (settings->FindKeyword("lifetime", true)) {
		SetLifetime(settings->ReadFloat());
	}
	if (settings->FindKeyword("forced_anim", true)) {
		TShortString animation;
		settings->ReadString(animation, true);
		m_dwState &= ~ESB_CHANNELS_PUSHED;
		UpdateAnimStates(true);
		SetAnim(animation.text, 0);
		SetAnim(animation.text, 1);
	}
}

void CProjectile::CopyAppearance(CEntity* from) {
	if (!(from->m_dwType & ET_MONSTER)) {
		return;
	}
	ReleaseModel();
	nModel = from->nModel;
	m_pModel = gm->pWorld->GetModel(nModel);
	dwFlags |= from->dwFlags & EF_TWO_CHANNELS;
	const i32 count = from->dwFlags & EF_TWO_CHANNELS ? 2 : 1;
	for (i32 i = 0; i < count; i++) {
		channels[i] = from->channels[i];
		m_PushedChannels[i] = from->m_PushedChannels[i];
	}
	SetLocalBox(from->localBox);
	AimBySpine(*this);
}

// --- Events

void CProjectile::EH_InflictDamage(CEvent* event) {
	const CVarsContainer& args = event->args;
	const bool isArmoured = m_Info.m_nKind == EPK_TORPEDO && (args.GetInt(3) & ~MODF_MASK) != MOD_BIGGUN;
	const bool isOwn = m_Info.m_nKind != EPK_BODY && IsOwner(args.GetInt(1));
	if (Has(PKT_VULNERABLE) && !isArmoured && !isOwn) {
		m_fHealth -= args.GetFloat(2);
	}
}

// Sends the projectile off, or gives it another target.
void CProjectile::EH_ForceMove(CEvent* event) {
	static constexpr f32 TORPEDO_SPEED = 30000, TORPEDO_RANGE = 500000;
	const CVarsContainer& args = event->args;
	if (Has(PKT_UNPUSHABLE)) {
		return;
	}
	if (m_Info.m_nKind == EPK_TORPEDO) {
		m_dwKindParam = TORPEDO_RELEASED;
		m_vFlight = Normalized(m_vFlight) * TORPEDO_SPEED;
		angles.elevation = angles.roll = 0;
		m_nTarget = TEntityRef(g_pEM->FindEntityByName(args.GetString(0)));
		m_fMaxRange = TORPEDO_RANGE;
	} else if (m_Info.m_nKind == EPK_HOMING) {
		m_nTarget = TEntityRef(args.count > 0 ? g_pEM->FindEntityByName(args.GetString(0)) : nullptr);
		if (args.count > 1) {
			const CEntity* target = m_nTarget.Get();
			m_vFlight = Normalized(target ? target->origin - origin : m_vFlight) * args.GetFloat(1);
		}
	} else {
		const QVec3 velocity = args.GetVector(0);
		m_vFlight = args.GetInt(1) ? velocity : m_vFlight + velocity;
	}
}

// --- What the AI knows

f32 CProjectile::Info::GetParam(i32 number) {
	static constexpr f32 NEVER = FLT_MAX, SLOWEST = 0.0001f;
	if (m_nKind == EPK_PROXIMITY) {
		const f64 left = m_pOwner->m_fDetonateTime - GetGameMoment();
		return left < 0 ? NEVER : f32(left);
	}
	if (m_nKind >= EPK_GRENADE1 && m_nKind <= EPK_GRENADE3) {
		const f32 loss = m_pOwner->GetKindValue();
		return loss <= SLOWEST ? NEVER : m_pOwner->m_fHealth / loss;
	}
	return NEVER;
}

// --- Saving

// Whether the AI's list knows the projectile under its number.
static bool IsInAIList(const CAIProjectileInfo& info) {
	const i32 index = info.m_nAIIndex;
	return g_pAIManager && g_pAIManager->m_Projectiles.IsUsed(index) && g_pAIManager->m_Projectiles[index] == &info;
}

void CProjectile::Archive(CMedia& media) {
	MarkClass(media, "CProjectile");
	CEntity::Archive(media);
	media.ArchiveUnsigned(m_Info.m_nAIIndex);
	ArchiveIndex(m_nHitEntity, media);
	media.Archive(m_vFlight);
	media.Archive(m_fTravelled);
	ArchiveGameSeconds(media, m_fDetonateTime);
	media.ArchiveUnsigned(m_Info.m_nKind);
	if (!media.Require(m_Info.m_nKind >= 0 && m_Info.m_nKind < EPK_TOTAL, "kind of a projectile")) {
		m_Info.m_nKind = EPK_ROCKET;
	}
	media.Archive(m_fDamage);
	media.Archive(m_Info.m_fRadius);
	media.Archive(m_fSplashDamage);
	media.Archive(m_fImpactForce);
	// The value is sent three times, because the kinds once had different ones.
	f32 kindValue = GetKindValue();
	media.Archive(kindValue);
	media.Archive(kindValue);
	media.Archive(m_dwKindParam);
	media.Archive(m_vSpin);
	media.Archive(m_fMaxRange);
	media.Archive(m_fCreatorValue);
	ArchiveGameSeconds(media, m_fTimer);
	media.Archive(m_fBounceFactor);
	ArchiveIndex(m_nTarget, media);
	ArchiveUid(m_Info.m_OwnerUid, media);
	media.Archive(m_fAcceleration);
	media.Archive(m_fGravityFactor);
	media.ArchiveUnsigned(m_nDamageMod);
	media.ArchiveUnsigned(m_nSplashMod);
	ArchiveEffectId(media, m_nExplosionEffect);
	media.Archive(m_fSplashPush);
	media.Archive(m_bCompasMark);
	m_tYaw.Archive(media);
	m_tPitch.Archive(media);
	media.ArchiveUnsigned(m_nFlyNode);
	media.Archive(m_fShieldDamage);
	if (!media.saving) {
		CheckLoaded(media);
	}
}

void CProjectile::CheckLoaded(CMedia& media) {
	media.Require(m_nFlyNode >= -1 && m_tYaw.IsValid() && m_tPitch.IsValid(), "way of a projectile");
	i32& index = m_Info.m_nAIIndex;
	if (media.Require(index >= -1 && index < MAX_ENTITIES, "AI index of a projectile") && index != -1 && !IsInAIList(m_Info)) {
		gm->Error(1, "Bad projectile AI index");
		index = -1;
	}
}
