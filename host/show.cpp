#include "host/show.h"

#include "engine/model.h"
#include "host/format.h"
#include "host/host.h"
#include "host/world/world.h"

#include <algorithm>

void AddLine(std::string& text, const std::string& line, const std::string& filter) {
	if (line.find(filter) != line.npos) {
		text += line + "\n";
	}
}

static IModel* FindRoomVolume(Host& host, i32 room) {
	IRoom* place = room >= 0 ? host.world->GetRoom(room) : nullptr;
	return place ? host.world->GetModel(place->GetModelHandle()) : nullptr;
}

std::string RoomName(Host& host, i32 room) {
	IModel* volume = FindRoomVolume(host, room);
	return volume ? OrEmpty(volume->GetName()) : std::to_string(room);
}

bool FindRoomBox(Host& host, i32 room, BBox* box) {
	IModel* volume = FindRoomVolume(host, room);
	if (volume) {
		volume->GetBounds(1, box);
	}
	return volume != nullptr;
}

static std::string ModelName(Host& host, i32 handle) {
	IModel* model = host.world->GetModel(handle);
	return model ? OrEmpty(model->GetName()) : "";
}

// The module has registered the names of the bits.
std::string EntityTypeName(Host& host, i32 index) {
	IEntityEditor* editor = host.exports.pEntityEditor;
	CEntity* entity = editor ? editor->GetEntityByIndex(index) : nullptr;
	const u32 bits = entity ? editor->GetEntityType(entity) : 0;
	for (const TypeRegistry::Type& type : host.services.types.types) {
		for (const auto& [name, value] : type.values) {
			if (type.name == "TEntityType" && bits != 0 && u32(value) == bits) {
				return name;
			}
		}
	}
	return "";
}

static std::string EntityLine(Host& host, i32 index) {
	CEntityState* state = host.exports.pEntityManager->GetEntityState(index);
	if (!state) {
		return "";
	}
	std::string line = Format("index=%d", index);
	if (IEntityEditor* editor = host.exports.pEntityEditor) {
		if (CEntity* entity = editor->GetEntityByIndex(index)) {
			line += Format(" name=%s class=%s type=%s active=%d health=%s", OrEmpty(editor->GetEntityName(entity)),
			               OrEmpty(editor->GetEntityClassName(entity)), EntityTypeName(host, index).c_str(), editor->IsEntityActive(entity),
			               NumberText(editor->GetEntityHealth(entity)).c_str());
		}
	}
	const QVec3& at = state->origin;
	const QEuler& angles = state->angles;
	return line + " room=" + RoomName(host, state->room) + " origin=" + TripleText(at.x, at.y, at.z) +
	       " angles=" + TripleText(angles.elevation, angles.heading, angles.roll) + " model=" + ModelName(host, state->nModel) +
	       Format(" flags=0x%x", state->dwFlags);
}

std::string ShowEntities(Host& host, const std::string& filter) {
	std::string text;
	IEntityManager* entities = host.exports.pEntityManager;
	for (i32 index = entities ? entities->GetFirstEntity() : -1; index >= 0; index = entities->GetNextEntity(index)) {
		AddLine(text, EntityLine(host, index), filter);
	}
	return text;
}

i32 FindEntity(Host& host, const std::string& nameOrIndex) {
	if (nameOrIndex.empty()) {
		return -1;
	}
	if (nameOrIndex.find_first_not_of("0123456789") == nameOrIndex.npos) {
		return nameOrIndex.size() < 6 ? std::atoi(nameOrIndex.c_str()) : -1;
	}
	IEntityManager* entities = host.exports.pEntityManager;
	IEntityEditor* editor = host.exports.pEntityEditor;
	for (i32 index = editor ? entities->GetFirstEntity() : -1; index >= 0; index = entities->GetNextEntity(index)) {
		CEntity* entity = editor->GetEntityByIndex(index);
		if (entity && nameOrIndex == OrEmpty(editor->GetEntityName(entity))) {
			return index;
		}
	}
	return -1;
}

