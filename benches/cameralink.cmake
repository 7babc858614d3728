target_link_libraries(${name}_bench PRIVATE simulator_lib)
