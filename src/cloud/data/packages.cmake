pkg_check_modules(MOSQUITTO REQUIRED libmosquitto)
target_include_directories(${ROOM} SYSTEM PRIVATE ${MOSQUITTO_INCLUDE_DIRS})  # loaded while the program runs
