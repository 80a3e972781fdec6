/*
 * Keeps a first-in, first-out list of events for a target and feeds them to ProcessEvent, at once
 * with Send or later through Post and ProcessQueue. The queue owns what it holds until Dequeue
 * hands it out. A marker separates the events of the current drain from those posted since.
 */
#include "game/core/events/evt_target.h"

#include <cstring>

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/core/events/event_names.h"
#include "game/core/game_cvars.h"
#include "game/core/text/tokenizer.h"

CEvtTarget::~CEvtTarget() {
	// ClearQueue is virtual, and the derived class is gone already.
	while (CEvent* event = Dequeue(true)) {
		event->Delete();
	}
}

// The event's next must be null, since walks over the queue end there.
void CEvtTarget::Enqueue(CEvent* event) {
	(m_pTail ? m_pTail->next : m_pHead) = event;
	m_pTail = event;
	m_nQueued++;
	if (!m_pMarker) {
		m_pMarker = event;
	}
}

CEvent* CEvtTarget::Dequeue(bool all) {
	CEvent* event = m_pHead;
	// With A and B queued and the marker reset, a handler of A that posts C makes C the marker. B
	// is still handled, then the drain stops, so handlers that keep posting cannot make it
	// endless.
	if (!event || (!all && event == m_pMarker)) {
		return nullptr;
	}
	m_pHead = event->next;
	if (!m_pHead) {
		m_pTail = nullptr;
	}
	m_nQueued--;
	event->next = nullptr;
	return event;
}

void CEvtTarget::PostEvent(CEvent* event, bool) {
	Wake();
	Enqueue(event);
}

void CEvtTarget::ProcessQueue(bool resetMarker) {
	if (resetMarker) {
		ResetMarker();
	}
	while (CEvent* event = Dequeue(false)) {
		if (!ProcessEvent(event, false)) {
			event->Delete();
		}
	}
}

void CEvtTarget::ClearQueue() {
	while (CEvent* event = Dequeue(true)) {
		event->Delete();
	}
	// The marker may point to an event just deleted, and Enqueue sets a new one only when it is
	// null.
	ResetMarker();
}

bool CEvtTarget::Send(EventPtr event) {
	if (!event || !ProcessEvent(event.get(), false)) {
		return false;
	}
	event.release(); // the handler's side has deleted it
	return true;
}

void CEvtTarget::Post(EventPtr event) {
	if (event) {
		PostEvent(event.release(), false);
	}
}

void CEvtTarget::ReadInitServer(CScript* script) {
	if (!script->FindKeyword("initserver", true)) {
		return;
	}
	script->MatchToken("{");
	while (!script->AtEnd()) {
		char line[256];
		script->ReadLine(line, sizeof line);
		if (*line == '\0') {
			continue;
		}
		CVarsContainer words;
		words.Tokenize(line);
		if (std::strcmp(words.GetString(0), "}") == 0) {
			return;
		}
		if (g_developer) {
			gm->DPrintf("sv_init_cmd : %s", line);
		}
		Send(NewEventFromLine(line));
	}
	gm->Error(1, "Unclosed initserver block");
}

void MarkClass(CMedia& media, const char* className) {
	if (g_developer) {
		gm->DPrintf("%s::Archive", className);
	}
	media.Mark(className);
}

void CEvtTarget::Archive(CMedia& media) {
	MarkClass(media, "CEvtTarget");
	u32 count = media.saving ? m_nQueued : 0;
	media.Archive(count);
	if (media.saving) {
		if (g_developer) {
			gm->DPrintf("Events in queue: %d", m_nQueued);
		}
		for (CEvent* event = m_pHead; event; event = event->next) {
			media.Archive(event);
		}
		return;
	}
	// The count comes from the media, so a failed read must end the loop early.
	for (u32 i = 0; i < count && !media.failed; i++) {
		CEvent* event = nullptr;
		media.Archive(event);
		if (event) {
			Enqueue(event);
		}
	}
	// The next drain then handles all loaded events.
	ResetMarker();
}

bool CEvtTarget::SelfCheck() const {
	if (!m_pHead && (m_pTail || m_nQueued != 0)) {
		gm->DPrintf("SelfCheck : event queue is not consist");
		return false;
	}
	i32 length = 0;
	const CEvent* last = nullptr;
	for (const CEvent* event = m_pHead; event; event = event->next) {
		if (!event->args.SelfCheck()) {
			return false;
		}
		last = event;
		length++;
	}
	// Enqueue links through the tail, so a wrong one would lose events.
	if (last != m_pTail) {
		gm->DPrintf("SelfCheck : last event in queue is not referenced");
		return false;
	}
	if (length != m_nQueued) {
		gm->DPrintf("SelfCheck : incorrect queue size %d != %d", length, m_nQueued);
		return false;
	}
	return true;
}
