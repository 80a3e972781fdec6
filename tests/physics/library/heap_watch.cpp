#include "tests/physics/library/heap_watch.h"

#include <cstddef>

static int g_calls = 0;
static bool g_watching = false;

HeapWatch::HeapWatch() {
	g_calls = 0;
	g_watching = true;
}

HeapWatch::~HeapWatch() {
	g_watching = false;
}

int HeapWatch::Calls() const {
	return g_calls;
}

#ifndef __SANITIZE_ADDRESS__

// These take the place of the C library's in the whole process, also for the shared libraries in it.
#define HEAP_CALL extern "C" __attribute__((visibility("default")))

extern "C" {
void* __libc_malloc(size_t size);
void* __libc_calloc(size_t count, size_t size);
void* __libc_realloc(void* block, size_t size);
void __libc_free(void* block);
}

HEAP_CALL void* malloc(size_t size) {
	g_calls += g_watching;
	return __libc_malloc(size);
}

HEAP_CALL void* calloc(size_t count, size_t size) {
	g_calls += g_watching;
	return __libc_calloc(count, size);
}

HEAP_CALL void* realloc(void* block, size_t size) {
	g_calls += g_watching;
	return __libc_realloc(block, size);
}

HEAP_CALL void free(void* block) {
	g_calls += g_watching && block;
	__libc_free(block);
}

#endif
