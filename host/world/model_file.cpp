#include "host/world/model_file.h"

#include "host/recorder.h"
#include "host/world/text_lines.h"

#include <algorithm>

// --- reading

void ModelFile::Read(const FileReader& reader, const std::string& key) {
	ReadFile(reader, key, 0);
	if (animations.Count() == 0) {
		TextLines none(key, "animation default");
		none.Next();
		animations.ReadStatement(none, &boneNames);
	}
	animations.Finish();
	Pose();
}

void ModelFile::ReadFile(const FileReader& reader, const std::string& key, i32 depth) {
	std::string file = "models/" + key, text;
	if (!reader(file, &text)) {
		throw TextFault{file + ": there is no such file"};
	}
	TextLines lines(file, std::move(text));
	while (lines.Next()) {
		if (lines.Take("include")) {
			if (depth == 8) {
				lines.Fail("the files include one another without end");
			}
			ReadFile(reader, lines.Word("the file to include"), depth + 1);
		} else if (lines.Take("bounds")) {
			Vec min = lines.Place("the lower corner"), max = lines.Place("the upper corner");
			if (min.x > max.x || min.y > max.y || min.z > max.z) {
				lines.Fail("the lower corner lies above the upper one");
			}
			bounds = {ToFloat(min), ToFloat(max)};
		} else if (lines.Take("bone")) {
			ReadBone(lines);
		} else if (lines.Take("tag")) {
			ReadTag(lines);
		} else if (!animations.ReadStatement(lines, &boneNames)) {
			lines.Fail("\"" + lines.Peek() + "\" is no statement of a model");
		}
	}
}

// Reads a place, and angles if they follow.
static Frame ReadFrame(TextLines& lines) {
	Frame frame;
	frame.position = lines.Place("the place");
	if (lines.HasNumber()) {
		frame.rotation = Rotation(lines.Angles("the turn"));
	}
	return frame;
}

void ModelFile::ReadBone(TextLines& lines) {
	std::string bone = lines.Word("the bone's name"), parent = lines.Word("the parent's name, or \"-\"");
	if (std::find(boneNames.begin(), boneNames.end(), bone) != boneNames.end()) {
		lines.Fail("the bone \"" + bone + "\" is there already");
	}
	auto known = std::find(boneNames.begin(), boneNames.end(), parent);
	if (known == boneNames.end() && parent != "-") {
		lines.Fail("there is no bone \"" + parent + "\" before this line");
	}
	bones.push_back({parent == "-" ? -1 : i32(known - boneNames.begin()), ReadFrame(lines), {}, false, false, {}, {}});
	boneNames.push_back(bone);
}

void ModelFile::ReadTag(TextLines& lines) {
	Tag tag;
	tag.name = lines.Word("the tag's name");
	std::string bone = lines.Word("the bone's name, or \"-\"");
	auto known = std::find(boneNames.begin(), boneNames.end(), bone);
	if (known == boneNames.end() && bone != "-") {
		lines.Fail("there is no bone \"" + bone + "\" before this line");
	}
	tag.bone = bone == "-" ? -1 : i32(known - boneNames.begin());
	tag.rest = ReadFrame(lines);
	if (lines.Take("item")) {
		tag.item = lines.Word("the item");
	}
	// A later tag replaces an included one with the same name.
	auto same = std::find_if(tags.begin(), tags.end(), [&](const Tag& other) { return other.name == tag.name; });
	if (same != tags.end()) {
		*same = tag;
	} else {
		tags.push_back(tag);
	}
}

// --- the pose

void ModelFile::Pose() {
	const TAnimChannelState* lower = channels[0];
	Frame place = Place();
	for (size_t i = 0; i < bones.size(); i++) {
		Bone& bone = bones[i];
		Frame local = bone.rest;
		// Where both channels move a bone, the upper one wins.
		for (TAnimChannelState* record : channels) {
			const Animation* animation = record ? animations.Get(record->animation) : nullptr;
			Frame key;
			if (animation && animation->Sample(i32(i), record->frame, &key)) {
				local = {key.rotation * bone.rest.rotation, bone.rest.position + key.position};
			}
		}
		bone.pose = bone.parent < 0 ? local : local * bones[size_t(bone.parent)].pose;
		if (bone.turned) {
			// Turns around axes of the model, however the bone itself is oriented.
			for (Vec& row : bone.pose.rotation.rows) {
				row = bone.turn.Out(row);
			}
		}
		if (i == 0 && lower && lower->poseMode != 0) {
			bone.pose.position = place.In(lower->origin);
		}
		if (bone.rotated) {
			for (i32 row = 0; row < 3; row++) {
				bone.pose.rotation.rows[row] = place.rotation.In(bone.rotation.rows[row]);
			}
		}
	}
}

void ModelFile::GetTransform(QVec3* outOrigin, QEuler* outAngles) {
	recorder.Call("IModel::GetTransform", GetName());
	if (outOrigin) {
		*outOrigin = origin;
	}
	if (outAngles) {
		*outAngles = angles;
	}
}

