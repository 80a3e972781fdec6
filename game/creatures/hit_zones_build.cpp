// Builds the hit zones of a creature: one for each bone of its ragdoll that has shapes, and one for each worn item.
#include <algorithm>
#include <cstring>

#include "engine/game_import.h"
#include "engine/math/quaternion.h"
#include "engine/model.h"
#include "engine/world.h"
#include "game/core/events/event_names.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/hit_zones.h"
#include "game/effects/effects_manager.h"
#include "game/entities/entity.h"
#include "game/objects/items/item_helpers.h"
#include "game/objects/items/items_table.h"
#include "game/physics/files/physic_loader_cache.h"
#include "game/physics/files/physic_system_script.h"
#include "game/physics/objects/base/physic_pool.h"
#include "game/physics/objects/physic_build.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/systems/physic_system_parts.h"
#include "game/physics/world/stepper.h"
#include "game/weapons/weapon_manager.h"

// --- Bones

namespace {

struct BoneZone {
	const char* part; // part of the bone's name
	HitZoneType type;
	i32 named = 0; // index among the named zones
};

} // namespace

// The first row that fits counts.
static constexpr BoneZone BONE_ZONES[] = {
	{"Head", HZT_HEAD, 1},
	{"L_UpperArm", HZT_LEFT_ARM},
	{"L_ForeArm", HZT_LEFT_ARM, 2},
	{"L_Hand", HZT_LEFT_ARM},
	{"R_UpperArm", HZT_RIGHT_ARM},
	{"R_ForeArm", HZT_RIGHT_ARM, 3},
	{"R_Hand", HZT_RIGHT_ARM},
	{"L_Thigh", HZT_LEFT_LEG},
	{"L_Calf", HZT_LEFT_LEG, 5},
	{"L_Foot", HZT_LEFT_LEG},
	{"R_Thigh", HZT_RIGHT_LEG},
	{"R_Calf", HZT_RIGHT_LEG, 6},
	{"R_Foot", HZT_RIGHT_LEG},
	{"Pelvis", HZT_TORSO},
	{"Spine1", HZT_TORSO, 4},
	{"Spine2", HZT_NECK},
	{"Neck", HZT_NECK},
	{"R_Clavicle", HZT_NECK},
	{"L_Clavicle", HZT_NECK},
	{"", HZT_TORSO},
};

// Stops at a shape that is neither a box nor a capsule. A bone's only shape is placed at the limb's body.
static void MakeBoxes(THitZone& zone, const PhysicCompositeScript& shapes, const QMatrix4& parent, bool isCentred) {
	zone.pGeoms = MakeArray<THitZoneGeom>(TAG_LEVEL, shapes.objectCount);
	zone.nGeoms = 0;
	for (i32 i = 0; zone.pGeoms && i < shapes.objectCount; i++) {
		const PhysicCompositeObject& shape = *shapes.objects[i];
		if (shape.kind != PSH_BOX && shape.kind != PSH_CAPSULE) {
			return;
		}
		THitZoneGeom& geom = zone.pGeoms[zone.nGeoms++];
		geom.LocalBox = PhysicGetShapeBox(shape.kind, {shape.size1, shape.size2, shape.size3});
		geom.mOffset = MatrixMultiply(PhysicMakeFrame(isCentred ? QVec3{} : shape.position, shape.angles), parent);
		std::copy_n(IDENTITY_MATRIX3.rows, 3, geom.mRotation);
	}
}

// The offset of a single capsule is given in the capsule's own frame.
static QVec3 GetOffset(const CRagdollPhysic* ragdoll, i32 index) {
	if (!ragdoll || index >= ragdoll->m_nLimbs) {
		return {};
	}
	const RagdollLimb& limb = ragdoll->m_pLimbs[index];
	if (!limb.IsSingleCapsule()) {
		return limb.vOffset;
	}
	const f32* back = limb.pGeoms->localRotation;
	return RotateVector(limb.vOffset, QuaternionToMatrix({-back[0], -back[1], -back[2], back[3]}));
}

i32 CHitZoneSet::BuildBones(const PhysicSystemScript& description, const CRagdollPhysic* ragdoll) {
	i32 last = 0;
	for (i32 i = 0; i < description.bodyCount; i++) {
		const PhysicSystemBody& body = description.bodies[i];
		const i32 tag = body.contents.objectCount > 0 ? m_pOwner->m_pModel->FindTag(body.name.text) : -1;
		if (tag == -1) {
			continue;
		}
		const BoneZone* row = BONE_ZONES;
		while (!std::strstr(body.name.text, row->part)) {
			row++;
		}
		THitZone& zone = m_pZones[++last];
		zone.nTag = tag;
		zone.nType = row->type;
		if (row->named) {
			m_aNamedZones[row->named] = last;
		}
		const QVec3 offset = GetOffset(ragdoll, i);
		MakeBoxes(zone, body.contents, MatrixTranslation(offset.x, offset.y, offset.z), body.contents.objectCount == 1);
	}
	return last + 1;
}

// --- Worn items

