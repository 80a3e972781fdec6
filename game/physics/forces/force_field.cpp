#include "game/physics/forces/force_field.h"

#include <utility>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/core/level_state.h"
#include "game/core/text/text_file.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/objects/base/physic.h"

CForceField* g_pForceField = nullptr;

std::vector<TStructField> CForceFieldRef::GetTemplate() {
	return {MakeField("name", name, REQUIRED)};
}

// --- The file

CForceField::~CForceField() {
	FreeStructs(m_pExcluded, m_nExcluded);
	FreeStructs(m_pIncluded, m_nIncluded);
}

std::vector<TStructField> CForceField::GetTemplate() {
	return {
		MakeArrayField("excludefields", m_pExcluded, m_nExcluded, TAG_LEVEL),
		MakeArrayField("includefields", m_pIncluded, m_nIncluded, TAG_LEVEL),
		MakeField("forcex", m_vForce.x),
		MakeField("forcey", m_vForce.y),
		MakeField("forcez", m_vForce.z),
		MakeField("velocityx", m_vVelocity.x),
		MakeField("velocityy", m_vVelocity.y),
		MakeField("velocityz", m_vVelocity.z),
		MakeField("holdvelocity", m_bHoldVelocity),
		MakeField("smoothfactor", m_fSmoothFactor),
	};
}

void CForceField::OnParsed() {
	m_vDirection = Normalized(m_vVelocity);
	m_fSpeed = VectorLength(m_vVelocity);
	m_bLoaded = true;
}

void CForceField::ReadScript() {
	Shutdown();
	char path[260];
	FormatText(path, sizeof path, "areas/%s/forcefield.cfg", GetMapName());
	const TextPtr text = LoadTextFile(path, TAG_LOADING);
	CForceField* field = text ? MakeObject<CForceField>(TAG_LEVEL) : nullptr;
	if (!field) {
		return;
	}
	try {
		field->Parse(text.get());
		g_pForceField = field;
	} catch (const CStructParser::CParserError& error) {
		gm->DPrintf("Parse physic force field script error, type %s; keyword %s", error.GetName(), error.GetDetail());
		DeleteObject(field);
	}
}

void CForceField::Shutdown() {
	DeleteObject(g_pForceField);
}

// --- The entities

static void BindList(CForceFieldRef* refs, i32 count, const char* list) {
	for (CForceFieldRef* ref = refs; ref != refs + count; ref++) {
		const CEntity* entity = g_pEM->GetEntityAt(g_pEM->FindEntityIndexByName(ref->name.text));
		ref->entity = entity ? entity->GetRef() : TEntityRef();
		if (!entity) {
			gm->Printf("Error! Entity '%s' for %s force field not found.", ref->name.text, list);
		}
	}
}

void CForceField::BindEntities() {
	BindList(m_pExcluded, m_nExcluded, "exclude");
	BindList(m_pIncluded, m_nIncluded, "include");
}

static void WakeWhereChanged(CForceFieldRef* refs, i32 count, bool to) {
	for (CForceFieldRef* ref = refs; ref != refs + count; ref++) {
		CEntity* entity = ref->entity.Get();
		const bool isActive = entity && entity->IsActive();
		if (entity && isActive != std::exchange(ref->wasActive, isActive) && isActive == to) {
			CPhysic::WakeAround(*entity->GetWorldBoxCached());
		}
	}
}

void CForceField::WakeBlown() {
	WakeWhereChanged(m_pIncluded, m_nIncluded, true);
	WakeWhereChanged(m_pExcluded, m_nExcluded, false);
}

static bool MeetsAny(const BBox& box, const CForceFieldRef* refs, i32 count) {
	for (const CForceFieldRef* ref = refs; ref != refs + count; ref++) {
		CEntity* entity = ref->entity.Get();
		if (entity && entity->IsActive() && BBoxOverlaps(box, *entity->GetWorldBoxCached())) {
			return true;
		}
	}
	return false;
}

bool CForceField::Apply(const BBox& box) {
	return !MeetsAny(box, m_pExcluded, m_nExcluded) && (m_nIncluded == 0 || MeetsAny(box, m_pIncluded, m_nIncluded));
}

// --- Saving

static void LoadList(CMedia& media, CForceFieldRef*& refs, i32& count, u32 wanted) {
	FreeStructs(refs, count);
	// Each names another entity.
	if (wanted > MAX_ENTITIES) {
		gm->Error(1, "Force field loading error - %u entities", wanted);
		media.failed = true;
	}
	if (wanted > 0 && !media.failed) {
		refs = static_cast<CForceFieldRef*>(MakeStructs<CForceFieldRef>(i32(wanted), TAG_LEVEL));
		count = refs ? i32(wanted) : 0;
		media.failed |= !refs;
	}
}

static void ArchiveList(CMedia& media, CForceFieldRef* refs, i32 count) {
	for (CForceFieldRef* ref = refs; ref != refs + count && !media.failed; ref++) {
		media.Archive(ref->name);
		ArchiveRef(ref->entity, media);
		// What sleeps there in a loaded game sleeps in spite of the field, and isn't woken again.
		CEntity* entity = media.saving ? nullptr : ref->entity.Get();
		ref->wasActive = entity ? entity->IsActive() : ref->wasActive;
	}
}

void CForceField::Archive(CMedia& media) {
	u32 excluded = media.saving ? u32(m_nExcluded) : 0, included = media.saving ? u32(m_nIncluded) : 0;
	media.Archive(excluded);
	media.Archive(included);
	media.Archive(m_bLoaded);
	media.Archive(m_bHoldVelocity);
	media.Archive(m_vForce);
	media.Archive(m_vVelocity);
	media.Archive(m_vDirection);
	media.Archive(m_fSmoothFactor);
	media.Archive(m_fSpeed);
	if (!media.saving) {
		LoadList(media, m_pExcluded, m_nExcluded, excluded);
		LoadList(media, m_pIncluded, m_nIncluded, included);
	}
	ArchiveList(media, m_pExcluded, m_nExcluded);
	ArchiveList(media, m_pIncluded, m_nIncluded);
}
