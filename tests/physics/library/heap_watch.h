// Counts the calls to the process heap between two points of a test. Under a sanitizer, which has a heap of its own,
// the count stays 0.
#pragma once

struct HeapWatch {
	HeapWatch();
	~HeapWatch();
	int Calls() const;
};
