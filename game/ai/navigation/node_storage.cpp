#include "game/ai/navigation/node_storage.h"

CNodeStorage* g_pGroundNodes = nullptr;
CNodeStorage* g_pFlyNodes = nullptr;

CNodeStorage::CNodeStorage(i32 kind) : kind(kind) {}
CNodeStorage::~CNodeStorage() {}

bool CNodeStorage::LoadStorage(const char* mapName) {
	return false;
}

void CNodeStorage::Clear() {}
void CNodeStorage::CheckDoorLinks() {}

TNavNode* CNodeStorage::FindNode(const QVec3& position) {
	return nullptr;
}

TNavNode* CNodeStorage::FindNodeHeap(const QVec3& position, CEntity* entity) {
	return nullptr;
}

TNavNode* CNodeStorage::FindNodeByFlags(const QVec3& position, u32 flags) {
	return nullptr;
}

void CNodeStorage::OccupyNodes(TNavNode* node, f32 radius, CEntity* entity, bool lockCentre) {}
void CNodeStorage::ExpireOccupation() {}
void CNodeStorage::ArchiveNodeRef(CMedia& media, TNavNode*& node) {}
void CNodeStorage::Render() {}

void Create_Nodes() {}
void ShutdownNodes() {}

CNodeStorage* GetNodeStorage(i32 kind) {
	return kind == NSK_FLY ? g_pFlyNodes : g_pGroundNodes;
}
