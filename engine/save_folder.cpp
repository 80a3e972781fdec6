#include "engine/save_folder.h"

#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace {

// Switched on by any digit but 0. Read only once.
bool IsDeveloperVersion() {
	static const bool s_bOn = [] {
		const char* value = std::getenv("halvorstein2_dev_vers");
		return value && *value >= '1' && *value <= '9';
	}();
	return s_bOn;
}

std::string GetHomeFolder() {
	if (const char* home = std::getenv("HOME"); home && *home) {
		return home;
	}
	const passwd* user = getpwuid(getuid());
	return user && user->pw_dir ? user->pw_dir : "";
}

// Uses the desktop's own setting if there is one. Most systems without one have a folder "Documents".
std::string GetDocumentsFolder() {
	const std::string home = GetHomeFolder();
	if (home.empty()) {
		return "";
	}
	const char* config = std::getenv("XDG_CONFIG_HOME");
	std::ifstream settings((config && *config ? std::string(config) : home + "/.config") + "/user-dirs.dirs");
	const std::string key = "XDG_DOCUMENTS_DIR=\"", homeMark = "$HOME";
	for (std::string line; std::getline(settings, line);) {
		if (line.compare(0, key.size(), key) == 0) {
			std::string folder = line.substr(key.size(), line.rfind('"') - key.size());
			if (folder.compare(0, homeMark.size(), homeMark) == 0) {
				folder = home + folder.substr(homeMark.size());
			}
			if (!folder.empty() && folder[0] == '/') {
				return folder;
			}
		}
	}
	return home + "/Documents";
}

} // namespace

std::string SaveFolderChoice(const char* name) {
	if (IsDeveloperVersion()) {
		return name;
	}
	const std::string documents = GetDocumentsFolder();
	std::error_code error;
	if (!documents.empty()) {
		std::filesystem::create_directories(documents, error);
	}
	if (documents.empty() || error) {
		return name;
	}
	std::string path = documents + "/HV2/" + name;
	std::replace(path.begin(), path.end(), '\\', '/');
	return path;
}
