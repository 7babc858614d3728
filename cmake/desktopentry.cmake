# Run by the installation: enters the program in the desktop's menu, with the settings that are named now.
get_filename_component(program "${CMAKE_INSTALL_PREFIX}/bin/smarthome" ABSOLUTE)
get_filename_component(settings "$ENV{SMARTHOME_SETTINGS}" ABSOLUTE)
if(EXISTS "${settings}" AND NOT IS_DIRECTORY "${settings}")
    foreach(path program settings)  # some signs mean something in the entry
        string(REGEX REPLACE [[(["`$])]] [[\\\\\1]] ${path} "${${path}}")
        string(REPLACE % %% ${path} "${${path}}")
    endforeach()
    file(WRITE "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/share/applications/smarthome.desktop" "[Desktop Entry]
Type=Application
Name=智能家居
Exec=\"${program}\" --settings \"${settings}\"
Icon=smarthome
Categories=Utility;
")
else()
    message(STATUS "Not entered in the desktop's menu: SMARTHOME_SETTINGS names no file")
endif()
