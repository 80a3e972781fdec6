// Events: from the sender to the handler, and the texts that they carry.
#include <chrono>
#include <cstdio>
#include <functional>

#include "game/core/events/event_table.h"
#include "game/core/events/evt_target.h"
#include "tests/support/test_host.h"

namespace {

class Target : public CEvtTarget {
public:
	i64 sum = 0;

	bool ProcessEvent(CEvent* event, bool keep) override {
		return s_Events.Dispatch(this, event, keep) || CEvtTarget::ProcessEvent(event, keep);
	}

private:
	void EH_Hide(CEvent* event) { sum += event->args.GetInt(0) + event->args.GetInt(1); }

	static const EventTable<Target> s_Events;
};

constinit const EventTable<Target> Target::s_Events = {{ET_Hide, &Target::EH_Hide}};

size_t CountBlocks(MemoryManager& memory) {
	size_t blocks = 0;
	for (const TagReport& tag : memory.Report()) {
		blocks += tag.blocks;
	}
	return blocks;
}

void Measure(MemoryManager& memory, const char* name, i32 events, const std::function<void()>& run) {
	const size_t blocks = CountBlocks(memory);
	const auto start = std::chrono::steady_clock::now();
	run();
	const std::chrono::duration<f64, std::nano> time = std::chrono::steady_clock::now() - start;
	std::printf("%-44s %7.1f ns each, %zu memory blocks taken\n", name, time.count() / events, CountBlocks(memory) - blocks);
}

} // namespace

int main() {
	TestHost test;
	Target target;
	constexpr i32 ROUNDS = 20000, BATCH = 100;

	const auto postAll = [&](const std::function<void(CEvent&)>& fill) {
		for (i32 round = 0; round < ROUNDS; round++) {
			for (i32 i = 0; i < BATCH; i++) {
				EventPtr event = NewEvent(ET_Hide);
				fill(*event);
				target.Post(std::move(event));
			}
			target.ProcessQueue(true);
		}
	};
	Measure(test.host.memory, "post and handle, two integers", ROUNDS * BATCH, [&] {
		postAll([](CEvent& event) {
			event.args.AddInt(1);
			event.args.AddInt(2);
		});
	});
	Measure(test.host.memory, "post and handle, a line of three words", ROUNDS * BATCH,
	        [&] { postAll([](CEvent& event) { event.args.Tokenize("hide 1 2"); }); });
	std::printf("%-44s %7zu\n", "bytes of the event pool", sizeof(EventPool));
	return target.sum == 0;
}
