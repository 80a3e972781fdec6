// What the clients are shown: their own players, and the entities that are sent to them.
#include "host/format.h"
#include "host/host.h"
#include "host/show.h"

std::string EntityName(Host& host, i32 index) {
	IEntityEditor* editor = host.exports.pEntityEditor;
	CEntity* entity = editor && index != NO_ENTITY ? editor->GetEntityByIndex(index) : nullptr;
	const std::string name = entity ? OrEmpty(editor->GetEntityName(entity)) : "";
	return index == NO_ENTITY ? "none" : name.empty() ? std::to_string(index)
	                                                  : name;
}

static std::string WeaponText(Host& host, const TWeaponStatusRecord& weapon) {
	IWeaponManager* weapons = host.exports.pWeaponManager;
	const std::string name = weapons ? OrEmpty(weapons->GetWeaponName(weapon.weapon)) : "";
	// What the record calls ammunition is the loaded clip, and its clip is what the player carries besides.
	return Format("weapon=%s clip=%d stock=%d spread=%s", name.c_str(), weapon.ammo, weapon.clip, NumberText(weapon.spread).c_str());
}

std::string ShowPlayer(Host& host, i32 client) {
	static constexpr u16 ON_GROUND = 1, DUCKED = 2;
	const Client& who = host.GetClient(client);
	const PlayerStateRecord& player = who.player;
	std::string text = Format("client=%d entity=%s health=%d maxhealth=%d armor=%d energy=%s ", client, EntityName(host, who.entity).c_str(),
	                          player.health, player.maxHealth, player.armor, NumberText(player.energy).c_str());
	text += WeaponText(host, player.weapon) + " fov=" + NumberText(player.fov) + " vehicle=" + EntityName(host, player.vehicle);
	text += " moves=" + std::to_string(player.moveType) + " place=" + TripleText(player.origin.x, player.origin.y, player.origin.z);
	text += " velocity=" + TripleText(player.velocity.x, player.velocity.y, player.velocity.z);
	text += " view=" + TripleText(player.viewAngles.elevation, player.viewAngles.heading, player.viewAngles.roll);
	text += " eye=" + TripleText(player.eyeOffset.x, player.eyeOffset.y, player.eyeOffset.z);
	text += " seen=" + EntityName(host, player.viewEntity) + Format(" ducked=%d", (player.state & DUCKED) != 0);
	const std::string ground = player.groundEntity == NO_ENTITY ? "level" : EntityName(host, player.groundEntity);
	return text + " ground=" + (player.state & ON_GROUND ? ground : "none") + "\n";
}
