find_package(Qt6 6.4 REQUIRED COMPONENTS Multimedia)
target_link_libraries(${MODULE} PRIVATE Qt6::Multimedia)
