// A model from a file: a skeleton with tags. Each user poses it with his own records, turns and rotations.
#pragma once

#include "host/world/file_reader.h"
#include "host/world/model_base.h"

class TextLines;

class ModelFile final : public ModelBase {
public:
	using ModelBase::ModelBase;

	// Reads "models/" + key and the files that it includes. Throws TextFault.
	void Read(const FileReader& reader, const std::string& key);

	IModel* GetParent() override { return nullptr; }
	bool IsValid() override { return true; }
	i32 GetKind() override { return 0; }
	i32 GetRoom() override { return -1; }
	const char* GetPropertyText() override { return nullptr; }
	void GetTransform(QVec3* origin, QEuler* angles) override;
	void SetTransform(const QVec3* origin, const QEuler* angles) override;
	void GetDisplacement(QVec3* out) override { *out = {}; }
	i32 GetPartCount(i32 kind) override { return animations.Count(); }

	i32 GetBoneCount() override { return i32(bones.size()); }
	i32 GetTagCount() override { return i32(tags.size()); }
	i32 FindTag(const char* tag) override;
	const char* GetTagName(i32 tag) override;
	i32 GetParentBone(i32 tag) override;
	bool GetTagMatrix(i32 tag, QMatrix4* out, bool ownFrame) override;
	const char* GetSlotItem(const char* slotName) override;
	void SetBoneController(i32 bone, const f32* quaternion) override;
	void SetBoneRotations(const BoneRotation* list, i32 count) override;
	void GetBoneMatrices(const i32* list, i32 count, QMatrix4* out) override;
	void GetPose(QMatrix4* out) override;

private:
	struct Bone {
		i32 parent;
		Frame rest; // in the parent's frame
		Frame pose; // in the model's frame
		bool turned = false, rotated = false;
		Rotation turn;     // additional turn around axes of the model
		Rotation rotation; // rotation in the world, which replaces that of the pose
	};
	struct Tag {
		std::string name;
		i32 bone;
		Frame rest; // in the bone's frame
		std::string item;
	};

	void ReadFile(const FileReader& reader, const std::string& key, i32 depth);
	void ReadBone(TextLines& lines);
	void ReadTag(TextLines& lines);
	bool FindFrame(i32 tag, Frame* out) const;
	Frame Place() override { return {rotation, origin}; }
	void Pose() override;

	std::vector<Bone> bones;
	std::vector<std::string> boneNames;
	std::vector<Tag> tags;
	QVec3 origin;
	QEuler angles;
	Rotation rotation; // computed from the angles
};
