#pragma once

// A value of the type "value" with this many bytes or more isn't set at all.
constexpr int valueSize = 1024;
