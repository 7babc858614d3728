// Part of every test program under the thread sanitizer: what it needs to get along with Qt.
#include <QCoreApplication>

#include <dlfcn.h>
#include <pthread.h>
#include <sanitizer/tsan_interface.h>
#include <sched.h>
#include <cstdarg>
#include <cstring>

extern "C" {
int __interceptor_clone(int (*)(void*), void*, int, void*, int*, void*, int*);
int __interceptor_pthread_create(pthread_t*, const pthread_attr_t*, void* (*)(void*), void*);
void AnnotateIgnoreWritesBegin(const char* file, int line);
void AnnotateIgnoreWritesEnd(const char* file, int line);
}

// It doesn't see the lock of Qt's event queue, so it is told that posting an event comes before its delivery.
void QCoreApplication::postEvent(QObject* receiver, QEvent* event, int priority)
{
    static const auto post = reinterpret_cast<decltype(&postEvent)>(
        dlsym(RTLD_NEXT, "_ZN16QCoreApplication9postEventEP7QObjectP6QEventi"));
    __tsan_release(event);
    AnnotateIgnoreWritesBegin(__FILE__, __LINE__);  // the queue moves its entries under that lock
    post(receiver, event, priority);
    AnnotateIgnoreWritesEnd(__FILE__, __LINE__);
}

[[maybe_unused]] static const bool followsDelivery =
    QInternal::registerCallback(QInternal::EventNotifyCallback, [](void** receiverAndEvent) {
        __tsan_acquire(receiverAndEvent[1]);
        return false;
    });

// Nor does it see how Qt hands work to the threads that it starts itself (painting, host names, proxies, the
// pool), so what those do is not looked at. Ours are std::thread.
extern "C" int pthread_create(pthread_t* thread, const pthread_attr_t* attributes, void* (*run)(void*),
                              void* argument) noexcept
{
    Dl_info origin{};
    if (!dladdr(reinterpret_cast<void*>(run), &origin) || !std::strstr(origin.dli_fname, "libQt6Core"))
        return __interceptor_pthread_create(thread, attributes, run, argument);
    using Start = std::pair<void* (*)(void*), void*>;
    const auto unseen = [](void* handed) {
        const Start start = *std::unique_ptr<Start>(static_cast<Start*>(handed));
        AnnotateIgnoreWritesBegin(__FILE__, __LINE__);  // reads too
        void* result = start.first(start.second);
        AnnotateIgnoreWritesEnd(__FILE__, __LINE__);
        return result;
    };
    return __interceptor_pthread_create(thread, attributes, unseen,
                                        std::make_unique<Start>(run, argument).release());
}

// It can't follow a child that shares its parent's memory. QProcess starts such children; here they get a
// copy, as after a fork.
extern "C" int clone(int (*run)(void*), void* stack, int flags, void* argument, ...) noexcept
{
    va_list more;
    va_start(more, argument);
    auto* parentId = va_arg(more, int*);
    auto* storage = va_arg(more, void*);
    auto* childId = va_arg(more, int*);
    va_end(more);
    if (flags & CLONE_VFORK)
        flags &= ~(CLONE_VFORK | CLONE_VM);
    return __interceptor_clone(run, stack, flags, argument, parentId, storage, childId);
}
