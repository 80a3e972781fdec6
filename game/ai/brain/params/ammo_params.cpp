// Weapons and ammunition of the friends. The argument is an EWeaponType.
#include <algorithm>

#include "game/ai/actor/actor.h"
#include "game/ai/brain/params/member_values.h"
#include "game/ai/brain/params/tai_param_handlers.h"
#include "game/ai/squads/tai_master.h"

using WeaponMeasure = f32 (CActor::*)(i32 type);

static auto HasWeapon(u32 type) {
	return [=](const CTAIFriend& member) { return member.m_pActor->AIR_WeaponUsable(i32(type)); };
}
static auto Of(WeaponMeasure measure, u32 type) {
	return [=](const CTAIFriend& member) { return (member.m_pActor->*measure)(i32(type)); };
}

// --- For all friends. A friend without such a weapon counts as 0 in the average, and is ignored for the extremes ---

static f32 Average(const CTAIMaster& master, WeaponMeasure measure, u32 type) {
	return GetAverage(master.m_Friends, [=](const CTAIFriend& member) { return HasWeapon(type)(member) ? Of(measure, type)(member) : 0; });
}
static f32 Highest(const CTAIMaster& master, WeaponMeasure measure, u32 type) {
	return std::max(GetHighestOf(master.m_Friends, Of(measure, type), HasWeapon(type)), 0.0f);
}
static f32 Lowest(const CTAIMaster& master, WeaponMeasure measure, u32 type) {
	return GetLowestOf(master.m_Friends, Of(measure, type), HasWeapon(type));
}

namespace TAIParams {
f32 AvgAmmoFilling(CTAIMaster& master, u32 type) {
	return Average(master, &CActor::AIR_WeaponAmmoFilling, type);
}
f32 MaxAmmoFilling(CTAIMaster& master, u32 type) {
	return Highest(master, &CActor::AIR_WeaponAmmoFilling, type);
}
f32 MinAmmoFilling(CTAIMaster& master, u32 type) {
	return Lowest(master, &CActor::AIR_WeaponAmmoFilling, type);
}
f32 AvgClipAmmoFilling(CTAIMaster& master, u32 type) {
	return Average(master, &CActor::AIR_WeaponClipFilling, type);
}
f32 MaxClipAmmoFilling(CTAIMaster& master, u32 type) {
	return Highest(master, &CActor::AIR_WeaponClipFilling, type);
}
f32 MinClipAmmoFilling(CTAIMaster& master, u32 type) {
	return Lowest(master, &CActor::AIR_WeaponClipFilling, type);
}
f32 AvgAmmo(CTAIMaster& master, u32 type) {
	return Average(master, &CActor::AIR_WeaponAmmo, type);
}
f32 MaxAmmo(CTAIMaster& master, u32 type) {
	return Highest(master, &CActor::AIR_WeaponAmmo, type);
}
f32 MinAmmo(CTAIMaster& master, u32 type) {
	return Lowest(master, &CActor::AIR_WeaponAmmo, type);
}
f32 WeaponCountForFriend(CTAIMaster& master, u32 type) {
	return GetSum(master.m_Friends, HasWeapon(type));
}
} // namespace TAIParams

// --- Of the current friend ---

static CActor& GetActor(const CTAIMaster& master) {
	return *master.m_Friends[master.m_nCurrentFriend].m_pActor;
}

// 0 for a friend with empty hands.
static f32 MeasureCurrentWeapon(const CTAIMaster& master, WeaponMeasure measure) {
	CActor& actor = GetActor(master);
	const i32 type = actor.GetCurrentWeaponType();
	return type == EWT_NONE ? 0 : (actor.*measure)(type);
}

namespace TAIParams {
f32 RoleWeapon(CTAIMaster& master, u32 type) {
	return GetActor(master).AIR_WeaponUsable(i32(type)) ? 100 : 0;
}
f32 RoleAmmo(CTAIMaster& master, u32 type) {
	return GetActor(master).AIR_WeaponAmmo(i32(type));
}
f32 RoleAmmoFilling(CTAIMaster& master, u32 type) {
	return GetActor(master).AIR_WeaponAmmoFilling(i32(type));
}
f32 RoleClipAmmo(CTAIMaster& master, u32 type) {
	return GetActor(master).AIR_WeaponClipAmmo(i32(type));
}
f32 RoleClipAmmoFilling(CTAIMaster& master, u32 type) {
	return GetActor(master).AIR_WeaponClipFilling(i32(type));
}

f32 RoleCurrentAmmo(CTAIMaster& master, u32) {
	return MeasureCurrentWeapon(master, &CActor::AIR_WeaponAmmo);
}
f32 RoleCurrentAmmoFilling(CTAIMaster& master, u32) {
	return MeasureCurrentWeapon(master, &CActor::AIR_WeaponAmmoFilling);
}
f32 RoleCurrentClipAmmo(CTAIMaster& master, u32) {
	return MeasureCurrentWeapon(master, &CActor::AIR_WeaponClipAmmo);
}
f32 RoleCurrentClipAmmoFilling(CTAIMaster& master, u32) {
	return MeasureCurrentWeapon(master, &CActor::AIR_WeaponClipFilling);
}
} // namespace TAIParams
