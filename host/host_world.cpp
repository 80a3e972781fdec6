// The level's geometry and the models.
#include "host/host.h"

void Host::MakeWorld() {}

std::string Host::LoadWorld(const std::string& level) {
	return "the host has no world yet";
}

void Host::ClearWorld() {}
