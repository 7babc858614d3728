find_package(Qt6 REQUIRED COMPONENTS Svg)
target_link_libraries(${ROOM} PRIVATE Qt6::Svg)
find_package(Fontconfig REQUIRED)
target_link_libraries(${ROOM} PRIVATE ${Fontconfig_LIBRARIES})
