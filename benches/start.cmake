# The two programs that it starts. The plain one links nothing but Qt, the other is the application. Both link
# Qt's network library: on some systems that alone brings 38 others, which take a third as long as the window.
add_executable(start_plain start/plain.cpp)
target_link_libraries(start_plain PRIVATE Qt6::Widgets Qt6::Network)
add_executable(start_whole ${CMAKE_SOURCE_DIR}/src/main.cpp start/whole.cpp)
target_link_libraries(start_whole PRIVATE qt_first ${ALL_ROOMS})
target_include_directories(start_whole PRIVATE ${CMAKE_SOURCE_DIR})
add_dependencies(start_bench start_plain start_whole)
target_compile_definitions(start_bench PRIVATE PROGRAMS_FOLDER="${CMAKE_CURRENT_BINARY_DIR}")
