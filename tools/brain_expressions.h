// Ratings and tests as words of a line.
#pragma once

#include "tools/brain_bytes.h"
#include "tools/brain_names.h"

// Reads an expression to the end of the line. The flags say what a template's question is about. The parts of the expression
// are added to the content.
Bytes ReadExpression(BrainLines& lines, const BrainNames& names, bool isTest, BrainContent& content, u32 flags = 0);
// The given test or rating. If it is empty, a test that is always true, or a rating that is always 100.
Bytes OrAlways(const Bytes& test);
Bytes OrFull(const Bytes& rating);