namespace {

// What the settings of an item's model say about it.
struct WornModel {
	const PhysicCompositeScript* shapes = nullptr;
	QMatrix4 place = IDENTITY_MATRIX; // relative to the slot's tag
	i32 surface = 0;
	i32 effect = -1;
	bool isFaulty = false;
};

} // namespace

static bool IsKeyword(const CVarsContainer& words, i32 event) {
	return !strcasecmp(words.GetString(0), g_pEventNames->GetEventName(event));
}

static WornModel ReadWornModel(IModel& model) {
	WornModel out;
	FrameEventList lines;
	lines.count = 0;
	model.GetFrameEvents(2, -1, 0, 0, &lines);
	TShortString file;
	for (i32 i = 0; i < lines.count; i++) {
		CVarsContainer words;
		words.Tokenize(lines.lines[i]);
		if (IsKeyword(words, ET_LoadPhysicFile)) {
			file.Set(words.GetString(1));
		} else if (IsKeyword(words, ET_SetPhysicSurface)) {
			if (words.count < 2) {
				gm->Error(1, "Incorrect arguments count in Entity setting 'SetPhysicSurface' \n in model %s", model.GetName());
				out.isFaulty = true;
				return out;
			}
			CPhysicSurfaces* surfaces = g_pPhysicThread ? g_pPhysicThread->m_pSurfaces : nullptr;
			out.surface = surfaces ? surfaces->FindSurface(words.GetString(1)) << 8 : 0;
		} else if (IsKeyword(words, ET_PhysicHealths) && words.count > 2 && g_pEffMgr) {
			out.effect = g_pEffMgr->GetEffectId(words.GetString(2));
		}
	}
	if (file.IsEmpty() || !g_pPhysicLoaderCache) {
		return out;
	}
	if (model.FindTag("attach") == -1) {
		gm->Error(2, "Attached item model %s, have not tag 'attach'", model.GetName());
	}
	out.place = PlaceItemOnSlot(&model, IDENTITY_MATRIX);
	if (g_developer) {
		gm->Printf("Analize physic file '%s'", file.text);
	}
	out.shapes = g_pPhysicLoaderCache->LoadObject(file.text);
	return out;
}

static HitZoneType GetItemZoneType(i32 slotMode, i32 model) {
	switch (slotMode) {
	case easmSimple:
	case easmJointedSimple: return HZT_PHYSIC_ITEM;
	case easmComposite:
	case easmJointedComposite: {
		CPhysicPool* pool = GetPhysicPool();
		return pool && pool->FindType(model, ET_PHYSICFETISH) != NO_PHYSIC_POOL ? HZT_ITEM : HZT_PHYSIC_ITEM;
	}
	default: return HZT_ITEM;
	}
}

i32 CHitZoneSet::BuildItems(i32 next, i32 capacity) {
	IModel& owner = *m_pOwner->m_pModel;
	for (i32 slot = 0; slot < eAttSlotTotal && next < capacity; slot++) {
		const char* slotName = GetItemSlotName(slot);
		const char* item = owner.GetSlotItem(slotName);
		if (!item) {
			continue;
		}
		if (g_pWeaponMgr) {
			g_pWeaponMgr->PrecacheWeapon(item);
		}
		const i32 mode = GetItemsTableEntrySlotMode(item), modelIndex = GetItemsTableEntryModel(item);
		IModel* model = modelIndex == -1 || mode == easmNonPhysic || mode == easmHide ? nullptr : gm->pWorld->GetModel(modelIndex);
		if (!model) {
			continue;
		}
		const WornModel worn = ReadWornModel(*model);
		if (worn.isFaulty) {
			return capacity;
		}
		if (!worn.shapes) {
			continue;
		}
		THitZone& zone = m_pZones[next];
		zone.nTag = owner.FindTag(GetItemSlotName(slot));
		zone.nSlot = slot;
		zone.dwItemFlags = GetItemsTableEntryFlags(item);
		zone.nType = GetItemZoneType(mode, modelIndex);
		zone.pItem =
			MakeObject<THitZoneItem>(TAG_LEVEL, THitZoneItem{GetItemsTableEntryOverforce(item), worn.surface, worn.effect, eAttSlotTotal});
		if (zone.dwItemFlags & ITF_THINHAT) {
			m_nHatZone = next;
		}
		MakeBoxes(zone, *worn.shapes, worn.place, false);
		next++;
	}
	return next;
}

void CHitZoneSet::Build(const PhysicSystemScript& description, CRagdollPhysic* ragdoll) {
	IModel* model = m_pOwner ? m_pOwner->m_pModel : nullptr;
	if (!model || model->GetBoneCount() + model->GetTagCount() == 0 || description.bodyCount <= 0) {
		return;
	}
	DeleteZones();
	const i32 capacity = 1 + model->GetTagCount() + description.bodyCount;
	m_pZones = MakeArray<THitZone>(TAG_LEVEL, capacity);
	if (!m_pZones) {
		return;
	}
	m_nZones = capacity;
	m_nFrame = -1;
	std::fill(std::begin(m_aNamedZones), std::end(m_aNamedZones), -1);
	m_nZones = BuildItems(BuildBones(description, ragdoll), capacity);
}
