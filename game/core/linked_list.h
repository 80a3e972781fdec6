// Lists that run through members of their objects, so that they need no memory of their own.
#pragma once

// A doubly linked list. The two members hold an object's neighbours; the owner of the list keeps the first and the last
// object.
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

// Removes an object from a singly linked list; false if it isn't in it. This searches from the front, so keep such lists
// short.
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
