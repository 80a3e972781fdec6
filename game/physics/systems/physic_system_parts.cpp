#include "game/physics/systems/physic_system_parts.h"

#include <algorithm>

#include "engine/math/angles.h"
#include "engine/text.h"
#include "game/core/text/tokenizer.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/objects/base/physic.h"

CPhysic* PhysicSystemParts::GetFirst() const {
	const auto first = std::find_if(parts.begin(), parts.end(), [](const CPhysic* part) { return part; });
	return first == parts.end() ? nullptr : *first;
}

QMatrix4 PhysicMakeFrame(const QVec3& position, const QEuler& angles) {
	QMatrix4 frame = Matrix4FromMatrix3(AxesFromAngles(angles));
	MatrixSetTranslation(frame, position);
	return frame;
}

TShortString PhysicReadPartPrefix(CScript& settings, const char* defaultName) {
	TShortString prefix;
	prefix.Set(defaultName);
	if (settings.FindKeyword("name", true)) {
		settings.ReadQuoted(prefix, '\'');
	}
	return prefix;
}

void PhysicInitPart(CPhysic& part, i32 room, const char* model) {
	part.room = room;
	g_pEM->LinkToRooms(&part);
	const std::string text = *model ? std::string("model '") + model + "'" : "";
	CScript settings(text);
	// The physics class would take the model's settings for a whole object and build it at once.
	part.CEntity::ReadPropertiesFromScript(&settings, nullptr);
}

void PhysicNamePart(CPhysic& part, const TShortString& prefix, const TShortString& name) {
	if (!prefix.IsEmpty() && !name.IsEmpty()) {
		part.SetName(prefix.text, name.text);
	}
}
