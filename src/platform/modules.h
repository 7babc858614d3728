#pragma once

#include <QString>

// Heavy libraries are loaded when they are first needed. The code that calls one stands in a module: a
// sub-folder of its room with a module.cmake, built apart from the program and named after the folder. A
// module implements one interface of its room, and uses nothing of the application but its headers.
namespace platform {

// Where the modules lie: "modules" beside the program, or SMARTHOME_MODULES.
void setModulesFolder(const QString& folder);  // nothing: the usual one again

void* loadModule(const QString& name);

// What a module offers, for the rest of the run; none when it can't be loaded, and the log says why.
// From any thread.
template <class Interface>
Interface* module(const QString& name)
{
    return static_cast<Interface*>(loadModule(name));
}

}  // namespace platform

// Stands once in each module.
#define OFFER_MODULE(Interface, Implementation)      \
    extern "C" Q_DECL_EXPORT void* smarthomeModule() \
    {                                                \
        static Implementation offered;               \
        return static_cast<Interface*>(&offered);    \
    }
