# What makes building quick and changes nothing in what is built: the compiler cache, a fast linker
# and the test framework's headers compiled once. The build works without any of the tools.

find_program(CCACHE ccache)
if(CCACHE)
  # With paths relative to the tree, a second checkout builds from the cache of the first. Names of
  # headers that the compiler escapes are never made relative: the second would watch the first's.
  set(shared_cache CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1)
  if(CMAKE_SOURCE_DIR MATCHES "[ #$]")
    set(shared_cache)
  endif()
  set(CMAKE_CXX_COMPILER_LAUNCHER env ${shared_cache}
      CCACHE_SLOPPINESS=pch_defines,time_macros
      CCACHE_DEPEND=1 CCACHE_INODECACHE=1 ${CCACHE})
  set(CMAKE_C_COMPILER_LAUNCHER ${CMAKE_CXX_COMPILER_LAUNCHER})
endif()

find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

# Tests are not optimised, and take GoogleTest from a precompiled header. Only gcc makes one that
# the cache can hand to another checkout.
function(zel_compile_as_test name)
  target_compile_options(${name} PRIVATE -O0 -fPIC)
  if(NOT CMAKE_CXX_COMPILER_ID STREQUAL GNU OR name STREQUAL test_headers)
    return()
  endif()

  if(NOT TARGET test_headers)
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/test_headers.cpp CONTENT "int main() {}\n")
    add_executable(test_headers ${CMAKE_BINARY_DIR}/test_headers.cpp)
    target_link_libraries(test_headers PRIVATE zel_options GTest::gmock)
    zel_compile_as_test(test_headers)
    target_precompile_headers(test_headers PRIVATE <gmock/gmock.h> <gtest/gtest.h> <filesystem>
                              <fstream> <thread>)
  endif()
  target_precompile_headers(${name} REUSE_FROM test_headers)
endfunction()

# Takes the test files that the thread sanitizer would not run out of a list of sources.
function(zel_keep_thread_tests list_name)
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/no_tests.cpp CONTENT "")
  set(kept ${CMAKE_BINARY_DIR}/no_tests.cpp)
  foreach(source IN LISTS ${list_name})
    if(source MATCHES "_test\\.cpp$")
      set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${source})
      file(STRINGS ${source} mentions REGEX "Threads" LIMIT_COUNT 1)
      if(mentions STREQUAL "")
        continue()
      endif()
    endif()
    list(APPEND kept ${source})
  endforeach()
  set(${list_name} ${kept} PARENT_SCOPE)
endfunction()

# Puts files that include the sources of each folder, up to 16 at a time, in their place in a list.
# CMake's own unity files name the checkout, so that no other could take them from the cache.
function(zel_join_sources name list_name)
  set(others)
  set(batches)
  foreach(source IN LISTS ${list_name})
    get_filename_component(path ${source} ABSOLUTE)
    if(NOT source MATCHES "\\.cpp$" OR IS_ABSOLUTE ${source})
      list(APPEND others ${source})
      continue()
    endif()
    file(RELATIVE_PATH path ${CMAKE_SOURCE_DIR} ${path})
    get_filename_component(folder ${path} DIRECTORY)
    string(MAKE_C_IDENTIFIER ${folder} folder)
    list(LENGTH in_${folder} count)
    list(APPEND in_${folder} ${path})
    math(EXPR number "${count} / 16")
    list(APPEND batches ${folder}_${number})
    string(APPEND text_${folder}_${number} "#include \"${path}\"\n")
  endforeach()

  list(REMOVE_DUPLICATES batches)
  foreach(batch IN LISTS batches)
    set(joined ${CMAKE_CURRENT_BINARY_DIR}/${name}_joined/${batch}.cpp)
    file(CONFIGURE OUTPUT ${joined} CONTENT "${text_${batch}}")
    list(APPEND others ${joined})
  endforeach()
  set(${list_name} ${others} PARENT_SCOPE)
endfunction()
