#pragma once

// Keeps a reference to an object for the length of a block.
template <typename Object, int (*retain)(Object*), int (*release)(Object*)>
class hold {
public:
    explicit hold(Object* object) : object_(object) { retain(object_); }
    ~hold() { release(object_); }
    hold(const hold&) = delete;
    hold& operator=(const hold&) = delete;

private:
    Object* object_;
};
