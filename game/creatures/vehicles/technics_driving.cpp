// The driver of a vehicle: how he gets on and off, where he sits and what he sees, and what his keys do.
#include <algorithm>
#include <cfloat>
#include <cmath>
#include <utility>

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/trace_records.h"
#include "game/ai/ai_manager.h"
#include "game/core/game_clock.h"
#include "game/core/level_trace.h"
#include "game/core/means_of_death.h"
#include "game/core/text/script_cache.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/player/player.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/projectiles/projectile.h"
#include "game/weapons/shots/launch.h"
#include "game/weapons/weapon.h"

static constexpr f32 NO_TIME = -1; // changes the movement at once

// --- Getting on and off

CMonster* CTechnics::GetDriver() const {
	CEntity* driver = m_iDriverEnt.Get();
	return driver && (driver->m_dwType & ET_MONSTER) ? driver->GetMonster() : nullptr;
}

// Of several players in vehicles, each sees the state of his own.
void CTechnics::TellDriver(i32 effect, i32 value) const {
	if (const CMonster* driver = GetDriver()) {
		driver->SendToClient(ClientFXRecord(effect, value));
	}
}

bool CTechnics::GetSeat(QVec3& out, bool mountTagToo) {
	QMatrix4 tag;
	if (!GetTagMatrixByName("monster_offset", tag, false) && !(mountTagToo && GetTagMatrixByName("mount_tag", tag, false))) {
		return false;
	}
	out = MatrixGetTranslation(tag);
	return true;
}

QVec3 CTechnics::GetMonsterOffset() {
	QVec3 seat;
	return GetSeat(seat, false) ? seat : origin;
}

// The loaded shots are kept, whatever the file says.
void CTechnics::ApplyWeaponProfile(i32 party) {
	CWeapon* weapon = GetCurrentWeapon();
	const bool hasOwn = party >= 0 && party < EAP_COUNT && !m_WeaponProfiles[party].IsEmpty();
	const TShortString& profile = m_WeaponProfiles[hasOwn ? party : EAP_NEUTRAL];
	CScript parameters;
	if (weapon && !profile.IsEmpty() && g_ScriptCache.Get(profile.text, parameters)) {
		const i32 loaded = weapon->GetAmmo();
		weapon->ReloadParameters(parameters);
		weapon->SetClipAmmo(loaded);
	}
}

// The seat may be taken.
void CTechnics::ThrowOutDriver() {
	CMonster* driver = GetDriver();
	if (!driver) {
		return;
	}
	driver->Send(NewEvent(ET_DismountTechnics));
	if (GetDriver() == driver) {
		driver->Dismount(); // soldiers don't handle the event
	}
}

void CTechnics::LetSoldiersForgetIt() {
	if (g_pAIManager) {
		g_pAIManager->BroadcastEvent(MakeEvent(ET_DeleteEnemy, i32(m_nUID)), ET_ACTOR);
	}
}

static void MoveToRoom(CEntity& entity, i32 room) {
	if (entity.room != room) {
		g_pEM->UnlinkFromRoomLists(&entity);
		entity.room = room;
		g_pEM->LinkToRooms(&entity);
	}
}

void CTechnics::Mount(i32 index) {
	CEntity* entity = g_pEM->GetEntityAt(index);
	CMonster* driver = entity && (entity->m_dwType & ET_MONSTER) ? entity->GetMonster() : nullptr;
	if (!driver || driver == this) {
		return;
	}
	ThrowOutDriver();
	m_Enemy = {};
	m_iDriverEnt = entity->GetRef();
	m_nParty = driver->m_nParty;
	m_PrevAICmd = m_AICmd;
	m_dwState |= ESB_CREWED;
	driver->angles.heading = m_fLR + angles.heading;
	ApplyWeaponProfile(i32(m_nParty));
	if (m_eTechKind == ETK_VEHICLE) {
		TellDriver(EFX_HUD_AIMSCALE_ENTITY, dwNumber);
	} else {
		LetSoldiersForgetIt(); // from now on they fight the gunner
	}
	m_ViewFilter.Reset(origin, angles);
	driver->m_vViewOrigin = origin;
	MoveToRoom(*driver, room); // he may have stood in a doorway
	if (driver->m_dwType == ET_ACTOR) {
		driver->SetOrigin(GetMonsterOffset());
		if (driver->m_pShadow) {
			driver->m_pShadow->SetMoveModeWithEntity(MSJM_PASSENGER, this, NO_TIME);
		}
	}
	CLuaScript::MountCheck(dwNumber, index, true);
}

static bool IsFinite(const QVec3& v) {
	return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z);
}

