# The application with its own main, and a user built in.
if(NOT SANITIZE)
    add_executable(smarthome_closed ${CMAKE_SOURCE_DIR}/src/main.cpp ${CMAKE_CURRENT_LIST_DIR}/program/user.cpp)
    target_link_libraries(smarthome_closed PRIVATE qt_first ${ALL_ROOMS})
    add_dependencies(${name}_test smarthome_closed)
endif()
target_compile_definitions(${name}_test PRIVATE PROGRAM="${programs}/tests/smarthome_closed")
