#pragma once

#include <optional>
#include <string>
#include <utility>
#include <variant>

/// A sentence for the operator: "A-101.plt: page 3 is damaged".
struct Error {
    std::string text;
};

/// An answer, or why there is none.
template <class T>
class [[nodiscard]] Result {
public:
    Result(T value) : m_state(std::in_place_index<0>, std::move(value)) {}
    Result(Error error) : m_state(std::in_place_index<1>, std::move(error)) {}
    explicit operator bool() const { return m_state.index() == 0; }
    T& Value() { return std::get<0>(m_state); }
    const T& Value() const { return std::get<0>(m_state); }
    const Error& Failure() const { return std::get<1>(m_state); }

private:
    std::variant<T, Error> m_state;
};

/// The same for work without an answer: true = done.
class [[nodiscard]] Status {
public:
    Status() = default;
    Status(Error error) : m_error(std::move(error)) {}
    explicit operator bool() const { return !m_error; }
    const Error& Failure() const { return *m_error; }

private:
    std::optional<Error> m_error;
};
