// The table in which a class of event targets finds its handlers.
#pragma once

#include <initializer_list>

#include "game/core/events/event.h"

// Each receiving class has one, a constant that names the handler of each event id. The class then answers its events with
// one line, which names the base class that answers the others:
//
// bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
template <class Target>
class EventTable {
public:
	using Handler = void (Target::*)(CEvent* event);
	struct Row {
		EventId id;
		Handler handler;
	};

	// The last row for an id wins.
	constexpr EventTable(std::initializer_list<Row> rows) {
		for (const Row& row : rows) {
			m_Handlers[row.id] = row.handler;
		}
	}

	// False when the class has no handler; the event then still belongs to the caller. Otherwise the event has been
	// handled, and is deleted unless the caller keeps it.
	bool Dispatch(Target* target, CEvent* event, bool keep) const {
		if (event->id < 0 || event->id >= ET_NumberOfEvents || !m_Handlers[event->id]) {
			return false;
		}
		(target->*m_Handlers[event->id])(event);
		if (!keep) {
			event->Delete();
		}
		return true;
	}
	template <class Base>
	bool Dispatch(Target* target, CEvent* event, bool keep) const {
		return Dispatch(target, event, keep) || target->Base::ProcessEvent(event, keep);
	}

private:
	Handler m_Handlers[ET_NumberOfEvents] = {};
};
