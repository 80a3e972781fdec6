#include "game/physics/files/physic_loader_cache.h"

#include "engine/game_import.h"
#include "engine/text.h"
#include "game/core/tagged_memory.h"
#include "game/editors/physics/physic_editor.h"
#include "game/physics/files/physic_file.h"
#include "game/physics/files/physic_system_script.h"
#include "game/physics/world/physic_cvars.h"

CPhysicLoaderCache* g_pPhysicLoaderCache = nullptr;

static constexpr i32 MISSING_FILE = 0x10; // category of warnings

// Calls visit(name, record) for each entry.
template <class Record, class Visit>
static void ForEachRecord(const CHashTable& table, Visit visit) {
	const char** names = nullptr;
	intptr_t* records = nullptr;
	const u32 count = table.GetAll(names, records);
	for (u32 i = 0; i < count; i++) {
		visit(names[i], reinterpret_cast<Record*>(records[i]));
	}
	CHashTable::FreeAll(names, records);
}

template <class Record>
static Record* FindRecord(const CHashTable& table, const char* name) {
	return reinterpret_cast<Record*>(table.Find(name, 0));
}

CPhysicLoaderCache::~CPhysicLoaderCache() {
	Clear();
}

PhysicCompositeScript* CPhysicLoaderCache::LoadObject(const char* name) {
	if (auto* known = FindRecord<PhysicCompositeScript>(m_Composites, name)) {
		return known;
	}
	char path[260];
	FormatText(path, sizeof path, "%s.cph", name);
	auto* record = MakeObject<PhysicCompositeScript>(TAG_LEVEL);
	if (!record || !PhysicScript::LoadComposite(*record, path) || !m_Composites.Insert(name, intptr_t(record))) {
		gm->Warning(MISSING_FILE, "Cant load physic object from file '%s'", path);
		DeleteObject(record);
	}
	return record;
}

PhysicSystemScript* CPhysicLoaderCache::LoadSystem(const char* name) {
	if (auto* known = FindRecord<PhysicSystemScript>(m_Systems, name)) {
		return known;
	}
	char path[260];
	FormatText(path, sizeof path, "%s.psy", name);
	return ReadSystem(name, path, !game_physic_force_load_cph.Int());
}

PhysicSystemScript* CPhysicLoaderCache::LoadRagdollSystem(const char* name) {
	if (auto* known = FindRecord<PhysicSystemScript>(m_Systems, name)) {
		return known;
	}
	char path[260];
	FormatText(path, sizeof path, "scripts/_ragdolls/%s.psy", name);
	PhysicSystemScript* record = ReadSystem(name, path, true);
	if (record) {
		record->InheritJointParams();
	}
	return record;
}

PhysicSystemScript* CPhysicLoaderCache::ReadSystem(const char* name, const char* path, bool useContents) {
	auto* record = MakeObject<PhysicSystemScript>(TAG_LEVEL);
	if (!record || !PhysicScript::LoadSystem(*record, path) || !m_Systems.Insert(name, intptr_t(record))) {
		gm->Warning(MISSING_FILE, "Cant load physic system from file '%s'", path);
		DeleteObject(record);
		return nullptr;
	}
	for (i32 i = 0; i < record->bodyCount; i++) {
		PhysicSystemBody& body = record->bodies[i];
		if (!useContents) {
			body.contents.Clear();
		}
		if (!PhysicScript::LoadContents(body)) {
			gm->Warning(0, "Can't load cph-file '%s.cph'", body.filename.text);
		}
	}
	return record;
}

template <class Record>
static void DeleteRecords(CHashTable& table) {
	ForEachRecord<Record>(table, [](const char*, Record* record) { DeleteObject(record); });
	table.Clear();
}

void CPhysicLoaderCache::Clear() {
	DeleteRecords<PhysicCompositeScript>(m_Composites);
	DeleteRecords<PhysicSystemScript>(m_Systems);
}

// --- Console

void CPhysicLoaderCache::ResaveSystems() {
	if (!PhysicGetEditor()) {
		return;
	}
	ForEachRecord<PhysicSystemScript>(m_Systems, [](const char* name, PhysicSystemScript*) {
		gm->Printf("Resaving system '%s'", name);
		if (g_pPhysicEditor->LoadSystem(name)) {
			g_pPhysicEditor->SaveSystem(name, true, false);
		}
	});
}

void CPhysicLoaderCache::ResaveComposites() {
	if (!PhysicGetEditor()) {
		return;
	}
	ForEachRecord<PhysicCompositeScript>(m_Composites, [](const char* name, PhysicCompositeScript*) {
		gm->Printf("Resaving composite '%s'", name);
		g_pPhysicEditor->Clear();
		if (g_pPhysicEditor->LoadBody(name) && g_pPhysicEditor->bodies.Get(g_pPhysicEditor->currentBody)->MayWriteCph()) {
			g_pPhysicEditor->SaveBody(name);
		}
	});
}

void CPhysicLoaderCache::PrintAll() {
	ForEachRecord<PhysicSystemScript>(m_Systems, [](const char* name, PhysicSystemScript*) { gm->Printf("System '%s'", name); });
	ForEachRecord<PhysicCompositeScript>(m_Composites,
	                                     [](const char* name, PhysicCompositeScript*) { gm->Printf("Composite '%s'", name); });
}
