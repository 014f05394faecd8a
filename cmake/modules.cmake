# The kinds of target of this tree. Every folder names its files and what it stands on, e.g.
#
#   zel_module(datafiles
#     SOURCES store.cpp words.cpp
#     DEPENDS kernel
#     TESTS store_test.cpp words_test.cpp
#     TEST_DEPENDS sample_data)
#
# All includes are written from the root of the tree: #include "kernel/ini/ini.h".

add_library(zel_options INTERFACE)
target_compile_options(zel_options INTERFACE -Wall -Wextra -Wpedantic -Wshadow
                                             $<$<COMPILE_LANGUAGE:CXX>:-Wnon-virtual-dtor> -Werror)
# With full optimisation gcc sees overflows inside the standard library that cannot happen.
target_compile_options(zel_options INTERFACE
  $<$<CXX_COMPILER_ID:GNU>:-Wno-restrict -Wno-stringop-overflow -Wno-stringop-overread>)
if(ZEL_UNITY)
  # Gcc takes a source that is compiled together with others for a header, and its private types for
  # ones that several files could see.
  target_compile_options(zel_options INTERFACE
    $<$<COMPILE_LANG_AND_ID:CXX,GNU>:-Wno-subobject-linkage>)
  # Gcc inlines less the larger a source is. That would make a search some
  # hundredths slower.
  target_compile_options(zel_options INTERFACE
    $<$<COMPILE_LANG_AND_ID:CXX,GNU>:--param=inline-unit-growth=100>)
endif()
# Functions that begin with a cache line take as long wherever the linker puts them.
target_compile_options(zel_options INTERFACE
  $<$<AND:$<CONFIG:Release>,$<COMPILE_LANG_AND_ID:CXX,GNU>>:-falign-functions=64>)
target_include_directories(zel_options INTERFACE ${CMAKE_SOURCE_DIR})

# Tests and fuzz targets may drop a status: a set-up that fails shows in the checks behind it.
add_library(zel_test_options INTERFACE)
target_compile_options(zel_test_options INTERFACE -Wno-unused-result)

