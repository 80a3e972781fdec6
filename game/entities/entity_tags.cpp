// Models: their bones and tags, the entities that follow them, and the items that hang on them.
#include <cstring>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/model.h"
#include "engine/resources.h"
#include "engine/world.h"
#include "game/core/events/event_names.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/monster.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/tag_array.h"
#include "game/objects/items/item_helpers.h"
#include "game/objects/items/items_table.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/base/physic_pool.h"
#include "game/physics/shadows/monster_shadow.h"

// --- Bones and tags

void CEntity::InitTagArray() {
	if (!m_pModel) {
		return;
	}
	DeleteObject(m_pTags);
	const i32 bones = m_pModel->GetBoneCount(), tags = m_pModel->GetTagCount();
	if (bones + tags == 0) {
		return;
	}
	m_pTags = MakeObject<CTagArray>(TAG_LEVEL);
	if (m_pTags) {
		m_pTags->Init(bones, tags);
		PreUpdate();
	}
}

bool CEntity::GetTagMatrix(i32 tag, QMatrix4& out, bool fromModel) {
	static constexpr i32 INDEX_MASK = 0xFFFFF;
	if (!m_pModel || tag < 0) {
		return false;
	}
	if (!fromModel && m_pTags) {
		const bool isTag = tag & TAG_INDEX_BIT;
		const i32 index = tag & INDEX_MASK;
		if (index < (isTag ? m_pTags->m_nSecondCount : m_pTags->m_nFirstCount)) {
			out = (isTag ? m_pTags->m_pSecond : m_pTags->m_pFirst)[index];
			return true;
		}
	}
	UpdateAnimStates(false);
	ClaimModel();
	const i32 frame = i32(g_pEM->m_nFrameCounter);
	if (m_nTagStamp != frame) {
		PoseModel();
		m_nTagStamp = frame;
	}
	return m_pModel->GetTagMatrix(tag, &out, fromModel);
}

bool CEntity::GetTagMatrixByName(const char* tag, QMatrix4& out, bool fromModel) {
	const i32 number = m_pModel ? m_pModel->FindTag(tag) : -1;
	return number != -1 && GetTagMatrix(number, out, fromModel);
}

void CEntity::GetTagPos(QVec3& out, const char* tag, bool fromModel) {
	QMatrix4 matrix;
	out = GetTagMatrixByName(tag, matrix, fromModel) ? MatrixGetTranslation(matrix) : QVec3{};
}

void CEntity::GetTagOrient(QEuler& out, const char* tag, bool fromModel) {
	QMatrix4 matrix;
	out = GetTagMatrixByName(tag, matrix, fromModel) ? Matrix4ToAngles(matrix) : QEuler{};
}

// --- Following another entity

// What somebody rides in passenger mode.
static CEntity* FindMount(CEntity& entity) {
	const CMonster* creature = entity.GetMonster();
	CMonsterShadow* body = creature ? creature->m_pShadow : nullptr;
	return body && body->GetPassengerData() ? body->GetLinkedEntity() : nullptr;
}

CEntity* CEntity::GetCarrier() {
	static constexpr i32 LONGEST_CHAIN = 8; // it may be a ring
	CEntity* carrier = this;
	for (i32 i = 0; i < LONGEST_CHAIN; i++) {
		CEntity* link = carrier->m_Link.Get();
		CEntity* next = link ? link : FindMount(*carrier);
		if (!next) {
			break;
		}
		carrier = next;
	}
	return carrier;
}

void CEntity::FollowLink() {
	CEntity* target = m_Link.Get();
	if (!target || IsFixedInLevel()) {
		return;
	}
	g_pEM->WakeEntity(this, 0);
	const QVec3 oldOrigin = origin;
	QMatrix4 tag;
	if (!m_LinkTag.IsEmpty() && target->GetTagMatrixByName(m_LinkTag.text, tag, false)) {
		SetOrigin(MatrixGetTranslation(tag));
		SetEuler(Matrix4ToAngles(tag));
	} else {
		SetOrigin(target->origin);
		SetEuler(target->angles);
	}
	if (room != target->room) {
		g_pEM->UnlinkFromRoomLists(this);
		room = target->room;
		g_pEM->LinkToRooms(this);
	}
	if (m_dwType == ET_TECHNICS && m_fFrameTime > 1e-6f) {
		m_vVelocity = (origin - oldOrigin) / m_fFrameTime;
	}
}

// Follows the owners that the level model is attached to, up to the last one. What moves by itself, such as an automatic door, isn't
// fixed to them.
CEntity* CEntity::UpdateOwnerChain() {
	CEntity* entity = this;
	while (entity->m_pModel && entity->HasLevelModel() && entity->m_pModel->GetPartCount(0) == 0 && entity->m_dwType != ET_DOOREX) {
		CEntity* owner = entity->m_Owner.Get();
		const CPhysicShadow* mover = owner ? owner->GetMover() : nullptr;
		if (!mover || mover->m_nShadowKind != PSK_COMMON) {
			break;
		}
		entity = owner;
	}
	return entity;
}

