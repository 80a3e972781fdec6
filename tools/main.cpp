// write_brain TEXT BRAIN: the build makes the sample game's brain with it.
#include <fstream>
#include <iostream>
#include <sstream>

#include "host/world/text_lines.h"
#include "tools/brain_writer.h"

int main(int count, char** arguments) {
	if (count != 3) {
		std::cerr << "write_brain TEXT BRAIN\n";
		return 2;
	}
	std::ifstream text(arguments[1]);
	std::stringstream content;
	if (!(content << text.rdbuf())) {
		std::cerr << arguments[1] << " can't be read\n";
		return 1;
	}
	try {
		const std::string brain = WriteBrain(arguments[1], content.str());
		std::ofstream file(arguments[2], std::ios::binary);
		if (!file.write(brain.data(), std::streamsize(brain.size())).flush()) {
			std::cerr << arguments[2] << " can't be written\n";
			return 1;
		}
	} catch (const TextFault& fault) {
		std::cerr << fault.message << '\n';
		return 1;
	}
}
