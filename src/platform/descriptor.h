#pragma once

#include <unistd.h>

#include <utility>

/// An open file, pipe or socket; closed with the object.
class Descriptor {
public:
    explicit Descriptor(int handle = -1) : m_handle(handle) {}
    ~Descriptor() { Close(); }
    Descriptor(Descriptor&& other) noexcept : m_handle(std::exchange(other.m_handle, -1)) {}
    Descriptor& operator=(Descriptor&& other) noexcept {
        std::swap(m_handle, other.m_handle);
        return *this;
    }
    void Close() {
        if (m_handle >= 0) close(m_handle);
        m_handle = -1;
    }
    int Get() const { return m_handle; }

private:
    int m_handle;
};
