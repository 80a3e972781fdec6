#include "game/objects/solid_object.h"

#include <algorithm>

#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/stream/media.h"
#include "game/core/tagged_memory.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/common_shadow.h"
#include "game/physics/world/physic_geom.h"

BBox GetTurnedModelBox(CEntity& entity) {
	entity.UpdateModelAxes();
	QMatrix3 axes;
	std::copy_n(entity.m_mModelAxes, 3, axes.rows);
	QMatrix4 place = Matrix4FromMatrix3(axes);
	MatrixSetTranslation(place, entity.m_vModelOrigin);
	BBox box;
	entity.m_pModel->GetBounds(0x100, &box);
	return BBoxTransform(box, place);
}

bool WasTouchedByPhysic(const CPhysicGeom& contact) {
	return i32(g_pEM->m_nFrameCounter) - contact.m_nHitFrame < 2;
}

static bool MakeShadow(CEntity& entity, CCommonShadow*& shadow) {
	shadow = MakeObject<CCommonShadow>(TAG_LEVEL);
	if (shadow) {
		shadow->SetEntity(&entity);
	}
	return shadow != nullptr;
}

void ReadSolidShadow(CEntity& entity, CCommonShadow*& shadow, CScript& settings, const char* defaultTemplate) {
	static constexpr i32 NO_SHADOW_YET = 1;
	if (entity.ReadPhysicShadow(&settings, defaultTemplate) == NO_SHADOW_YET && MakeShadow(entity, shadow)) {
		entity.ReadPhysicShadow(&settings, defaultTemplate);
	}
}

void ArchiveSolidShadow(CEntity& entity, CCommonShadow*& shadow, CMedia& media) {
	bool exists = media.saving && shadow;
	media.Archive(exists);
	if (!media.saving && exists && !media.failed && !shadow) {
		media.Require(MakeShadow(entity, shadow), "memory for a shadow");
	}
	if (exists && shadow && !media.failed) {
		shadow->Archive(media);
	}
}

void DeleteSolidShadow(CCommonShadow*& shadow, CPhysicGeom& contact) {
	contact.ReleaseGeom(); // through the shadow, while there is one
	DeleteObject(shadow);
}
