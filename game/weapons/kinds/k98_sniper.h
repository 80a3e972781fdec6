// The K98 with a scope.
#pragma once

#include "game/weapons/kinds/rifles.h"

// After a shot through the scope the owner lowers the rifle, works the bolt and looks through the scope again.
class CWeaponK98Sniper final : public CWeaponK98 {
public:
	using CWeaponK98::CWeaponK98;
	void Archive(CMedia& media) override;
	i32 GetWeaponId() override { return EWI_K98_SNIPER; }

	u32 m_nAltShotStep = 0; // 0 to 4

protected:
	void UpdateState(u32 previousButtons, u32 buttons) override;

private:
	bool UpdateBolt();
};
