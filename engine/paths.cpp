#include "engine/paths.h"

#include <dirent.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "engine/save_folder.h"
#include "engine/text.h"

char* PathToSlashes(char* path) {
	for (char* c = path; *c; c++) {
		if (*c == '\\') {
			*c = '/';
		}
	}
	return path;
}

// Ends with a slash, or is empty when saves are in the game folder.
static const std::string& SaveFolder() {
	static const std::string folder = [] {
		std::string chosen = SaveFolderChoice("");
		return chosen.starts_with('/') ? chosen : std::string();
	}();
	return folder;
}

// The name of the folder's entry as it is spelled there, or the given name when there is none.
static std::string FindSpelling(const std::string& folder, const std::string& name) {
	if (access((folder + name).c_str(), F_OK) == 0) {
		return name;
	}
	std::string found = name;
	if (DIR* entries = opendir(folder.empty() ? "." : folder.c_str())) {
		while (const dirent* entry = readdir(entries)) {
			if (EqualNoCase(entry->d_name, name)) {
				found = entry->d_name;
				break;
			}
		}
		closedir(entries);
	}
	return found;
}

static bool LeadsUpwards(const std::string& path) {
	return ("/" + path + "/").find("/../") != std::string::npos;
}

std::string GamePath(const char* name, bool forWriting) {
	std::string wanted = name ? name : "";
	std::replace(wanted.begin(), wanted.end(), '\\', '/');
	if (LeadsUpwards(wanted)) {
		return "";
	}
	std::string path;
	size_t at = 0;
	if (!SaveFolder().empty() && wanted.starts_with(SaveFolder())) {
		path = SaveFolder();
		at = path.size();
		if (forWriting) {
			mkdir(path.c_str(), 0777);
		}
	} else if (wanted.starts_with('/') || (wanted.size() > 1 && wanted[1] == ':')) {
		return "";
	}
	while (at < wanted.size()) {
		size_t end = std::min(wanted.find('/', at), wanted.size());
		std::string part = wanted.substr(at, end - at);
		at = end + 1;
		if (part.empty() || part == ".") {
			continue;
		}
		path += FindSpelling(path, part);
		if (end < wanted.size()) {
			if (forWriting) {
				mkdir(path.c_str(), 0777); // does nothing when it exists already
			}
			path += '/';
		}
	}
	return path;
}
