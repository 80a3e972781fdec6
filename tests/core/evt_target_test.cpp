#include <doctest/doctest.h>

#include <vector>

#include "engine/stream/media.h"
#include "game/core/events/event_names.h"
#include "game/core/events/event_table.h"
#include "game/core/events/evt_target.h"
#include "game/core/text/tokenizer.h"
#include "tests/support/test_host.h"

namespace {

// Notes the ids that it handles. A "hide" event makes it post a "pause" event to itself.
class Listener : public CEvtTarget {
public:
	std::vector<i32> handled;
	std::vector<std::string> arguments;

	bool ProcessEvent(CEvent* event, bool keep) override {
		return s_Events.Dispatch(this, event, keep) || CEvtTarget::ProcessEvent(event, keep);
	}
	// The next event up to the marker.
	EventPtr Take() { return EventPtr(Dequeue(false)); }

protected:
	void Note(CEvent* event) {
		handled.push_back(event->id);
		for (i32 i = 0; i < event->args.count; i++) {
			arguments.push_back(event->args.GetString(i));
		}
	}

private:
	void EH_Hide(CEvent* event) {
		Note(event);
		Post(NewEvent(ET_Pause));
	}

	static const EventTable<Listener> s_Events;
};

constinit const EventTable<Listener> Listener::s_Events = {
	{ET_Hide, &Listener::EH_Hide},
	{ET_Pause, &Listener::Note},
	{ET_Fire, &Listener::Note},
	{ET_SetEntityName, &Listener::Note},
};

// Handles "fire" itself and leaves the rest to its base.
class LoudListener : public Listener {
public:
	i32 shots = 0;

	bool ProcessEvent(CEvent* event, bool keep) override {
		return s_Events.Dispatch(this, event, keep) || Listener::ProcessEvent(event, keep);
	}

private:
	void EH_Fire(CEvent*) { shots++; }

	static const EventTable<LoudListener> s_Events;
};

constinit const EventTable<LoudListener> LoudListener::s_Events = {{ET_Fire, &LoudListener::EH_Fire}};

using Ids = std::vector<i32>;

} // namespace

TEST_CASE("the pool holds 1024 events and takes the one freed last first") {
	TestHost test;
	REQUIRE(g_EventPool.GetUsedCount() == 0);
	{
		std::vector<EventPtr> events;
		while (EventPtr event = NewEvent(ET_Fire)) {
			event->args.AddString("text");
			events.push_back(std::move(event));
		}
		CHECK(events.size() == 1024);
		CHECK(g_EventPool.GetUsedCount() == 1024);
		const CEvent* second = events[2].get();
		const CEvent* first = events[1].get();
		events[2].reset();
		events[1].reset();
		EventPtr next = NewEvent(ET_Hide, 2);
		CHECK(next.get() == first);
		CHECK(next->args.count == 0);
		CHECK(next->args.values[0].type == EVT_EMPTY);
		CHECK(NewEvent(0).get() == second);
	}
	CHECK(g_EventPool.GetUsedCount() == 0);
	CHECK(test.host.strings.InUse() == 0);
}

TEST_CASE("one drain handles what was queued before it began") {
	TestHost test;
	{
		Listener target;
		target.Post(NewEvent(ET_Hide));
		target.Post(NewEvent(ET_Fire));
		target.Post(NewEvent(ET_Test)); // nothing handles it
		target.ProcessQueue(true);
		CHECK(target.handled == Ids{ET_Hide, ET_Fire});
		target.ProcessQueue(false); // stops at the marker
		CHECK(target.handled.size() == 2);
		target.ProcessQueue(true);
		CHECK(target.handled == Ids{ET_Hide, ET_Fire, ET_Pause});
		target.ProcessQueue(true);
		CHECK(g_EventPool.GetUsedCount() == 0);

		target.Post(NewEvent(ET_Fire));
		target.ClearQueue();
		CHECK(g_EventPool.GetUsedCount() == 0);
		target.Post(NewEvent(ET_Fire));
		CHECK(target.SelfCheck());
	}
	CHECK(g_EventPool.GetUsedCount() == 0); // the target's end deletes what was left
}

TEST_CASE("an event goes to the first class that has a handler") {
	TestHost test;
	LoudListener target;
	CHECK(target.Send(NewEvent(ET_Fire)));
	CHECK(target.Send(NewEvent(ET_Pause)));
	CHECK_FALSE(target.Send(NewEvent(ET_Test)));
	CHECK_FALSE(target.Send(nullptr));
	for (const i32 id : {-1, i32(ET_NumberOfEvents), 1000000}) {
		CHECK_FALSE(target.Send(NewEvent(id)));
	}
	CHECK(target.shots == 1);
	CHECK(target.handled == Ids{ET_Pause});

	// An event for several receivers stays with its sender.
	EventPtr shared = NewEvent(ET_Pause);
	CHECK(target.ProcessEvent(shared.get(), true));
	CHECK(target.ProcessEvent(shared.get(), true));
	CHECK(g_EventPool.GetUsedCount() == 1);
	shared.reset();
	CHECK(g_EventPool.GetUsedCount() == 0);
}

