# The part of an installation that names its prefix, which is known only when it is installed.
# install.cmake sets `programs` and `sources`.

get_filename_component(prefix "${CMAKE_INSTALL_PREFIX}" ABSOLUTE)
set(staged "$ENV{DESTDIR}${prefix}")

file(MAKE_DIRECTORY "${staged}/bin")
foreach(program IN LISTS programs)
  file(CREATE_LINK ../lib/zel/${program} "${staged}/bin/${program}" SYMBOLIC)
endforeach()

# Settings that are there already are somebody's work, and stay.
function(install_settings name)
  if(NOT EXISTS "${staged}/lib/zel/${name}")
    file(READ "${sources}/samples/${name}" text)
    string(REPLACE "ProgDir=@ZEL_SAMPLE_DATA@" "ProgDir=${prefix}/lib/zel" text "${text}")
    string(REPLACE "@ZEL_SAMPLE_DATA@" "${prefix}/share/zel/samples" text "${text}")
    file(WRITE "${staged}/lib/zel/${name}" "${text}")
  endif()
endfunction()
install_settings(kxwserve.ini)
install_settings(zelcore.ini)
install_settings(vurived.ini)

string(REPLACE " " "\\ " escaped_prefix "${prefix}")
function(install_package_file library description)
  file(WRITE "${staged}/lib/pkgconfig/${library}.pc" "prefix=${escaped_prefix}
libdir=\${prefix}/lib/zel

Name: ${library}
Description: ${description}
Version: ${ARGN}
Cflags: -I\${prefix}/include
Libs: -L\${libdir} -Wl,-rpath,\${libdir} -l${library}
")
endfunction()
install_package_file(zelcore "Finds, checks and formats postal addresses" 7.28)
install_package_file(zelinstall "Records address data in an installation of Zel" 2.50)

function(install_desktop_entry program name comment)
  file(WRITE "${staged}/share/applications/${program}.desktop" "[Desktop Entry]
Type=Application
Name=${name}
Comment=${comment}
Exec=\"${prefix}/bin/${program}\"
Icon=zel
Categories=Office;
${ARGN}")
endfunction()
install_desktop_entry(zelfind "Zel Address Capture" "Find an address and paste it with Alt+Q")
install_desktop_entry(zelsetup "Zel Configuration Editor" "Edit layouts, pasting and data sets")
install_desktop_entry(zelpaste "Zel Paste Wizard" "Paste address lines into list boxes"
                      "Path=${prefix}/lib/zel\n")
install_desktop_entry(zelmigrate "Zel Layout Import" "Import the layouts of an old configuration"
                      "Path=${prefix}/lib/zel\n")
