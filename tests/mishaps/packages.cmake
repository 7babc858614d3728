# A sanitizer makes each run several times slower, and needs far fewer of them to see every path.
if(SANITIZE)
    set_property(SOURCE ${files} PROPERTY COMPILE_DEFINITIONS RUNS=200)
else()
    set_property(SOURCE ${files} PROPERTY COMPILE_DEFINITIONS RUNS=1000)
endif()