void CTechnics::Dismount() {
	if (m_eTechKind == ETK_VEHICLE) {
		TellDriver(EFX_HUD_AIMSCALE_ENTITY, NO_ENTITY);
	}
	CMonster* driver = GetDriver();
	QVec3 centre, seat;
	GetCenter(centre);
	if (driver && driver->m_dwType == ET_PLAYER) {
		MoveToRoom(*this, driver->TraceFromCenter(centre)); // both were in the room of his view, perhaps behind a wall
	}
	if (driver && driver->m_dwType == ET_PLAYER && GetSeat(seat, true)) {
		if (IsFinite(seat)) {
			if (driver->m_pShadow) {
				driver->m_pShadow->SetMoveModeToPoint(MSJM_CREW, seat, NO_TIME);
			}
			driver->JumpTo(seat);
		} else {
			gm->Printf("!!!! Invalid driver offset on dismount (technic: %s, ofs: %.3f %.3f %.3f)", GetPrintName(), seat.x, seat.y, seat.z);
		}
	}
	m_iDriverEnt = {};
	m_nParty = u32(m_uSide);
	UpdateAbsoluteBounds();
	LetSoldiersForgetIt();
	m_dwState &= ~ESB_CREWED;
	m_uTurnKeys = 0;
	CLuaScript::MountCheck(dwNumber, NO_ENTITY, false);
}

// --- A step of driving

// A gun never runs out of ammunition, unless a script has set its number of shots.
void CTechnics::TopUpAmmo() {
	static constexpr i32 FEW = 100, MORE = 5000;
	CWeapon* weapon = m_dwMonsterFlags & MNF_VEHICLE_WEAPON ? nullptr : GetCurrentWeapon();
	const i32 type = weapon ? weapon->GetAmmoType(EWM_PRIMARY) : AMMO_TOTAL;
	if (type >= 0 && type < AMMO_TOTAL && m_nAmmo[type] < FEW) {
		m_nAmmo[type] += MORE;
	}
}

// The weapon reloads by itself. On a destroyed gun only the barrel can be turned.
void CTechnics::Drive(const void* data) {
	const auto* command = static_cast<const UserCmd*>(data);
	const u32 buttons = IsDestroyed() ? 0 : command ? command->buttons : m_AICmd.buttons;
	m_dwPrevButtons = m_dwButtons;
	m_dwButtons = buttons & ~UB_RELOAD;
	if (CWeapon* weapon = GetCurrentWeapon()) {
		weapon->OnInput(m_dwPrevButtons, m_dwButtons);
		TopUpAmmo();
	}
	if (m_eTechKind == ETK_VEHICLE) {
		ControlTorpedoes(command);
	}
	if (m_eTechKind == ETK_VEHICLE || m_eTechKind == ETK_STATIONARY) {
		AimTurret(command);
	}
	UpdateFireDirection();
}

// --- Torpedoes

void CTechnics::ShowReloading(f64 now) const {
	const f64 share = m_fReloadTime > 0 ? 1 - (m_fReadyTime - now) / m_fReloadTime : 1;
	TellDriver(EFX_UPDATE_TREADY_PROGRESS, i32(std::clamp(share, 0.0, 1.0) * 100));
}

void CTechnics::ControlTorpedoes(const UserCmd* command) {
	if (command) {
		m_uTurnKeys = command->buttons & (UB_RIGHT | UB_LEFT);
	}
	if (IsDestroyed()) {
		return;
	}
	const f64 now = GetGameMoment();
	const bool isPressed = m_dwButtons & ~m_dwPrevButtons & UB_FIRE;
	if (now > m_fReadyTime && m_iTorpedoes != 0 && isPressed) {
		m_iTorpedoes--;
		m_fLaunchTime = now + m_fLaunchDelay;
		m_fReadyTime = m_fLaunchTime + m_fReloadTime;
		CLuaScript::OnShoting(dwNumber, 0, 0);
	}
	// Several commands of a driver may arrive in one frame, and all would tell him the same.
	if (m_iTorpedoes != 0 && std::exchange(m_nProgressFrame, g_pEM->m_nFrameCounter) != g_pEM->m_nFrameCounter) {
		ShowReloading(now);
	}
	if (m_fLaunchTime < now) {
		LaunchTorpedo();
		m_fLaunchTime = FLT_MAX;
	}
}

void CTechnics::LaunchTorpedo() {
	static constexpr f32 LIFETIME = 30;
	static constexpr i32 ON_COMPASS = 1;
	TRocketLaunch launch{.torpedo = true,
	                     .kind = EPK_TORPEDO,
	                     .speed = 20000,
	                     .damage = 100,
	                     .splashDamage = 100,
	                     .splashRadius = 1000,
	                     .kick = 100,
	                     .secondKick = 100,
	                     .maxDistance = 500000,
	                     .meansOfDeath = MOD_ROCKET,
	                     .splashMeansOfDeath = MOD_ROCKET_SPLASH};
	GetAttackStartPosition(launch.position);
	GetAimDirection(launch.direction);
	auto* torpedo = static_cast<CProjectile*>(g_pEM->GetEntityAt(CWeapon::FireRocket(this, launch)));
	if (torpedo) {
		torpedo->m_dwKindParam = CProjectile::TORPEDO_RELEASED;
		torpedo->m_fTimer = LIFETIME;
		torpedo->m_bCompasMark = true;
		const QVec3& place = torpedo->origin;
		g_pEM->UpdateCompasData(place.x, place.y, place.z, torpedo->m_nUID, torpedo->dwNumber, ON_COMPASS);
	}
}

// --- The body

