# The window that is looked at by VNC.
add_dependencies(${name}_test smarthome)