void ModelFile::SetTransform(const QVec3* newOrigin, const QEuler* newAngles) {
	recorder.Call("IModel::SetTransform", GetName(), newOrigin, newAngles);
	origin = *newOrigin;
	// Many entities share a model and most of them stand upright, so this is often computed only once.
	if (newAngles->elevation != angles.elevation || newAngles->heading != angles.heading || newAngles->roll != angles.roll) {
		angles = *newAngles;
		rotation = Rotation(angles);
	}
}

i32 ModelFile::FindTag(const char* tag) {
	i32 found = -1;
	if (tag) {
		const std::string_view wanted = tag;
		auto bone = std::find(boneNames.begin(), boneNames.end(), wanted);
		auto known = std::find_if(tags.begin(), tags.end(), [&](const Tag& other) { return other.name == wanted; });
		found = bone != boneNames.end() ? i32(bone - boneNames.begin())
		        : known != tags.end()   ? i32(known - tags.begin()) | TAG_INDEX_BIT
		                                : -1;
	}
	return recorder.Answer("IModel::FindTag", found, GetName(), tag);
}

// The index in the list of bones or tags, or -1 when there is none.
static i32 TagPlace(i32 tag, size_t bones, size_t tags, bool* isTag) {
	*isTag = tag >= 0 && (tag & TAG_INDEX_BIT);
	i32 place = *isTag ? tag & ~TAG_INDEX_BIT : tag;
	return place >= 0 && size_t(place) < (*isTag ? tags : bones) ? place : -1;
}

const char* ModelFile::GetTagName(i32 tag) {
	bool isTag;
	i32 place = TagPlace(tag, bones.size(), tags.size(), &isTag);
	const char* found = place < 0 ? nullptr : isTag ? tags[size_t(place)].name.c_str() : boneNames[size_t(place)].c_str();
	return recorder.Answer("IModel::GetTagName", found, GetName(), tag);
}

i32 ModelFile::GetParentBone(i32 tag) {
	bool isTag;
	i32 place = TagPlace(tag, bones.size(), tags.size(), &isTag);
	i32 parent = place < 0 ? -1 : isTag ? tags[size_t(place)].bone : bones[size_t(place)].parent;
	return recorder.Answer("IModel::GetParentBone", parent, GetName(), tag);
}

bool ModelFile::FindFrame(i32 tag, Frame* out) const {
	bool isTag;
	i32 place = TagPlace(tag, bones.size(), tags.size(), &isTag);
	if (place < 0) {
		return false;
	}
	if (!isTag) {
		*out = bones[size_t(place)].pose;
	} else {
		const Tag& found = tags[size_t(place)];
		*out = found.bone < 0 ? found.rest : found.rest * bones[size_t(found.bone)].pose;
	}
	return true;
}

bool ModelFile::GetTagMatrix(i32 tag, QMatrix4* out, bool ownFrame) {
	Frame frame;
	bool known = FindFrame(tag, &frame);
	if (known) {
		*out = (ownFrame ? frame : frame * Place()).Matrix();
	}
	return recorder.Answer("IModel::GetTagMatrix", known, GetName(), tag, ownFrame);
}

const char* ModelFile::GetSlotItem(const char* slotName) {
	const char* item = nullptr;
	for (const Tag& tag : tags) {
		if (slotName && tag.name == slotName && !tag.item.empty()) {
			item = tag.item.c_str();
		}
	}
	return recorder.Answer("IModel::GetSlotItem", item, GetName(), slotName);
}

static Rotation FromFloats(const f32* quaternion) {
	return FromQuat({quaternion[0], quaternion[1], quaternion[2], quaternion[3]});
}

void ModelFile::SetBoneController(i32 bone, const f32* quaternion) {
	recorder.Call("IModel::SetBoneController", GetName(), bone, (const void*)quaternion);
	if (bone < 0 || size_t(bone) >= bones.size()) {
		return;
	}
	Bone& turned = bones[size_t(bone)];
	turned.turned = quaternion != nullptr;
	if (quaternion) {
		turned.turn = FromFloats(quaternion);
	} else {
		turned.rotated = false;
	}
}

void ModelFile::SetBoneRotations(const BoneRotation* list, i32 count) {
	recorder.Call("IModel::SetBoneRotations", GetName(), count);
	for (i32 i = 0; i < count; i++) {
		if (list[i].bone >= 0 && size_t(list[i].bone) < bones.size()) {
			Bone& bone = bones[size_t(list[i].bone)];
			bone.rotated = true;
			bone.rotation = FromFloats(list[i].quaternion);
		}
	}
}

void ModelFile::GetBoneMatrices(const i32* list, i32 count, QMatrix4* out) {
	recorder.Call("IModel::GetBoneMatrices", GetName(), count);
	Frame place = Place();
	for (i32 i = 0; i < count; i++) {
		Frame frame;
		FindFrame(list[i], &frame);
		out[i] = (frame * place).Matrix();
	}
}

void ModelFile::GetPose(QMatrix4* out) {
	recorder.Call("IModel::GetPose", GetName());
	Frame place = Place();
	for (const Bone& bone : bones) {
		*out++ = (bone.pose * place).Matrix();
	}
	for (const Tag& tag : tags) {
		*out++ = ((tag.bone < 0 ? tag.rest : tag.rest * bones[size_t(tag.bone)].pose) * place).Matrix();
	}
}