std::string ShowEntity(Host& host, const std::string& nameOrIndex) {
	IEntityManager* entities = host.exports.pEntityManager;
	i32 index = entities && !nameOrIndex.empty() ? FindEntity(host, nameOrIndex) : -1;
	CEntityState* state = index >= 0 ? entities->GetEntityState(index) : nullptr;
	if (!state) {
		return "no entity \"" + nameOrIndex + "\"\n";
	}
	std::string text = EntityLine(host, index) + " box=" + BoxText(state->localBox);
	text += Format(" renderflags=0x%x client=%d attached=0x%x", state->dwRenderFlags, state->nClient, state->dwAttachedItems);
	text += " loopsound=" + (state->nLoopSound > 0 ? host.sounds.Name(state->nLoopSound) : "") + "\n";
	IModel* model = host.world->GetModel(state->nModel);
	for (i32 i = 0; i < 2; i++) {
		const TAnimChannelState& channel = state->channels[i];
		const char* animation = model ? model->GetAnimationName(i32(channel.animation)) : nullptr;
		text += Format("channel=%d animation=%s frame=%s finished=%d pose=%d paused=%d\n", i, OrEmpty(animation),
		               NumberText(channel.frame).c_str(), channel.finished, channel.poseMode, channel.flags & 1);
	}
	return text;
}

std::string ShowRooms(Host& host, const std::string& filter) {
	std::string text;
	IEntityManager* entities = host.exports.pEntityManager;
	BBox box;
	for (i32 room = 0; FindRoomBox(host, room, &box); room++) {
		i32 inside = 0;
		for (i32 index = entities ? entities->GetFirstEntity() : -1; index >= 0; index = entities->GetNextEntity(index)) {
			CEntityState* state = entities->GetEntityState(index);
			inside += state && state->room == room;
		}
		AddLine(text, Format("room=%d name=%s box=%s entities=%d", room, RoomName(host, room).c_str(), BoxText(box).c_str(), inside),
		        filter);
	}
	for (i32 portal = 0; portal < host.world->GetPortalCount(); portal++) {
		const auto [id, rooms] = host.world->DescribePortal(portal);
		AddLine(text,
		        Format("portal=%d rooms=%s,%s open=%d", id & ~LEVEL_MODEL_BIT, RoomName(host, rooms[0]).c_str(),
		               RoomName(host, rooms[1]).c_str(), host.world->IsPortalOpen(portal)),
		        filter);
	}
	return text;
}

std::string ShowMemory(Host& host, const std::string& filter) {
	std::string text;
	for (const TagReport& tag : host.memory.Report()) {
		AddLine(text, Format("tag=%d name=%s bytes=%zu blocks=%zu", tag.tag, tag.name.c_str(), tag.bytes, tag.blocks), filter);
	}
	return text;
}

std::string ShowVariables(Host& host, const std::string& filter) {
	static constexpr const char* kinds[] = {"int", "float", "string"};
	std::string text;
	for (const Variable& variable : host.console.Variables()) {
		AddLine(text,
		        Format("name=%s value=%s default=%s kind=%s flags=0x%x", variable.name.c_str(), variable.record.text,
		               variable.defaults.text, kinds[size_t(variable.kind)], variable.record.flags),
		        filter);
	}
	return text;
}

std::string ShowCommands(Host& host, const std::string& filter) {
	std::string text;
	for (const Command& command : host.commands.All()) {
		AddLine(text, Format("name=%s flags=0x%x", command.name.c_str(), command.flags), filter);
	}
	return text;
}

std::string ShowTimes(Host& host, const std::string& filter) {
	static constexpr f64 SHORTEST = 0.001;
	const FrameTimes& times = host.frameTimes;
	const f64 share = 1000 / f64(std::max<u64>(times.frames, 1));
	std::string text;
	AddLine(text,
	        Format("frames=%llu average=%.3f longest=%.3f", (unsigned long long)times.frames, times.total * share, times.longest * 1000),
	        filter);
	for (const Profiler::Section& section : host.profiler.Sections()) {
		if (section.seconds * share >= SHORTEST) {
			AddLine(text, Format("section=%s average=%.3f", section.label.c_str(), section.seconds * share), filter);
		}
	}
	return text;
}
