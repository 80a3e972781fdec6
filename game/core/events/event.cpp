#include "game/core/events/event.h"

#include <algorithm>
#include <new>

#include "engine/game_import.h"
#include "game/core/work_counts.h"

EventPool g_EventPool;

EventPool::EventPool() {
	for (i32 i = 0; i < CAPACITY; i++) {
		m_Slots[i].freeLink = i + 1;
	}
}

EventPool::~EventPool() {
	for (Slot& slot : m_Slots) {
		// The texts of events still in use go back to the host's pool, if the host is still there.
		if (slot.freeLink == IN_USE && gm) {
			slot.event.~CEvent();
		}
	}
}

i32 EventPool::Alloc() {
	if (m_nFreeHead == CAPACITY) {
		g_WorkCounts.refusedEvents++;
		return -1;
	}
	const i32 index = m_nFreeHead;
	Slot& slot = m_Slots[index];
	m_nFreeHead = slot.freeLink;
	slot.freeLink = IN_USE;
	g_WorkCounts.mostEvents = std::max(g_WorkCounts.mostEvents, ++m_nUsed);
	new (&slot.event) CEvent();
	return index;
}

void EventPool::FreeByPointer(CEvent* event) {
	event->~CEvent();
	Free(static_cast<i32>(reinterpret_cast<Slot*>(event) - m_Slots));
}

void EventPool::Free(i32 index) {
	m_Slots[index].freeLink = m_nFreeHead;
	m_nFreeHead = index;
	m_nUsed--;
}

void EventPool::UpdateStatistics() {
	m_nSamples++;
	m_nSum += m_nUsed;
	m_nPeak = std::max(m_nPeak, m_nUsed);
}

void EventPool::DumpStatistics() const {
	static const char s_Line[] = "==============================================";
	gm->Printf("%s", s_Line);
	gm->Printf("==========  Event pool statistic =============");
	gm->Printf("%s", s_Line);
	if (m_nSamples == 0) {
		gm->Printf("No statistic");
	} else {
		gm->Printf("Used memory %d", static_cast<i32>(sizeof *this));
		gm->Printf("Current count %d", m_nUsed);
		gm->Printf("Current fill %f %%", m_nUsed * 100.0 / CAPACITY);
		gm->Printf("Call counter %d", m_nSamples);
		gm->Printf("Sum count %d", m_nSum);
		gm->Printf("Avg count %f", static_cast<f64>(m_nSum) / m_nSamples);
		gm->Printf("Peak count %d", m_nPeak);
	}
	gm->Printf("%s", s_Line);
}

EventPtr NewEvent(i32 id, i32 source) {
	const i32 index = g_EventPool.Alloc();
	if (index < 0) {
		return nullptr;
	}
	CEvent* event = g_EventPool.GetRecord(index);
	event->id = id;
	event->source = source;
	return EventPtr(event);
}

EventPtr CEvent::Clone() const {
	EventPtr copy = NewEvent(id, source);
	if (copy) {
		copy->args = args;
	}
	return copy;
}

void CEvent::Delete() {
	g_EventPool.FreeByPointer(this);
}

void EventDeleter::operator()(CEvent* event) const {
	event->Delete();
}
