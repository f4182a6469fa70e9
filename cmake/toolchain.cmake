# Compiler, linker and cache settings that hold for everything we build.

# Two checkouts share the cache: it sees paths below the checkout as relative ones.
find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER env "CCACHE_BASEDIR=${CMAKE_SOURCE_DIR}" CCACHE_NOHASHDIR=1 "${CCACHE}")
endif()

find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

# Warnings are errors with Debian 12's compiler, as in CI. Newer ones, and newer libraries, have more to say, and who has
# just cloned the project can't help that. GCC 12 sees overlapping copies in a plain "text" + std::string: -Wrestrict is
# of no use with it.
add_compile_options(-Wall -Wextra $<$<VERSION_LESS:$<CXX_COMPILER_VERSION>,13>:-Werror> -Wno-missing-field-initializers
  -Wno-restrict)
# The same input gives the same pixels on every machine: no fused multiply-adds, no machine-specific code.
add_compile_options(-ffp-contract=off -march=x86-64 -mtune=generic)
# Paths of the checkout stay out of the programs.
add_compile_options("-ffile-prefix-map=${CMAKE_SOURCE_DIR}/=")

set(ZANTOR_SANITIZE "" CACHE STRING "Sanitizers to build with, for example address,undefined")
if(ZANTOR_SANITIZE)
  add_compile_options("-fsanitize=${ZANTOR_SANITIZE}" -fno-omit-frame-pointer)
  add_link_options("-fsanitize=${ZANTOR_SANITIZE}")
  add_compile_definitions(ZANTOR_SANITIZED=1)
  set(sanitizer_defaults "${CMAKE_SOURCE_DIR}/cmake/sanitizer_defaults.cpp")
  # The sanitizers' own instrumentation makes GCC's flow warnings guess wrong.
  add_compile_options(-Wno-error=maybe-uninitialized -Wno-error=stringop-overflow -Wno-error=array-bounds)
  if(ZANTOR_SANITIZE MATCHES thread)
    add_compile_options(-Wno-error=tsan) # fences of the standard library, which it doesn't follow
  endif()
endif()

# Tests that run during a build find each program whole: the old one until the new one is linked.
string(REPLACE "<TARGET>" "<TARGET>.new" CMAKE_CXX_LINK_EXECUTABLE "${CMAKE_CXX_LINK_EXECUTABLE}")
list(APPEND CMAKE_CXX_LINK_EXECUTABLE "mv <TARGET>.new <TARGET>")
