#include "game/physics/objects/base/physic.h"

#include <algorithm>
#include <cstring>

#include "engine/game_import.h"
#include "engine/model.h"
#include "engine/resources.h"
#include "engine/text.h"
#include "engine/world.h"
#include "game/ai/navigation/obstacles/link_locker.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/tokenizer.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/objects/base/physic_extinguisher.h"
#include "game/physics/world/stepper.h"

u32 CPhysic::s_nLastPart = 0;
bool CPhysic::s_bNoRoomSpaces = false;

CPhysic::CPhysic() {
	m_nKind = POK_PHYSIC;
	CPhysicBase::m_pOwner = this;
	m_fHitStrength = -1; // every hit is harder
	dwFlags |= EF_PHYSIC;
	m_dwState |= ESB_SHOOTABLE | ESB_TRACE_WATER;
	m_fMass = 1;
	m_fHealth = 0;
}

static void DeleteLibraryJoints(PhysicJointListNode*& first) {
	while (PhysicJointListNode* node = first) {
		first = node->next;
		if (node->joint) {
			physics::dJointDestroy(node->joint);
		}
		DeleteObject(node);
	}
}

CPhysic::~CPhysic() {
	DeleteObject(m_pExtinguisher);
	DeleteObject(m_pContactDamage);
	DeleteObject(m_pNodeLocker);
	DeleteLibraryJoints(m_pLibraryJoints);
	DeleteJointHandlers();
	if ((m_dwPhysicFlags & EPHF_ROOMUSER) && room >= 0 && room < MAX_ROOMS) {
		g_pEM->m_Rooms[room].Release();
	}
	if (g_pPhysicThread) {
		g_pPhysicThread->ForgetActivated(this);
	}
}

// --- Names

void CPhysic::SetName(const char* name, bool flag) {
	m_nPartName = -1;
	CEntity::SetName(name, flag);
}

void CPhysic::SetName(const char* name, const char* partName) {
	char fullName[128];
	FormatText(fullName, sizeof fullName, "%s_%s", name, partName);
	CEntity::SetName(fullName, false);
	m_nPartName = -1;
	if (!m_pszName) {
		return;
	}
	const size_t start = std::strlen(name) + 1;
	m_nPartName = i32(std::min(start, std::strlen(m_pszName)));
	if (std::strcmp(GetPartName(), partName) != 0) {
		gm->Error(2, "Subname unconsistent '%s' '%s' '%s'", name, partName, GetPrintName());
	}
}

const char* CPhysic::GetModelNameOr(const char* other) const {
	return m_pModel ? m_pModel->GetName() : other;
}

// --- Settings

static void ReadTriggerLinks(CScript& settings, i32 entity) {
	for (bool found = settings.FindKeyword("jointedby", true); found; found = settings.FindKeyword("jointedby", false)) {
		const i32 trigger = settings.ReadInt();
		g_pEM->AddTriggerPair(entity, trigger, settings.ReadInt());
	}
}

void CPhysic::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	if (object && !object->IsValid()) {
		// A piece of the level's own geometry that physics moves.
		dwFlags |= EF_CONTROLLED_PWS;
		m_pModel = object;
	}
	if (settings->FindKeyword("hide", true)) {
		m_dwPhysicFlags |= EPHF_HIDDEN;
	} else if (settings->FindKeyword("fake", true)) {
		m_dwPhysicFlags |= EPHF_FAKE;
	}
	if (settings->FindKeyword("check_visible", true)) {
		g_pEM->AddEntityToLists(this, RLB_SHOOTABLE);
	}
	CEntity::ReadPropertiesFromScript(settings, object);
	if (!(m_dwState & ESB_SHOOTABLE)) {
		g_pEM->AddEntityToLists(this, RLB_SHOOTABLE);
	}
	if (m_dwPhysicFlags & EPHF_DESTRUCTIBLE) {
		m_dwPhysicFlags |= EPHF_TOUCHSCANNERS;
	}
	ReadTriggerLinks(*settings, dwNumber);
}

// Without the model's initserver lines, because they would build the object a second time.
void CPhysic::RunInitServer(const TShortString& modelName) {
	ReleaseModel();
	m_pModel = nullptr;
	ResName file;
	file.Set(modelName.text);
	nModel = gm->pCM->RegisterModel(&file);
	m_pModel = gm->pWorld->GetModel(nModel);
}