// --- Attached items

enum class DropKind { Nothing, Item, Fetish };

static DropKind GetDropKind(const char* item) {
	if (GetItemsTableEntryFlags(item) & ITF_INVISIBLE) {
		return DropKind::Nothing;
	}
	switch (GetItemsTableEntrySlotMode(item)) {
	case easmItem:
	case easmJointedItem: return DropKind::Item;
	case easmComposite:
	case easmSimple:
	case easmJointedComposite:
	case easmJointedSimple: return DropKind::Fetish;
	default: return DropKind::Nothing;
	}
}

static CPhysic* PlaceDropped(CEntity& holder, CPhysic* physic, const QMatrix4& place) {
	if (physic) {
		const QVec3 position = MatrixGetTranslation(place);
		physic->SetTransform(position, Matrix3FromMatrix4(place).rows, holder.TraceFromCenter(position));
	}
	return physic;
}

CEntity* CEntity::DropAttachedItem(i32 slot) {
	if (slot < 0 || slot >= eAttSlotTotal || !(dwAttachedItems & 1u << slot)) {
		return nullptr;
	}
	// Whatever happens next, the slot is empty.
	dwAttachedItems &= ~(1u << slot);
	const char* slotName = GetItemSlotName(slot);
	const char* item = m_pModel ? m_pModel->GetSlotItem(slotName) : nullptr;
	const i32 itemModel = item ? GetItemsTableEntryModel(item) : -1;
	const DropKind kind = itemModel != -1 ? GetDropKind(item) : DropKind::Nothing;
	CPhysicPool* pool = GetPhysicPool();
	QMatrix4 place;
	if (kind == DropKind::Nothing || !pool || !GetTagMatrix(m_pModel->FindTag(slotName), place, false)) {
		return nullptr;
	}
	place = PlaceItemOnSlot(gm->pWorld->GetModel(itemModel), place);

	const i32 type = pool->FindType(itemModel, kind == DropKind::Item ? ET_PHYSICITEM : ET_PHYSICFETISH);
	if (type == NO_PHYSIC_POOL) {
		return kind == DropKind::Item ? nullptr : DropFromVehicle(slot, place);
	}
	CPhysic* dropped = PlaceDropped(*this, pool->GetInstance(type), place);
	if (dropped && kind == DropKind::Fetish) {
		dropped->m_fHealth = dropped->GetMaxHealth();
	}
	return dropped;
}

// Items with joints are physics objects already: a chain of them hangs on the entity's vehicle.
CEntity* CEntity::DropFromVehicle(i32 slot, const QMatrix4& place) {
	CPhysic* part = CPhysic::From(GetVehicle());
	CPhysic* previous = nullptr;
	while (part && part->m_nAttachSlot != slot) {
		previous = part;
		part = part->GetLinkedPhysic();
	}
	if (!part) {
		return nullptr;
	}
	if (previous) {
		previous->RelinkToLinked();
	} else {
		SetVehicle(part->GetLinkedPhysic());
	}
	return PlaceDropped(*this, part, place);
}

// --- What the animations of level models will need

static void PrecacheSound(const char* name) {
	ResName file;
	file.Set(name);
	gm->pCM->RegisterSound(&file);
}

static void PrecacheSoundOfLine(const char* line) {
	CVarsContainer words;
	words.Tokenize(line);
	const char* keyword = words.GetString(0);
	if (!strcmp(keyword, g_pEventNames->GetEventName(ET_Loopsound))) {
		if (words.count >= 2 && strcmp(words.GetString(1), "none") != 0) {
			PrecacheSound(words.GetString(1));
		}
	} else if (!strcmp(keyword, g_pEventNames->GetEventName(ET_PlaySound)) && words.count >= 3) {
		PrecacheSound(words.GetString(2));
	}
}

void CEntity::ReadModelParts() {
	IModel* model = HasLevelModel() ? gm->pWorld->GetModel(nModel) : nullptr;
	if (!model) {
		return;
	}
	static constexpr i32 WHOLE_ANIMATION = 0x100;
	const i32 count = model->GetPartCount(0);
	for (i32 animation = 0; animation < count; animation++) {
		for (i32 kind = 0; kind < 2; kind++) {
			if (!model->HasFrameEvents(kind, animation)) {
				continue;
			}
			FrameEventList lines;
			model->GetFrameEvents(kind | WHOLE_ANIMATION, animation, 0, 0, &lines);
			for (i32 i = 0; i < lines.count; i++) {
				PrecacheSoundOfLine(lines.lines[i]);
			}
		}
	}
}
