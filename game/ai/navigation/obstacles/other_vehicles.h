// The vehicles that another one must not drive into. A gun beside the road mustn't close it.
#pragma once

#include <array>

#include "engine/math/matrix.h"

class CEntity;

class COtherVehicles {
public:
	// As it stands in its own directions.
	static const BBox& GetBox(const CEntity& vehicle);
	// Those that belong together with the vehicle are left out, like a trailer. The margin is added to half its width.
	void Find(CEntity& vehicle, bool onlyParked, f32 margin);
	// For the middle of the vehicle; null when the way is free.
	CEntity* FindOnWay(const QVec3& from, const QVec3& to) const;
	CEntity* FindAt(const QVec3& place) const { return FindOnWay(place, place); }

private:
	struct Place {
		CEntity* other;
		QMatrix4 toVehicle;
		BBox box; // within which the middle of the other one can't be
	};

	std::array<Place, 32> m_Places;
	u32 m_nCount = 0;
};
