#include "game/effects/flame.h"

#include <optional>
#include <utility>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/stream/media.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/level_text.h"
#include "game/core/level_trace.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/creatures/damage_event.h"
#include "game/creatures/monster.h"
#include "game/effects/sound_cache.h"
#include "game/entities/entity_pool.h"
#include "game/entities/manager/entity_manager.h"

static constexpr i32 NO_SOUND = -1, NO_MODEL = -1;
static constexpr i32 FOR_GOOD = 999999999;
static constexpr char FIRE_SOUND[] = "waves/weapons/explosions/fire_auto";

static EntityPool<CFlame, 256> s_Pool;
static bool s_bLevelRuns = false;
static i32 s_nFireSounds = 0; // number of fires heard in this frame
static i32 s_nFireSound = NO_SOUND;

const EventTable<CFlame> CFlame::s_Events = {{ET_BoundBox, &CFlame::EH_BoundBox}};

CFlame::CFlame() : m_nExpiry(GetGameTime() + 5000), m_nMod(MOD_ACTIVE_FLAME) {
	m_dwType = ET_FLAME;
	dwFlags |= EF_NO_MODEL_BOX | EF_NO_MODEL_ANIMATION | EF_NOT_SOLID;
	localBox = {{-1000, -1000, -1000}, {1000, 1000, 1000}};
}

// --- The level's flames

void* CFlame::operator new(size_t size) noexcept {
	return s_bLevelRuns ? s_Pool.Take() : nullptr;
}

void CFlame::operator delete(void* memory) {
	s_Pool.Give(memory);
}

void CFlame::Initialize() {
	s_Pool.Relink();
	s_bLevelRuns = true;
	s_nFireSounds = 0;
	s_nFireSound = NO_SOUND;
}

void CFlame::ReleaseAll() {
	s_bLevelRuns = false;
}

CFlame* CFlame::GetNext(const CFlame* previous) {
	return s_Pool.GetNext(previous);
}

CFlame* FindFlameOnEntity(const CEntity* entity) {
	for (CFlame* flame = CFlame::GetNext(nullptr); flame; flame = CFlame::GetNext(flame)) {
		if (!flame->IsDead() && flame->m_Burning == entity->GetRef()) {
			return flame;
		}
	}
	return nullptr;
}

// --- Sound

// The entity that makes the sound: for a fire on an entity that entity itself, because clients don't know the flame.
CEntity* CFlame::GetTarget() {
	CEntity* burning = m_Burning.Get();
	return burning ? burning : this;
}

void CFlame::CountFireSounds() {
	s_nFireSounds = 0;
	s_nFireSound = g_WeaponSoundCache.Precache(FIRE_SOUND);
	for (CFlame* flame = GetNext(nullptr); flame; flame = GetNext(flame)) {
		if (!flame->IsDead() && flame->GetTarget()->nLoopSound == s_nFireSound) {
			s_nFireSounds++;
		}
	}
}

i32 CFlame::GetFreeSound() {
	return s_nFireSounds > game_flame_max_sounds.Int() ? NO_SOUND : s_nFireSound;
}

// --- Ignition

CFlame* CFlame::Make(const QVec3& position, i32 inRoom, const BBox& box, i32 duration, f32 damagePerSecond) {
	CFlame* flame = static_cast<CFlame*>(g_pEM->Create(ET_FLAME));
	if (!flame) {
		return nullptr;
	}
	flame->Prolong(duration);
	flame->m_fDamagePerSecond = damagePerSecond;
	flame->PutAt(position, {}, box);
	flame->room = inRoom;
	g_pEM->LinkToRooms(flame);
	return flame;
}

// The place on the ground for a fire that starts at the point.
static std::optional<QVec3> FindGround(const QVec3& point) {
	static constexpr f32 DEPTH = 2000, HEIGHT_IN_SOLID = 100;
	const TraceResult result = TraceLevel(point, point - QVec3{0, DEPTH, 0});
	if (result.startSolid) {
		return point + QVec3{0, HEIGHT_IN_SOLID, 0};
	}
	return result.fraction == 1.0f ? std::nullopt : std::optional(result.end);
}

