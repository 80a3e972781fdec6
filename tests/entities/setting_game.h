// The game with entities that get settings and events, in a game folder of the test's own.
#pragma once

#include <string>

#include "engine/game_import.h"
#include "engine/model.h"
#include "engine/resources.h"
#include "engine/world.h"
#include "game/core/events/event_names.h"
#include "game/core/text/tokenizer.h"
#include "host/world/world.h"
#include "tests/entities/entity_game.h"

struct SettingGame : TestFolder, EntityGame {
	// An entity with nothing of its own.
	CEntity& AddPlain(const char* name = "") {
		CEntity* entity = new CEntity;
		const i32 index = em.m_Entities.Take();
		em.m_Entities[index] = entity;
		entity->m_dwType = ET_DUMMY;
		entity->dwNumber = index;
		entity->m_nUID = EntityUid(em.m_nNextUID++);
		entity->SetName(name, false);
		return *entity;
	}
	void Read(CEntity& entity, const std::string& text, IModel* object = nullptr) {
		CScript settings;
		settings.LoadMemory(text.data(), i32(text.size()));
		entity.ReadPropertiesFromScript(&settings, object);
	}
	// An event as it comes from a line of text, or from a script with its values from 0 on.
	bool RunLine(CEntity& entity, const char* line, i32 source = EVS_CODE) { return entity.Send(NewEventFromLine(line, source)); }
	template <class... Values>
	bool Send(CEntity& entity, i32 id, const Values&... values) {
		EventPtr event = NewEvent(id);
		(AddValue(event->args, values), ...);
		return entity.Send(std::move(event));
	}
	// The text is a model file; each has to have a name of its own, as models stay.
	IModel* MakeModel(const std::string& name, const std::string& text) {
		Write("models/" + name, text);
		ResName file;
		file.Set(name.c_str());
		IModel* model = gm->pWorld->GetModel(gm->pCM->RegisterModel(&file));
		REQUIRE(model);
		return model;
	}
	void LoadLevel(const std::string& text) {
		Write("test.map", text);
		const std::string error = host.world->Load("test.map");
		REQUIRE(error == "");
	}
	i32 Count(LogKind kind, const std::string& words) const {
		i32 count = 0;
		for (const std::string& text : recorder.Texts(kind)) {
			count += text.find(words) != std::string::npos;
		}
		return count;
	}

private:
	static void AddValue(CVarsContainer& args, i32 value) { args.AddInt(value); }
	static void AddValue(CVarsContainer& args, f64 value) { args.AddFloat(f32(value)); }
	static void AddValue(CVarsContainer& args, const char* value) { args.AddString(value); }
};
