#include "host/file_system.h"

#include "engine/paths.h"
#include "host/handle_table.h"
#include "host/recorder.h"

#include <filesystem>

FileSystem::~FileSystem() {
	for (FILE* file : open) {
		if (file) {
			std::fclose(file);
		}
	}
}

FILE* FileSystem::OpenFile(const char* path) {
	if (auto text = texts.find(NormaliseName(path)); text != texts.end() && !text->second.empty()) {
		return fmemopen(text->second.data(), text->second.size(), "rb");
	}
	std::string name = GamePath(path, false);
	std::error_code error;
	if (name.empty() || failing.count(NormaliseName(path)) || !std::filesystem::is_regular_file(name, error)) {
		return nullptr;
	}
	return std::fopen(name.c_str(), "rb");
}

FileHandle FileSystem::Open(const char* path, const char* mode) {
	FILE* file = path ? OpenFile(path) : nullptr;
	if (!file) {
		return recorder.Answer("IFileSystem::Open", 0, path, mode);
	}
	size_t index = 0;
	while (index < open.size() && open[index]) {
		index++;
	}
	if (index == open.size()) {
		open.push_back(nullptr);
	}
	open[index] = file;
	return recorder.Answer("IFileSystem::Open", i32(index) + 1, path, mode);
}

FILE* FileSystem::Get(FileHandle file) const {
	return file > 0 && size_t(file) <= open.size() ? open[size_t(file) - 1] : nullptr;
}

i32 FileSystem::Length(FileHandle handle) {
	FILE* file = Get(handle);
	if (!file) {
		return 0;
	}
	long place = std::ftell(file);
	std::fseek(file, 0, SEEK_END);
	long length = std::ftell(file);
	std::fseek(file, place, SEEK_SET);
	return recorder.Answer("IFileSystem::Length", i32(length), handle);
}

i32 FileSystem::Read(void* buffer, i32 size, FileHandle handle) {
	FILE* file = Get(handle);
	i32 got = file && size > 0 ? i32(std::fread(buffer, 1, size_t(size), file)) : 0;
	return recorder.Answer("IFileSystem::Read", got, size, handle);
}

bool FileSystem::HasError(FileHandle handle) {
	FILE* file = Get(handle);
	return recorder.Answer("IFileSystem::HasError", !file || std::ferror(file) != 0, handle);
}

void FileSystem::Close(FileHandle* handle) {
	recorder.Call("IFileSystem::Close", *handle);
	if (FILE* file = Get(*handle)) {
		std::fclose(file);
		open[size_t(*handle) - 1] = nullptr;
	}
	*handle = 0;
}

bool FileSystem::Exists(const char* path, i32 mode) {
	FILE* file = path ? OpenFile(path) : nullptr;
	if (file) {
		std::fclose(file);
	}
	return recorder.Answer("IFileSystem::Exists", file != nullptr, path, mode);
}

bool FileSystem::ReadAll(const char* path, std::string* content) {
	FILE* file = OpenFile(path);
	if (!file) {
		return false;
	}
	content->clear();
	char buffer[16384];
	for (size_t got; (got = std::fread(buffer, 1, sizeof buffer, file)) > 0;) {
		content->append(buffer, got);
	}
	bool good = !std::ferror(file);
	std::fclose(file);
	if (content->starts_with("\xEF\xBB\xBF")) {
		content->erase(0, 3);
	}
	return good;
}

std::string FileSystem::NameFromOutside(const std::string& message) const {
	static constexpr const char* AROUND_NAMES = " \t\r\n\"'`()[],;";
	std::string named;
	for (size_t start = 0; start < message.size();) {
		const size_t end = std::min(message.find_first_of(AROUND_NAMES, start), message.size());
		const std::string word = message.substr(start, end - start);
		const std::string file = word.substr(0, word.find(':')); // a line number may follow
		std::error_code error;
		if (!folder.empty() && !file.starts_with('/') && std::filesystem::is_regular_file(file, error)) {
			named += folder + "/";
		}
		named += word + message.substr(end, 1);
		start = end + 1;
	}
	return named;
}