static i32 FindRoom(const QVec3& from, const QVec3& to, i32 otherwise) {
	const i32 entered = FindEnteredRoom(from, to);
	return entered != -1 ? entered : otherwise;
}

CFlame* CFlame::IgniteAt(const QVec3& point, i32 room, i32 duration, f32 damagePerSecond, i32 model, const TEntityRef& attacker) {
	const std::optional<QVec3> ground = FindGround(point);
	if (!ground) {
		return nullptr;
	}
	static constexpr BBox BOX = {{-1000, -1000, -1000}, {1000, 1000, 1000}};
	CFlame* flame = Make(*ground, FindRoom(point, *ground, room), BOX, duration, damagePerSecond);
	if (!flame) {
		return nullptr;
	}
	flame->m_nGroundEntity = attacker;
	if (model != NO_MODEL) {
		flame->m_nFireModel = model;
		flame->nLoopSound = GetFreeSound();
	} else {
		flame->dwFlags |= EF_NO_CLIENT;
	}
	flame->LockLinks();
	return flame;
}

static BBox GrowToTouch(const BBox& box) {
	static constexpr QVec3 REACH = {200, 200, 200};
	return {box.min - REACH, box.max + REACH};
}

CFlame* CFlame::Ignite(CEntity* entity, i32 duration, f32 damagePerSecond) {
	CFlame* flame = Make(entity->origin, entity->room, GrowToTouch(*entity->GetLocalBox()), duration, damagePerSecond);
	if (!flame) {
		return nullptr;
	}
	flame->m_Burning = entity->GetRef();
	flame->m_nMod = MOD_PASSIVE_FLAME;
	flame->dwFlags |= EF_NO_CLIENT;
	flame->nLoopSound = GetFreeSound();
	flame->LockLinks();
	return flame;
}

void CFlame::Prolong(i32 duration) {
	m_nExpiry = m_nLocalClockBase + duration;
	g_pEM->WakeEntity(this, FOR_GOOD);
}

// --- Burning

void CFlame::LockLinks() {
	static constexpr QVec3 MARGIN = {500, 500, 500};
	m_Locker.Lock(*GetWorldBoxCached(), MARGIN);
}

void CFlame::EH_BoundBox(CEvent* event) {
	CEntity::EH_BoundBox(event);
	LockLinks();
}

i32 CFlame::Update() {
	ProcessQueue(g_pEM->GetEntityAt(dwNumber) != this);
	if (IsDead()) {
		return 0;
	}
	if (m_Burning.uid == EntityUid::None) {
		Burn();
	} else {
		BurnOn(m_Burning.Get());
	}
	return 1;
}

void CFlame::ShowBurning(i32 client) {
	for (CFlame* flame = GetNext(nullptr); flame; flame = GetNext(flame)) {
		if (const CEntity* burning = flame->IsDead() ? nullptr : flame->m_Burning.Get()) {
			burning->SendEffectTo(client, ENTITY_FX_BURNS);
		}
	}
	for (CEntity* entity : g_pEM->m_Entities) { // creatures burn without a flame
		if ((entity->m_dwType & ET_MONSTER) && entity->GetMonster()->IsOnFire()) {
			entity->SendEffectTo(client, ENTITY_FX_BURNS);
		}
	}
}

void CFlame::Burn() {
	const bool isShown = !(dwFlags & EF_NO_CLIENT);
	if (nLoopSound == NO_SOUND) {
		nLoopSound = GetFreeSound();
	}
	if (isShown && m_nFireModel != NO_MODEL) {
		const ClientFXRecord fire = ClientFXRecord(EFX_FIRE, 0).SetInfo(std::exchange(m_nFireModel, NO_MODEL)).SetEntity(dwNumber);
		g_pEM->SendLasting({LFX_FIRE, GetRef(), 0, fire});
	}
	if (!IsOver()) {
		return;
	}
	if (isShown) {
		const ClientFXRecord end = ClientFXRecord(EFX_STOP_ENTITY_EFFECT, dwNumber).SetEntity(EFX_FIRE);
		g_pEM->SendLasting({LFX_FIRE, GetRef(), 0, end}, true);
	}
	nLoopSound = NO_SOUND;
	Delete();
}