TEST_CASE("keywords name events") {
	TestHost test;
	EventNameRegistry names;
	RegisterEventKeywords(&names);
	CHECK(test.Lines() == "");
	const struct {
		const char* keyword;
		i32 id;
	} cases[] = {
		{"test", 0}, {"fire", 3}, {"add2diary", 83}, {"active", 174}, {"casteffect", 198}, {"casteffect_tag", 199}, {"undead", 266},
	};
	for (const auto& c : cases) {
		CHECK(names.GetEventId(c.keyword) == c.id);
		CHECK(names.GetEventName(c.id) == std::string(c.keyword));
	}
	CHECK(test.Lines() == "");
	CHECK(names.GetEventId("PlaySound") == ET_Null);
	CHECK(names.GetEventId("") == ET_Null);
	CHECK(test.Printed("Unknown event 'PlaySound'"));
	CHECK(test.Printed("Unknown event ''"));
	CHECK(names.GetEventName(45) == std::string("<noname event #45>"));
	CHECK(names.GetEventName(ET_NumberOfEvents) == "<noname event #" + std::to_string(ET_NumberOfEvents) + ">");
	CHECK(std::string(g_EventInfo[ET_NumberOfEvents].name) == "ET_NumberOfEvents");
}

TEST_CASE("an initserver block runs as events, line by line") {
	TestHost test;
	EventNameRegistry names;
	RegisterEventKeywords(&names);
	g_pEventNames = &names;
	Listener target;

	const std::string settings = "health 5\ninitserver\n{\n\tsetentityname \"Old Tom\", 7\n\n\tnosuchevent 1\n}\nfire 3\n";
	CScript script;
	script.LoadMemory(settings.c_str(), static_cast<i32>(settings.size()));
	target.ReadInitServer(&script);
	CHECK(target.handled == Ids{ET_SetEntityName});
	// The keyword is argument 0.
	CHECK(target.arguments == std::vector<std::string>{"setentityname", "Old Tom", "7"});
	CHECK(test.recorder.Texts(LogKind::Warning) == std::vector<std::string>{"Unknown event 'nosuchevent'"});
	CHECK(test.recorder.Texts(LogKind::Error).empty());

	const std::string open = "initserver { \n fire";
	script.LoadMemory(open.c_str(), static_cast<i32>(open.size()));
	target.ReadInitServer(&script);
	CHECK(target.handled == Ids{ET_SetEntityName, ET_Fire});
	CHECK(test.recorder.Has(LogKind::Error, "Unclosed initserver block"));

	CHECK(g_EventPool.GetUsedCount() == 0);
	CHECK(test.host.strings.InUse() == 0);
	g_pEventNames = nullptr;
}

TEST_CASE("a queue is saved and comes back in order") {
	TestHost test;
	TestFolder folder;
	Listener saved, loaded;
	for (const i32 id : {ET_Fire, ET_Hide, ET_SetEntityName}) {
		EventPtr event = NewEvent(id, id == ET_Hide ? EVS_CHANNEL_ONE : EVS_CODE);
		event->args.AddString("a text that is longer than a quarter of the small reading buffer of the stream");
		event->args.AddVector({1, 2, 3});
		event->args.Add(CEventVar());
		event->args.AddInt(-id);
		event->args.AddFloat(0.5f);
		saved.Post(std::move(event));
	}
	CMedia media(false);
	REQUIRE(media.OpenForWrite("queue", "sav"));
	saved.Archive(media);
	media.Close();
	REQUIRE(media.OpenForRead("queue", "sav", true));
	loaded.Archive(media);
	media.Close();
	CHECK_FALSE(media.failed);

	CHECK(loaded.GetQueuedCount() == 3);
	saved.ResetMarker();
	CHECK(loaded.SelfCheck());
	for (const i32 id : {ET_Fire, ET_Hide, ET_SetEntityName}) {
		EventPtr before = saved.Take(), after = loaded.Take();
		REQUIRE(after);
		CHECK(after->id == id);
		CHECK(after->source == before->source);
		REQUIRE(after->args.count == 5);
		for (i32 i = 0; i < 5; i++) {
			CHECK(after->args.values[i].Equals(before->args.values[i]));
		}
	}
}
