// The wind or current that pushes a level's physics objects.
#pragma once

#include "game/core/text/struct_parser.h"
#include "game/entities/entity_ref.h"

class CMedia;

// An entity whose box bounds the field.
class CForceFieldRef final : public CStructParser {
public:
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }

	TShortString name;
	TEntityRef entity;      // none before BindEntities, or when there is no entity with that name
	bool wasActive = false; // when WakeBlown looked last
};

// Optional: g_pForceField is null in a level without the file "forcefield.cfg". The field works inside
// the boxes of the included entities, or everywhere when there are none, and never in those of the
// excluded ones. Entities count while they are active.
class CForceField final : public CStructParser {
public:
	CForceField() = default;
	~CForceField() override;
	CForceField(const CForceField&) = delete;
	CForceField& operator=(const CForceField&) = delete;

	static void ReadScript();
	static void Shutdown();
	// Finds the entities that the file names.
	void BindEntities();
	// Called once in a frame. Sleeping objects would never feel a field that has just begun to work.
	void WakeBlown();
	// Whether the field affects objects in that box.
	bool Apply(const BBox& box);
	void Archive(CMedia& media);

	void OnParsed() override;
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }

	CForceFieldRef* m_pExcluded = nullptr;
	i32 m_nExcluded = 0;
	CForceFieldRef* m_pIncluded = nullptr;
	i32 m_nIncluded = 0;
	bool m_bLoaded = false;
	bool m_bHoldVelocity = false;
	QVec3 m_vForce;
	QVec3 m_vVelocity; // velocity of the flow, in game units a second
	QVec3 m_vDirection;
	f32 m_fSpeed = 0;
	f32 m_fSmoothFactor = 0.1f; // share of the missing speed that each step gives
};

extern CForceField* g_pForceField;
