// Reads physics files from disk.
#pragma once

class PhysicCompositeScript;
class PhysicSystemBody;
class PhysicSystemScript;

// Paths are relative to the game folder and include the extension. A missing or damaged file is reported, and the record
// then holds everything before the mistake.
class PhysicScript {
public:
	static bool LoadComposite(PhysicCompositeScript& record, const char* path);
	static bool LoadSystem(PhysicSystemScript& record, const char* path);
	// Reads the shapes of a system's body from their own file, unless the system's file has them. The body
	// has none when that fails.
	static bool LoadContents(PhysicSystemBody& body);
};
