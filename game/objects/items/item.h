// A thing to pick up, or a crate of them.
#pragma once

#include "game/ai/ai_item_info.h"
#include "game/entities/entity.h"
#include "game/physics/world/physic_geom.h"

// At most 251 exist at a time.
class CItem : public CEntity {
public:
	CItem();

	static void* operator new(size_t size) noexcept;
	static void operator delete(void* memory);
	// Frees the whole pool, after a flush has destroyed the entities.
	static void InitPool();

	CAIItemInfo* GetItemInfo() override { return &m_Info; }
	// Whether all parts of a crate are the same weapon.
	virtual bool HasSingleWeapon() { return false; }

	struct Info final : CAIItemInfo {
		const char* GetName() override { return m_PowerUpName.text; }

		TShortString m_PowerUpName; // also of special items
	};
	Info m_Info;
	CPhysicGeom m_Contact{POK_ITEM, this, PBF_STATIC};
};
