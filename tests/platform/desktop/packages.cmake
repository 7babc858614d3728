target_link_libraries(${name}_test PRIVATE $<LINK_ONLY:Qt6::DBus>)  # its definitions would spoil the precompiled header
