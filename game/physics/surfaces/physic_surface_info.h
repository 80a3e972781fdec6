// The names of materials, and their descriptions in the surfaces file.
#pragma once

#include "game/core/text/struct_parser.h"

struct PhysicContactType;
struct CommonShadowTemplate;
struct MonsterShadowTemplate;

// A material as the game knows it; as a block of the file it has no effect yet.
struct PhysicSurfaceInfo final : CStructParser {
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }

	TShortString name;
	TShortString hitEffectName; // the material whose hit effects this one uses
	i32 effect = -1;            // its id
};

// How the materials of two lists touch.
struct PhysicSurfacePair final : CStructParser {
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }

	TShortString s1;
	TShortString s2;
	TShortString type;
};

// Owns everything that it has read until the manager takes it over.
struct PhysicSurfacesFile final : CStructParser {
	~PhysicSurfacesFile() override;

	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }

	PhysicSurfaceInfo* surfaces = nullptr;
	i32 surfaceCount = 0;
	PhysicContactType* contactTypes = nullptr;
	i32 contactTypeCount = 0;
	PhysicSurfacePair* pairs = nullptr;
	i32 pairCount = 0;
	MonsterShadowTemplate* monsterShadows = nullptr;
	i32 monsterShadowCount = 0;
	CommonShadowTemplate* commonShadows = nullptr;
	i32 commonShadowCount = 0;
};
