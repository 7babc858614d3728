# The window that is looked at by VNC.
if(NOT SANITIZE)
    add_dependencies(${name}_test smarthome)
endif()
