find_package(Qt6 6.4 REQUIRED COMPONENTS WebEngineWidgets WebEngineQuick)
target_link_libraries(${MODULE} PRIVATE Qt6::WebEngineWidgets Qt6::WebEngineQuick)
