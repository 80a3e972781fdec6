// The vehicles that another one must not drive into. A gun beside the road mustn't close it.
#pragma once

#include <array>

#include "engine/math/matrix.h"

class CEntity;

class COtherVehicles {
public:
	// As it stands in its own directions.
	static const BBox& GetBox(const CEntity& vehicle);
	// Those that belong together with the vehicle are left out, like a trailer.
	void Find(CEntity& vehicle, bool onlyParked);
	// For the middle of the vehicle; null when the way is free. Where it has no ample room, it may scrape along one without a driver, which
	// would stand there for ever.
	enum Room { AMPLE, ENOUGH, SCRAPES };
	CEntity* FindOnWay(const QVec3& from, const QVec3& to, Room room = SCRAPES) const;
	CEntity* FindAt(const QVec3& place) const { return FindOnWay(place, place, AMPLE); }

private:
	struct Place {
		CEntity* other;
		QMatrix4 toVehicle;
		BBox box;    // within which the middle of the other one can't be
		f32 scraped; // how much narrower the box may be, where there is no ample room
	};

	std::array<Place, 32> m_Places;
	u32 m_nCount = 0;
};