void CFlame::Follow(CEntity& entity) {
	const BBox box = GrowToTouch(*entity.GetLocalBox());
	if (room != entity.room) {
		room = entity.room;
		PutAt(entity.origin, angles, box);
		g_pEM->LinkToRooms(this);
	} else if (!(origin == entity.origin) || !BBoxEquals(localBox, box)) {
		SetOrigin(entity.origin);
		SetLocalBox(box);
	}
}

void CFlame::BurnOn(CEntity* entity) {
	static constexpr f32 FASTEST_BLOCKING = 2000;
	if (!entity || (entity->dwFlags & EF_NOT_COUNTED) || IsOver()) {
		if (entity) {
			entity->nLoopSound = NO_SOUND;
		}
		Delete();
		return;
	}
	if (nLoopSound == NO_SOUND) {
		nLoopSound = GetFreeSound();
	}
	const BBox& box = *entity->GetLocalBox();
	if (Distance(box.min, box.max) > game_flame_min_size_for_activate.Float()) {
		entity->nLoopSound = nLoopSound;
	}
	Follow(*entity);
	if (VectorLength(entity->m_vVelocity) >= FASTEST_BLOCKING) {
		m_Locker.Unlock();
	} else {
		LockLinks();
	}
}

// --- Damage

void CFlame::OnTouch(CEntity* other) {
	static constexpr u32 BURNABLE = ET_TRIGGER | ET_MONSTER | ET_BULLET | ET_PROJECTILE | ET_PHYSICFETISH | ET_BREAKABLE | ET_PHYSICITEM |
	                                ET_DESTRUCTIBLE | ET_SIMPLEPHYSIC | ET_COMPOSITEPHYSIC | ET_RAGDOLL | ET_SCRIPTEDACTOR |
	                                ET_PHYSICGRENADE;
	static_assert(BURNABLE == 0x282F4C57);
	if (!(other->m_dwType & BURNABLE) || (m_Burning.uid != EntityUid::None && other->m_nUID == m_Burning.uid)) {
		return;
	}
	// In multiplayer games neither the dead nor players who have just appeared can burn.
	if (g_gamemode.Int() != 0 && ((other->m_dwState & ESB_DYING) || (other->dwFlags & EF_TELEPORTED))) {
		return;
	}
	const f32 damage = m_fDamagePerSecond * g_pSysTimer->df;
	other->Post(NewDamage(dwNumber, m_nGroundEntity.GetIndex(), damage + RandomSpan() * 0.5f * damage, m_nMod));
}

// --- Saving and debugging

void CFlame::Archive(CMedia& media) {
	MarkClass(media, "CFlame");
	CEntity::Archive(media);
	media.Archive(m_fDamagePerSecond);
	ArchiveGameTime(media, m_nExpiry);
	media.ArchiveUnsigned(m_nFireModel);
	media.ArchiveUnsigned(m_nMod);
	ArchiveUidFirst(m_Burning, media);
	m_Locker.Archive(media);
}

void CFlame::DebugDraw() {
	static constexpr f32 LINE_HEIGHT = 300;
	CEntity::DebugDraw();
	const i32 heard = GetTarget()->nLoopSound;
	const QVec3 above = {origin.x, origin.y + 0.8f * (localBox.max.y - localBox.min.y), origin.z};
	DrawLevelText(above, heard == NO_SOUND ? "[%d %d]" : "%d %d", s_nFireSounds, i32(m_nExpiry - m_nLocalClockBase));
	DrawLevelText(above + QVec3{0, LINE_HEIGHT, 0}, "%d %d %f", heard, nLoopSound, f64(Distance(localBox.min, localBox.max)));
}
