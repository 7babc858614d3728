pkg_check_modules(MOSQUITTO REQUIRED IMPORTED_TARGET libmosquitto)
target_link_libraries(${ROOM} PRIVATE PkgConfig::MOSQUITTO)
