#pragma once

#include "utility/ascii.h" // its name of today
