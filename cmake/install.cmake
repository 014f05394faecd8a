# What cmake --install puts below its prefix. The programs and libraries look for each other, for
# country.ini and for kxwserve.ini in their own folder, so all of them share one:
#
#   bin/                 links to the programs
#   lib/zel/             programs, libraries and settings; kxwserve.ini says which data are installed
#   lib/pkgconfig/       zelcore.pc, zelinstall.pc
#   include/             zelcore.h, zelinstall.h
#   share/zel/samples/   the sample data, which a new kxwserve.ini names
#   share/zel/examples/  a C program, the sources of the sample data, and old layouts for zelmigrate
#   share/doc/zel/       the pages in docs/, and beside that folder what their links lead to
#   share/applications/, share/icons/

set(programs engine_server lldbuild zelfind zelmigrate zelpaste zelsetup zelshow)
set(libraries Classifier usps4cb32 zelcore zelhook zelinstall)
# With one run path for both: CMake would fill up that of the build tree with colons, to have room for
# this one, and where nothing stands between them the loader looks in the current folder.
set_target_properties(${programs} ${libraries} PROPERTIES
  INSTALL_RPATH "$ORIGIN" BUILD_WITH_INSTALL_RPATH ON)
install(TARGETS ${programs} ${libraries} DESTINATION lib/zel)
install(FILES ${ZEL_BIN}/country.ini ${ZEL_BIN}/zelinstall.044 DESTINATION lib/zel)
install(FILES api/zelcore.h install-support/zelinstall.h DESTINATION include)

install(DIRECTORY ${ZEL_SAMPLE_DATA}/ DESTINATION share/zel/samples
        PATTERN "*.ini" EXCLUDE PATTERN Classifier.so EXCLUDE)
install(FILES samples/programs/show_addresses.c samples/old_layouts.ini DESTINATION share/zel/examples)
file(GLOB sample_sources samples/*.set)
install(FILES ${sample_sources} DESTINATION share/zel/examples)
install(DIRECTORY samples/settings DESTINATION share/zel/examples)
install(FILES gui/framework/qt/icons/program.svg DESTINATION share/icons/hicolor/scalable/apps
        RENAME zel.svg)

# The pages of docs/, and whatever can be reached from them by links.
file(GLOB documents RELATIVE ${CMAKE_SOURCE_DIR} docs/*)
set(pages ${documents})
while(pages)
  list(POP_FRONT pages page)
  cmake_path(GET page PARENT_PATH folder)
  install(FILES ${page} DESTINATION share/doc/zel/${folder})
  if(NOT page MATCHES "[.]md$")
    continue()
  endif()
  file(READ ${page} text)
  # The "]" of a link would upset CMake's lists, so whatever stands in brackets and is a file counts.
  string(REGEX MATCHALL "\\([A-Za-z0-9_./-]+" links "${text}")
  foreach(link IN LISTS links)
    string(SUBSTRING ${link} 1 -1 link)
    cmake_path(APPEND folder ${link} OUTPUT_VARIABLE linked)
    cmake_path(NORMAL_PATH linked)
    if(EXISTS ${CMAKE_SOURCE_DIR}/${linked} AND NOT IS_DIRECTORY ${CMAKE_SOURCE_DIR}/${linked}
       AND NOT linked IN_LIST documents)
      list(APPEND documents ${linked})
      list(APPEND pages ${linked})
    endif()
  endforeach()
endwhile()

# Only an installation needs all of these built: cmake --build --preset release --target suite
add_custom_target(suite)
add_dependencies(suite ${programs} ${libraries} sample_data)

install(CODE "
  set(programs ${programs})
  set(sources \"${CMAKE_SOURCE_DIR}\")
  include(\"${CMAKE_SOURCE_DIR}/cmake/install_with_paths.cmake\")")
