target_link_libraries(${name}_bench PRIVATE test_support)
set_target_properties(${name}_bench PROPERTIES DISABLE_PRECOMPILE_HEADERS ON)
