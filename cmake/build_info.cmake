# Writes the last commit and its date to OUTPUT, as a source that changes only with them.
execute_process(COMMAND git log -1 --abbrev=8 --format=%h%n%cd "--date=format:%b %d %Y, %H:%M:%S"
  WORKING_DIRECTORY "${SOURCE}" OUTPUT_VARIABLE commit OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
if(NOT commit MATCHES "^([0-9a-f]+)\n(.+)$") # not a checkout
  set(CMAKE_MATCH_1 00000000)
  set(CMAKE_MATCH_2 "an unknown day")
endif()
file(CONFIGURE OUTPUT "${OUTPUT}" CONTENT [[
#include "installer/front/build_info.h"

const char* const buildRevision = "@CMAKE_MATCH_1@";
const char* const buildDate = "@CMAKE_MATCH_2@";
]] @ONLY)
