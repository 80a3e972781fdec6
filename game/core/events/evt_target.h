// The base of everything that receives events.
#pragma once

#include "game/core/events/event.h"

class CMedia;
class CScript;

// Begins the part of a save that belongs to a class, and tells developers.
void MarkClass(CMedia& media, const char* className);

// Keeps a queue of events. Entities, weapons, the entity manager and others derive from it and answer events with their own
// ProcessEvent (see event_table.h).
//
// Use Send and Post: they always take over the event, and accept null. ProcessEvent and PostEvent are the bare operations
// beneath them.
class CEvtTarget {
public:
	CEvtTarget() = default;
	CEvtTarget(const CEvtTarget&) = delete;
	CEvtTarget& operator=(const CEvtTarget&) = delete;

	// Saves or loads the queue.
	virtual void Archive(CMedia& media);
	virtual ~CEvtTarget();
	// Runs the lines of the script's "initserver" block at once, as events.
	virtual void ReadInitServer(CScript* script);
	virtual i32 GetEntityIndex() { return NO_ENTITY; }
	virtual u32 GetEntityType() { return 0; }
	// True when a handler ran; the event is then deleted unless keep is set. After false it still belongs to the caller.
	virtual bool ProcessEvent(CEvent* event, bool keep) { return false; }
	// Wakes the target and queues the event, which from then on belongs to the target.
	virtual void PostEvent(CEvent* event, bool flag);
	// Handles the queued events up to the marker. With resetMarker these are all events that are queued now; events posted
	// meanwhile wait for the next call.
	virtual void ProcessQueue(bool resetMarker);
	virtual void ClearQueue();

	// Handles the event at once; false when nothing handles it.
	bool Send(EventPtr event);
	void Post(EventPtr event);

	void ResetMarker() { m_pMarker = nullptr; }
	i32 GetQueuedCount() const { return m_nQueued; }
	// Puts the entity behind this target into the next frame's pass.
	void Wake();
	// False, with a developer line, when the queue is damaged.
	bool SelfCheck() const;

protected:
	void Enqueue(CEvent* event);
	// Takes the first event of the queue. Null at the queue's end, and at the marker unless all is set.
	CEvent* Dequeue(bool all);

private:
	CEvent* m_pHead = nullptr;
	CEvent* m_pTail = nullptr;
	i32 m_nQueued = 0;
	CEvent* m_pMarker = nullptr; // the first event queued since the marker was reset
};
