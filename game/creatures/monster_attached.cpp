// The items in the slots of a creature's model. Some are only drawn; others are physics objects that wait hidden, linked in
// a chain. When the creature falls for good, its ragdoll takes them over, or they fall beside it.
#include "engine/game_import.h"
#include "engine/model.h"
#include "engine/world.h"
#include "game/core/game_cvars.h"
#include "game/core/random.h"
#include "game/creatures/hit_zones.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/items/item_helpers.h"
#include "game/objects/items/items_table.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/geom.h"
#include "game/physics/objects/base/physic_pool.h"
#include "game/physics/objects/physic_item.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/weapons/weapon_manager.h"

void CMonster::SetVehicle(CEntity* vehicle) {
	m_AttachedPhysic = TEntityRef(CPhysic::From(vehicle));
}

// --- Tags that turn with the look

static i32 FindEitherTag(IModel& model, const char* first, const char* second) {
	const i32 tag = model.FindTag(first);
	return tag != -1 ? tag : model.FindTag(second);
}

void CMonster::InitModelTags() {
	if (!m_pModel) {
		return;
	}
	const i32 chest = FindEitherTag(*m_pModel, "Bip01_Spine2", "Bip02_Spine2");
	const i32 head = FindEitherTag(*m_pModel, "Bip01_Head", "Bip02_Head");
	SetControllerTag(0, chest);
	SetControllerTag(1, head);
	if (chest == -1 && g_developer) {
		gm->Printf("%s: Warning: Can't find 'Spine2' tag in model '%s'", GetPrintName(), m_pModel->GetName());
	}
	if (head == -1 && g_developer) {
		gm->Printf("%s: Warning: Can't find 'Bip01_Head' tag in model '%s'", GetPrintName(), m_pModel->GetName());
	}
}

// --- What the model brings

static bool IsShownAtFirst(u32 itemFlags) {
	static constexpr i32 HALF = 16383, RARE_PERCENT = 20;
	if (itemFlags & ITF_HIDE) {
		return false;
	}
	if ((itemFlags & ITF_RANDOM) && Random() > HALF) {
		return false;
	}
	return !(itemFlags & ITF_RARELY) || Random() % 99 + 1 <= RARE_PERCENT;
}

// The type of the physics object for an item, or 0 for an item that is only drawn.
static u32 GetAttachedType(i32 slotMode, i32 model) {
	switch (slotMode) {
	case easmSimple:
	case easmJointedSimple: return ET_SIMPLEPHYSIC;
	case easmComposite:
	case easmJointedComposite: {
		CPhysicPool* pool = GetPhysicPool();
		return pool && pool->FindType(model, ET_PHYSICFETISH) != NO_PHYSIC_POOL ? 0 : u32(ET_COMPOSITEPHYSIC);
	}
	default: return 0;
	}
}

void CMonster::DeleteAttachedPhysics() {
	while (CPhysic* object = CPhysic::From(GetVehicle())) {
		SetVehicle(object->GetLinkedPhysic());
		object->CEntity::Delete();
	}
}

// Nobody else knows of the objects that still wait for his death.
void CMonster::PrepareRemoval() {
	DeleteAttachedPhysics();
	CEntity::PrepareRemoval();
}

void CMonster::ParseAttachedItems() {
	const u32 before = dwAttachedItems;
	dwAttachedItems = m_dwParsedItemSlots = 0;
	DeleteAttachedPhysics();
	for (i32 slot = 0; m_pModel && slot < eAttSlotTotal; slot++) {
		const char* item = m_pModel->GetSlotItem(GetItemSlotName(slot));
		if (!item) {
			continue;
		}
		if (g_pWeaponMgr) {
			g_pWeaponMgr->PrecacheWeapon(item);
		}
		const i32 modelIndex = GetItemsTableEntryModel(item);
		IModel* model = modelIndex == -1 ? nullptr : gm->pWorld->GetModel(modelIndex);
		if (!model) {
			gm->Warning(0, "'CMonster::ParseAttachedItems' itemstable for monster %s \n not exist in the itemstable for this level",
			            m_pModel->GetName());
			continue;
		}
		if (model->FindTag("attach") == -1) {
			gm->Error(2, "Attached item model '%s', have not tag 'attach'", model->GetName());
		}
		m_dwParsedItemSlots |= 1u << slot;
		if (IsShownAtFirst(GetItemsTableEntryFlags(item))) {
			dwAttachedItems |= 1u << slot;
		}
		const u32 type = GetAttachedType(GetItemsTableEntrySlotMode(item), modelIndex);
		if (CPhysic* object = type ? CPhysic::From(g_pEM->Create(type)) : nullptr) {
			object->MarkFromMap(); // lets it take its shapes from the file that its model names
			object->InitModelPhysic(model->GetName(), slot, m_AttachedPhysic);
			object->m_nGroundEntity = GetRef(); // the creature's own shots and throws pass through it
			m_AttachedPhysic = object->GetRef();
			if (m_pHitZones) {
				m_pHitZones->AttachItemToZone(object);
			}
		}
	}
	if (m_bKeepItemSlotMask) {
		dwAttachedItems = before;
	}
}

// --- To the ragdoll

