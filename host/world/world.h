// The loaded level: geometry, rooms, portals, water and level objects.
#pragma once

#include "engine/level_info.h"
#include "engine/world.h"
#include "host/world/file_reader.h"

#include <array>
#include <memory>
#include <string>
#include <utility>
#include <vector>

class CSysTimer;
class ModelStore;
class Recorder;

class World final : public IWorld {
public:
	World(FileReader reader, ModelStore& models, const CSysTimer& clock, Recorder& recorder);
	~World();

	// Loads a level file, which replaces the running level. Returns an empty text, or an error with file, line and reason.
	// After an error no level is loaded.
	std::string Load(const std::string& file);
	// Takes over the level that another one has loaded.
	void TakeLevel(World& other);
	void Clear();
	bool IsLoaded() const { return isLoaded; }

	// The level model with this id, with or without bit 0x10000000; otherwise null.
	IModel* FindLevelModel(i32 id);
	// Server settings and texts from the level file.
	const std::vector<std::pair<std::string, std::string>>& ServerSettings() const;
	const LevelInfo& Info() const;
	// Finds probable mistakes that don't keep the level from being played, such as rooms that overlap, and surfaces that the game
	// doesn't know. Each text names file and line.
	std::vector<std::string> FindMistakes(const std::function<bool(i32 surface)>& isSurface) const;
	QVec3 PortalCentre(i32 portal) const;
	struct PortalPlace {
		i32 id;
		std::array<i32, 2> rooms;
	};
	PortalPlace DescribePortal(i32 portal) const;

	void Trace(TraceResult* out, const QVec3* start, const QVec3* end, const BBox* box, i32 mask) override;
	void TraceEx(TraceResult* out, const QVec3* start, const QVec3* end, const BBox* part, const QVec3 axes[3],
	             const BBox* moving) override;
	IModel* GetModel(i32 handle) override;
	IModel* GetLevelObject(i32 index) override;
	IRoom* GetRoom(i32 room) override;
	i32 GetPortalCount() override;
	i32 FindPortal(i32 id) override;
	i32 GetPortalBetween(i32 a, i32 b) override;
	bool IsPortalOpen(i32 portal) override;
	void SetPortalState(i32 portal, bool open) override;
	void SetPortalStates(const i32* counters) override;
	i32 CollectRooms(i32 room, const BBox* view, i32 out[MAX_ROOMS]) override;
	void SetFrameModels(IModel* const* models) override;
	void QueryDistance(TDistanceQuery* query) override;
	void GetWorldBounds(BBox* out) override;
	i32 CollideBox(const QVec3* half, const QMatrix4* at, WorldContact* out, i32 max, i32 mask, i32 query, i32 begin) override;
	i32 CollideSphere(const QVec3* centre, f32 radius, WorldContact* out, i32 max, i32 mask, i32 query) override;
	i32 CollideCapsule(const QMatrix4* at, f32 radius, f32 length, WorldContact* out, i32 max, i32 mask, i32 query) override;
	void EndCollide() override;

private:
	const std::vector<i32>& FindNear(const struct Bounds& box, i32 query);

	FileReader reader;
	ModelStore& models;
	const CSysTimer& clock;
	Recorder& recorder;
	std::unique_ptr<struct Level> level; // an empty level when none is loaded
	bool isLoaded = false;
	std::vector<i32> near; // the solids of the contact query, in file order
	i32 openQuery = 0, lastQuery = 0;
	std::unique_ptr<class Contacts> contacts;
};
