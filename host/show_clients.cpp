// Shows what clients see: their own players, and the entities that are sent to them.
#include "host/format.h"
#include "host/host.h"
#include "host/show.h"

#include <algorithm>
#include <cstring>

std::string EntityName(Host& host, i32 index) {
	IEntityEditor* editor = host.exports.pEntityEditor;
	CEntity* entity = editor && index != NO_ENTITY ? editor->GetEntityByIndex(index) : nullptr;
	const std::string name = entity ? OrEmpty(editor->GetEntityName(entity)) : "";
	return index == NO_ENTITY ? "none" : name.empty() ? std::to_string(index) : name;
}

static std::string WeaponText(Host& host, const TWeaponStatusRecord& weapon) {
	IWeaponManager* weapons = host.exports.pWeaponManager;
	const std::string name = weapons ? OrEmpty(weapons->GetWeaponName(weapon.weapon)) : "";
	// In the record "ammo" is the loaded clip, and "clip" is what the player carries besides.
	return Format("weapon=%s clip=%d stock=%d spread=%s", name.c_str(), weapon.ammo, weapon.clip, NumberText(weapon.spread).c_str());
}

std::string ShowPlayer(Host& host, i32 client, const std::string& filter) {
	static constexpr u16 ON_GROUND = 1, DUCKED = 2;
	const Client& who = host.GetClient(client);
	const PlayerStateRecord& player = who.player;
	std::string text =
		Format("client=%d entity=%s health=%d maxhealth=%d armor=%d energy=%s ", client, EntityName(host, who.entity).c_str(),
	           player.health, player.maxHealth, player.armor, NumberText(player.energy).c_str());
	text += WeaponText(host, player.weapon) + " fov=" + NumberText(player.fov) + " vehicle=" + EntityName(host, player.vehicle);
	text += " moves=" + std::to_string(player.moveType) + " place=" + TripleText(player.origin.x, player.origin.y, player.origin.z);
	text += " velocity=" + TripleText(player.velocity.x, player.velocity.y, player.velocity.z);
	text += " view=" + TripleText(player.viewAngles.elevation, player.viewAngles.heading, player.viewAngles.roll);
	text += " eye=" + TripleText(player.eyeOffset.x, player.eyeOffset.y, player.eyeOffset.z);
	text += " seen=" + EntityName(host, player.viewEntity) + Format(" ducked=%d", (player.state & DUCKED) != 0);
	const std::string ground = player.groundEntity == NO_ENTITY ? "level" : EntityName(host, player.groundEntity);
	std::string shown;
	AddLine(shown, text + " ground=" + (player.state & ON_GROUND ? ground : "none"), filter);
	return shown;
}

// Lists the blocks of an entity's pose data as "KIND:LENGTH". Each block begins with these two numbers.
static std::string PoseText(const std::string& data) {
	// In a block with a creature's own animation the length counts the whole block, in a limb's data only what follows.
	static constexpr u16 CREATURE_ANIMATIONS[] = {7, 8};
	struct Header {
		u16 kind, length;
	} header;
	std::string text;
	for (size_t at = 0; at + sizeof header <= data.size();) {
		std::memcpy(&header, data.data() + at, sizeof header);
		text += Format("%s%d:%d", text.empty() ? "" : ",", header.kind, header.length);
		const bool countsHeader = std::count(std::begin(CREATURE_ANIMATIONS), std::end(CREATURE_ANIMATIONS), header.kind) != 0;
		at += std::max(size_t(header.length) + (countsHeader ? 0 : sizeof header), sizeof header);
	}
	return text;
}

std::string ShowSentEntities(Host& host, i32 number, const std::string& filter) {
	std::string text;
	const Client& client = host.GetClient(number);
	for (const SentEntity& entity : client.sent) {
		const std::string pose = PoseText(client.poses.substr(entity.poseBegin, entity.poseSize));
		AddLine(text,
		        Format("index=%d name=%s type=%s flags=0x%x renderflags=0x%x pose=%s", entity.number,
		               EntityName(host, entity.number).c_str(), EntityTypeName(host, entity.number).c_str(), entity.flags,
		               entity.renderFlags, pose.c_str()),
		        filter);
	}
	return text;
}

std::string ShowFields(Host& host, const std::string& filter) {
	std::string text;
	for (const DebugDisplay::Field& field : host.services.debugDisplay.fields) {
		AddLine(text, Format("field=%s on=%d text=%s", field.name.c_str(), field.enabled, field.text.c_str()), filter);
	}
	return text;
}

std::string ShowMenu(Host& host, const std::string& filter) {
	std::string text;
	const Menu& menu = host.services.menu;
	for (size_t i = 0; menu.IsOpen() && i < menu.Items().size(); i++) {
		AddLine(text, Format("key=%s item=%s", menu.Keys()[i].c_str(), menu.Items()[i].c_str()), filter);
	}
	return text;
}
