# Where the resources lie while the program runs from its build folder.
set_source_files_properties(${CMAKE_SOURCE_DIR}/src/platform/files.cpp PROPERTIES
    COMPILE_DEFINITIONS RESOURCES_FOLDER="${CMAKE_SOURCE_DIR}/resources")
set_source_files_properties(${CMAKE_SOURCE_DIR}/src/platform/modules.cpp PROPERTIES
    COMPILE_DEFINITIONS MODULES_FOLDER="${CMAKE_BINARY_DIR}/modules")

find_package(SQLite3 REQUIRED)  # loaded while the program runs
find_package(Qt6Keychain REQUIRED)
find_package(Qt6 REQUIRED COMPONENTS DBus)
# These are only linked: their further definitions would make the precompiled header unusable elsewhere.
target_link_libraries(${ROOM} PRIVATE $<LINK_ONLY:Qt6Keychain::Qt6Keychain> $<LINK_ONLY:Qt6::DBus>)
qt_wrap_cpp(slots ${CMAKE_SOURCE_DIR}/src/platform/desktopnotices.h)  # D-Bus calls only slots that moc knows
target_sources(${ROOM} PRIVATE ${slots})
find_package(CURL 7.87 REQUIRED)
target_include_directories(${ROOM} SYSTEM PRIVATE ${CURL_INCLUDE_DIRS})  # loaded while the program runs
pkg_check_modules(avahi REQUIRED avahi-core)  # loaded while the program runs
pkg_check_modules(zxing REQUIRED zxing)
target_link_libraries(${ROOM} PRIVATE ${zxing_LINK_LIBRARIES})
target_link_libraries(${ROOM} PRIVATE ${CMAKE_DL_LIBS})
