// Lists that run through the objects themselves, so that being in one takes no memory.
#pragma once

// A list of both directions, named by the two members that hold an object's neighbours. Its owner keeps the first and the last.
template <class T, T* T::*Next, T* T::*Previous>
struct TLinkedList {
	static void Append(T*& first, T*& last, T& item) {
		item.*Previous = last;
		item.*Next = nullptr;
		(last ? last->*Next : first) = &item;
		last = &item;
	}
	static void Prepend(T*& first, T*& last, T& item) {
		item.*Next = first;
		item.*Previous = nullptr;
		(first ? first->*Previous : last) = &item;
		first = &item;
	}
	static void Remove(T*& first, T*& last, T& item) {
		(item.*Previous ? (item.*Previous)->*Next : first) = item.*Next;
		(item.*Next ? (item.*Next)->*Previous : last) = item.*Previous;
		item.*Next = item.*Previous = nullptr;
	}
};

// A list that knows only its first object, for few objects or for who takes them from the front. False for an object that isn't in it.
template <class T>
bool RemoveFromChain(T*& first, T& item, T* T::*next) {
	T** link = &first;
	while (*link && *link != &item) {
		link = &((*link)->*next);
	}
	if (!*link) {
		return false;
	}
	*link = item.*next;
	item.*next = nullptr;
	return true;
}
