find_package(Qt6 6.4 REQUIRED COMPONENTS Multimedia)
target_link_libraries(${name}_test PRIVATE $<LINK_ONLY:Qt6::Multimedia>)  # its definitions would spoil the precompiled header