void CTechnics::UpdateBodyTurn() {
	static constexpr f32 AT_ONCE = 0.0001f;
	if (m_fTurnAccelTime <= AT_ONCE) {
		return;
	}
	const f32 seconds = g_pSysTimer->df;
	const f32 change = m_fMaxTurnSpeed / m_fTurnAccelTime * seconds;
	if (m_uTurnKeys) {
		m_fTurnSpeed += m_uTurnKeys & UB_RIGHT ? -change : change;
	} else {
		m_fTurnSpeed = m_fTurnSpeed > 0 ? std::max(m_fTurnSpeed - change, 0.0f) : std::min(m_fTurnSpeed + change, 0.0f);
	}
	m_fTurnSpeed = std::clamp(m_fTurnSpeed, -m_fMaxTurnSpeed, m_fMaxTurnSpeed);
	if (m_fTurnSpeed != 0) {
		angles.heading += m_fTurnSpeed * seconds;
		m_nTagStamp = -1;
		PreUpdate();
		UpdateShape();
	}
}

// When the view is steadied, the barrel keeps its direction while its carrier turns. A tank stays where the soldier who moves it has fallen.
void CTechnics::FollowLink() {
	CEntity* carrier = m_Link.Get();
	if (carrier && carrier->GetAnimStateOwner()->m_dwType != ET_RAGDOLL) {
		const f32 heading = angles.heading;
		CEntity::FollowLink();
		if (m_ViewFilter.IsOn()) {
			m_fLR += WrapDegreesSigned(heading - angles.heading);
			UpdateBoneControllers();
		}
		m_nTagStamp = -1;
		PreUpdate();
		UpdateShape();
	} else {
		m_vVelocity = {};
	}
	UpdateDriverCamera();
	PlaceDriver();
}

// --- The driver's place and view

void CTechnics::PlaceDriver() {
	CMonster* driver = GetDriver();
	if (!driver) {
		return;
	}
	if (driver->m_dwType == ET_PLAYER) {
		driver->SetOrigin(driver->m_vViewOrigin);
		return;
	}
	QVec3 place = driver->origin;
	QMatrix4 tag;
	if (GetTagMatrixByName("monster_offset", tag, false)) {
		place = MatrixGetTranslation(tag);
		if (Has(TEF_LEVEL_SEAT)) {
			const QVec3 up = AngleUpVector(angles);
			place += up * (Dot(origin - place, up) - m_fDriverSideOfs);
		}
	} else if (GetTagMatrixByName("mount_tag", tag, false)) {
		const QVec3 seat = MatrixGetTranslation(tag);
		place = {seat.x, place.y, seat.z};
	} else {
		return;
	}
	driver->SetOrigin(place);
	driver->angles = Matrix4ToAngles(tag);
}

// Sways like a boat on the water.
void CTechnics::SwayView(CMonster& driver) const {
	static constexpr f64 PI = 180 * RADIANS_PER_DEGREE;
	static constexpr f32 SIDEWAYS = 1.5f, ROLL = 3;
	if (m_fSwayPeriod == 0) {
		return;
	}
	const f64 phase = PI * GetGameMoment() / m_fSwayPeriod;
	const f32 slow = f32(std::sin(phase)), fast = f32(std::cos(2 * phase));
	QVec3 up, side;
	AngleVectors(driver.m_aViewAngles, nullptr, &up, &side);
	driver.m_vViewOrigin += up * (m_fSwayAmplitude * slow) + side * (m_fSwayAmplitude * SIDEWAYS * fast);
	driver.m_aViewAngles.roll += ROLL * fast;
}

// A player's room is that of his view, and the vehicle moves along. A soldier is in the room of his gun.
void CTechnics::FollowViewRoom(CMonster& driver, const QVec3& oldView) {
	if (driver.m_dwType != ET_PLAYER) {
		MoveToRoom(driver, room);
		return;
	}
	if (const i32 entered = FindEnteredRoom(oldView, driver.m_vViewOrigin); entered != -1) {
		MoveToRoom(driver, entered);
		MoveToRoom(*this, entered);
	}
}

void CTechnics::UpdateDriverCamera() {
	CMonster* driver = GetDriver();
	if (!driver) {
		return;
	}
	const QVec3 oldView = driver->m_vViewOrigin;
	QMatrix4 camera;
	if (GetTagMatrixByName("tag_camera", camera, false)) {
		driver->m_vViewOrigin = MatrixGetTranslation(camera);
		driver->m_aViewAngles = Matrix4ToAngles(camera);
		if (m_eTechKind == ETK_VEHICLE) {
			SwayView(*driver);
		}
		if (m_ViewFilter.IsOn()) {
			m_ViewFilter.Apply(GetGameTime(), angles, driver->m_vViewOrigin, driver->m_aViewAngles);
			if (HasOneBone()) {
				SetControllerAngles(1, -m_fUD, driver->m_aViewAngles.heading - angles.heading, 0);
				m_fShownLR = FLT_MAX; // the next step needs the real angles of the barrel, not those of this steadied view
			}
		}
	}
	FollowViewRoom(*driver, oldView);
}