# Lists the files of folders by their extension: zel_files_of(pages md help). The build looks at a folder
# again when that has changed, and not each time.
function(zel_files_of variable extension)
  list(TRANSFORM ARGN APPEND /*.${extension} OUTPUT_VARIABLE patterns)
  file(GLOB found RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} ${patterns})
  set(${variable} ${found} PARENT_SCOPE)
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${ARGN})
endfunction()

# Programs and the libraries that they load find each other by their common folder.
set(ZEL_BIN ${CMAKE_BINARY_DIR}/bin)

# The tokeniser looks for its country file beside the program that it is part of.
function(zel_country_file folder)
  configure_file(${CMAKE_SOURCE_DIR}/engine/tokeniser/country.ini ${folder}/country.ini COPYONLY)
endfunction()
zel_country_file(${ZEL_BIN})

# A static library from the sources of one folder, with the tests that stand beside them. With
# ZEL_UNITY its files are compiled together, so their private names must differ.
function(zel_module name)
  cmake_parse_arguments(ARG "" "" "SOURCES;DEPENDS;TESTS;TEST_DEPENDS" ${ARGN})
  if(ZEL_UNITY)
    zel_join_sources(${name} ARG_SOURCES)
  endif()
  add_library(${name} STATIC ${ARG_SOURCES})
  target_link_libraries(${name} PUBLIC zel_options Threads::Threads ${ARG_DEPENDS})
  if(ARG_TESTS)
    zel_test(${name}_test SOURCES ${ARG_TESTS} DEPENDS ${name} ${ARG_TEST_DEPENDS})
  endif()
endfunction()

# A test program; each of its cases runs in a process of its own, so none sees another's state.
function(zel_test name)
  cmake_parse_arguments(ARG "" "" "SOURCES;DEPENDS" ${ARGN})
  if(ZEL_ONLY_THREAD_TESTS)
    zel_keep_thread_tests(ARG_SOURCES)
  endif()
  add_executable(${name} ${ARG_SOURCES})
  target_link_libraries(${name} PRIVATE zel_options zel_test_options ${ARG_DEPENDS}
                                        GTest::gtest_main GTest::gmock)
  zel_compile_as_test(${name})
  zel_country_file(${CMAKE_CURRENT_BINARY_DIR})
  gtest_discover_tests(${name} TEST_PREFIX "${name}." NO_PRETTY_VALUES DISCOVERY_MODE PRE_TEST
                       DISCOVERY_TIMEOUT 60)
endfunction()

function(zel_program name)
  cmake_parse_arguments(ARG "" "" "SOURCES;DEPENDS" ${ARGN})
  add_executable(${name} ${ARG_SOURCES})
  target_link_libraries(${name} PRIVATE zel_options ${ARG_DEPENDS})
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${ZEL_BIN})
endfunction()

# A program in C99 on top of the library zelcore, as its users write them. It is linked like the
# others, which brings a sanitizer's runtime along.
function(zel_c_program name)
  zel_program(${name} SOURCES ${ARGN} DEPENDS zelcore sample_data)
  set_target_properties(${name} PROPERTIES C_STANDARD 99 C_EXTENSIONS OFF LINKER_LANGUAGE CXX)
endfunction()

# A shared library that shows exactly the functions which the version script EXPORTS names. It is
# never unloaded: threads and process-wide state of ours may outlive the host's interest in it.
function(zel_shared_library name)
  cmake_parse_arguments(ARG "" "EXPORTS" "SOURCES;DEPENDS" ${ARGN})
  set(exports ${CMAKE_CURRENT_SOURCE_DIR}/${ARG_EXPORTS})
  add_library(${name} SHARED ${ARG_SOURCES})
  target_link_libraries(${name} PRIVATE zel_options ${ARG_DEPENDS})
  target_include_directories(${name} INTERFACE ${CMAKE_CURRENT_SOURCE_DIR})
  target_link_options(${name} PRIVATE LINKER:--version-script=${exports} LINKER:-z,nodelete)
  # The runtime of a sanitizer comes with the program, so only other builds know all their symbols.
  if(NOT CMAKE_CXX_FLAGS MATCHES "-fsanitize")
    target_link_options(${name} PRIVATE LINKER:-z,defs)
  endif()
  set_target_properties(${name} PROPERTIES LIBRARY_OUTPUT_DIRECTORY ${ZEL_BIN}
                                           LINK_DEPENDS ${exports})
endfunction()

# A fuzz target NAME_fuzz.cpp; its saved inputs stand in fuzz/inputs/NAME.
function(zel_fuzz name)
  cmake_parse_arguments(ARG "" "" "DEPENDS" ${ARGN})
  add_executable(${name}_fuzz ${name}_fuzz.cpp)
  target_link_libraries(${name}_fuzz PRIVATE zel_options zel_test_options ${ARG_DEPENDS})
  target_link_options(${name}_fuzz PRIVATE -fsanitize=fuzzer)
  zel_country_file(${CMAKE_CURRENT_BINARY_DIR})
endfunction()

# A data set that the build compiles into sample_data/ of the build tree, from its input and the
# further files that the input names: zel_data_set(GBR gbr.set settings/gbr.ini). Tests that link
# sample_data find the files in the directory ZEL_SAMPLE_DATA.
set(ZEL_SAMPLE_DATA ${CMAKE_BINARY_DIR}/sample_data)
add_library(sample_data INTERFACE)
target_compile_definitions(sample_data INTERFACE ZEL_SAMPLE_DATA="${ZEL_SAMPLE_DATA}")

function(zel_data_set name input)
  add_custom_command(
    OUTPUT ${ZEL_SAMPLE_DATA}/${name}.dts
    COMMAND lldbuild ${input} ${ZEL_SAMPLE_DATA}
    DEPENDS lldbuild ${input} ${ARGN}
    WORKING_DIRECTORY ${CMAKE_CURRENT_SOURCE_DIR}
    VERBATIM)
  add_custom_target(sample_data_${name} ALL DEPENDS ${ZEL_SAMPLE_DATA}/${name}.dts)
  add_dependencies(sample_data sample_data_${name})
endfunction()