void CMonster::PassAttachmentsToRagdoll(CEntity* ragdoll) {
	if (m_dwMonsterFlags & MNF_KEEPS_ATTACHMENTS) {
		return;
	}
	SyncWeaponState();
	// A weapon that he threw away while dying doesn't fall a second time.
	const i32 shown = i32(dwFlags & EF_SHOWN_WEAPON_MASK) - 1;
	const bool isHeld = shown >= 0 && (m_dwWeaponMask & (1u << shown));
	CPhysicPool* pool = GetPhysicPool();
	const i32 type = isHeld ? CPhysicPool::ClampType(shown) : i32(NO_PHYSIC_POOL);
	CPhysic* weapon = pool && type != NO_PHYSIC_POOL ? pool->GetInstance(type) : nullptr;
	if (weapon && weapon->m_dwType == ET_PHYSICITEM) {
		ThrowItem(static_cast<CPhysicItem*>(weapon), -1);
	}
	PassAttachedPhysicsToRagdoll(ragdoll);
	PassItemSlotsToRagdoll(ragdoll);
}

// Ties an object to the limb that its slot belongs to. A bone without a body leaves this to its parents.
static void TieToLimb(CPhysic& object, IModel& holder, i32 slotTag, const CEntity* ragdoll) {
	if (!object.m_pBody || ragdoll->m_dwType != ET_RAGDOLL) {
		return;
	}
	for (i32 bone = holder.GetParentBone(slotTag); bone >= 0; bone = holder.GetParentBone(bone)) {
		if (physics::dxBody* limb = static_cast<const CRagdollPhysic*>(ragdoll)->FindLimb(bone)) {
			physics::dBodyAttach(object.m_pBody, limb, 1);
			if (physics::dxGeom* geom = physics::dBodyGetActiveGeom(object.m_pBody)) {
				physics::dGeomDisable(geom);
			}
			return;
		}
	}
}

// Where the item in that slot hangs now.
static QMatrix4 GetItemPlace(CEntity& holder, i32 slotTag, IModel* item) {
	QMatrix4 slot = Matrix4FromMatrix3(IDENTITY_MATRIX3);
	MatrixSetTranslation(slot, holder.origin);
	holder.GetTagMatrix(slotTag, slot, false);
	return PlaceItemOnSlot(item, slot);
}

void CMonster::PassAttachedPhysicsToRagdoll(CEntity* ragdoll) {
	while (CPhysic* object = CPhysic::From(GetVehicle())) {
		SetVehicle(object->GetLinkedPhysic()); // deleting or moving the object breaks the chain
		const i32 slot = object->m_nAttachSlot;
		if (!m_pModel || slot < 0 || slot >= eAttSlotTotal || !(dwAttachedItems & 1u << slot)) {
			object->Destroy();
			continue;
		}
		dwAttachedItems &= ~(1u << slot);
		const char* slotName = GetItemSlotName(slot);
		const i32 tag = m_pModel->FindTag(slotName);
		const QMatrix4 place = GetItemPlace(*this, tag, object->m_pModel);
		object->SetTransform(MatrixGetTranslation(place), Matrix3FromMatrix4(place).rows, room);
		const char* item = m_pModel->GetSlotItem(slotName);
		const i32 mode = item ? GetItemsTableEntrySlotMode(item) : easmNonPhysic;
		if (mode == easmJointedComposite || mode == easmJointedSimple) {
			TieToLimb(*object, *m_pModel, tag, ragdoll);
		}
	}
}

void CMonster::PassItemSlotsToRagdoll(CEntity* ragdoll) {
	CPhysicPool* pool = GetPhysicPool();
	for (i32 slot = 0; m_pModel && slot < eAttSlotTotal; slot++) {
		const char* slotName = GetItemSlotName(slot);
		const char* item = dwAttachedItems & 1u << slot ? m_pModel->GetSlotItem(slotName) : nullptr;
		if (!item) {
			continue;
		}
		const i32 mode = GetItemsTableEntrySlotMode(item), model = GetItemsTableEntryModel(item);
		if (mode == easmNonPhysic || mode == easmComposite || mode == easmHideArmor) {
			ragdoll->dwAttachedItems |= 1u << slot;
			continue;
		}
		const bool drops = mode == easmItem || mode == easmJointedItem || mode == easmJointedComposite;
		if (!drops || model == -1 || !pool || (GetItemsTableEntryFlags(item) & ITF_INVISIBLE)) {
			continue;
		}
		const i32 type = pool->FindType(model, ET_PHYSICITEM | ET_PHYSICFETISH);
		CPhysic* object = type == NO_PHYSIC_POOL ? nullptr : pool->GetInstance(type);
		if (!object) {
			continue;
		}
		const i32 tag = m_pModel->FindTag(slotName);
		const QMatrix4 place = GetItemPlace(*this, tag, gm->pWorld->GetModel(model));
		const QVec3 position = MatrixGetTranslation(place);
		object->SetTransform(position, Matrix3FromMatrix4(place).rows, TraceFromCenter(position));
		if (mode == easmJointedItem) {
			TieToLimb(*object, *m_pModel, tag, ragdoll);
		}
	}
}
