// The event record, its pool, and the handle that owns an event.
#pragma once

#include <memory>

#include "engine/event_args.h"
#include "game/core/events/event_ids.h"

enum EventSource : i32 {
	EVS_CODE = 0,        // sent by code, scripts and settings lines
	EVS_CHANNEL_TWO = 1, // from a frame of an entity's second animation channel
	EVS_CHANNEL_ONE = 2, // from a frame of its first
};

class CEvent;

struct EventDeleter {
	void operator()(CEvent* event) const;
};

// Owns an event until it is given to a target. An event that isn't given away returns to the pool.
using EventPtr = std::unique_ptr<CEvent, EventDeleter>;

// One event on its way to a target. Events come from a pool of 1024, made by NewEvent.
class CEvent {
public:
	CVarsContainer args;
	i32 id = 0;
	i32 source = EVS_CODE;
	CEvent* next = nullptr; // the next event in the queue of the target that holds this one

	CEvent(const CEvent&) = delete;
	CEvent& operator=(const CEvent&) = delete;

	// An event with the same id, source and arguments; null when the pool is empty.
	EventPtr Clone() const;
	// Returns the event to the pool. An EventPtr does this by itself.
	void Delete();

private:
	friend class EventPool;
	CEvent() = default;
	~CEvent() = default;
};

// Null when all events are in use; the sender then sends nothing.
EventPtr NewEvent(i32 id, i32 source = EVS_CODE);

// The same with its arguments: whole numbers, f32, vectors and texts.
//     door->Send(MakeEvent(ET_LockDoor, true, -1));
template <class... Arguments>
EventPtr MakeEvent(i32 id, const Arguments&... arguments) {
	EventPtr event = NewEvent(id);
	if (event) {
		(event->args.Add(arguments), ...);
	}
	return event;
}

// Holds every event of the module. It never grows and never touches the heap.
class EventPool {
public:
	static constexpr i32 CAPACITY = 1024;

	EventPool();
	~EventPool();
	EventPool(const EventPool&) = delete;
	EventPool& operator=(const EventPool&) = delete;

	// The index of a fresh record, or -1 when all are in use.
	i32 Alloc();
	CEvent* GetRecord(i32 index) { return &m_Slots[index].event; }
	// Destroys a record and makes it free. The record freed last is the next one taken.
	void FreeByPointer(CEvent* event);
	void Free(i32 index);
	i32 GetUsedCount() const { return m_nUsed; }

	// Takes a sample of the records in use for the report.
	void UpdateStatistics();
	void DumpStatistics() const;

private:
	static constexpr i32 IN_USE = -1;

	// A free record is raw memory; only its link counts.
	struct Slot {
		Slot() {}
		~Slot() {}
		union {
			CEvent event;
		};
		i32 freeLink;
	};

	i32 m_nFreeHead = 0;
	i32 m_nUsed = 0;
	i32 m_nSamples = 0;
	i32 m_nSum = 0;
	i32 m_nPeak = 0;
	alignas(32) Slot m_Slots[CAPACITY];
};

extern EventPool g_EventPool;
