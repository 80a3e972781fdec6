// Ratings and tests as words of a line.
#pragma once

#include "tools/brain_bytes.h"
#include "tools/brain_names.h"

// A whole expression: a composite. The flags are those that the file tells of a template's questions. What it consists of
// is added to the content.
Bytes ReadExpression(BrainLines& lines, const BrainNames& names, bool isTest, BrainContent& content, u32 flags = 0);
// The expression, or one that always holds or gives 100 when it is empty.
Bytes OrAlways(const Bytes& test);
Bytes OrFull(const Bytes& rating);
