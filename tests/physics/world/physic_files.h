// Texts of physics files for tests.
#pragma once

#include <string>

#include "engine/types.h"

inline std::string Numbers(const char* a, const char* b, const char* c, const QVec3& values) {
	return std::string(a) + " " + std::to_string(values.x) + " " + b + " " + std::to_string(values.y) + " " + c + " " +
	       std::to_string(values.z) + " ";
}

inline std::string BoxText(const QVec3& at, const QVec3& sizes, f32 mass = 1) {
	return "box { mass " + std::to_string(mass) + " " + Numbers("px", "py", "pz", at) + "ay 0 ap 0 ar 0 " +
	       Numbers("length", "height", "width", sizes) + "}\n";
}

inline std::string SphereText(f32 radius) {
	return "sphere { mass 1 px 0 py 0 pz 0 radius " + std::to_string(radius) + " }\n";
}

inline std::string ShapesText(f32 mass, const std::string& objects) {
	return "mass " + std::to_string(mass) + " objects { " + objects + " }\n";
}

// The name of a body is also that of its file.
inline std::string BodyText(i32 number, const std::string& name, const QVec3& at, const std::string& more = "") {
	return "{ number " + std::to_string(number) + " " + Numbers("px", "py", "pz", at) + "ay 0 ap 0 ar 0 filename \"" + name + "\" name \"" +
	       name + "\" " + more + " }\n";
}

inline std::string JointText(i32 body1, i32 body2, const QVec3& anchor = {}, const std::string& more = "type 1") {
	return "{ " + Numbers("anchorx", "anchory", "anchorz", anchor) + "axis1y 0 axis1p 0 axis1r 0 body1 " + std::to_string(body1) +
	       " body2 " + std::to_string(body2) + " " + more + " }\n";
}

inline std::string SystemText(const std::string& bodies, const std::string& joints) {
	return "bodys { " + bodies + " }\njoints { " + joints + " }\n";
}
