// Either a value or the error code that explains its absence.
#pragma once

#include <utility>
#include <variant>

namespace platform {

// The index in the variant tells value from error, so test the result before using * or ->: with
// an error held, get_if gives null. Value and Error must be different types, or the two
// constructors would clash.
template <class Value, class Error>
class [[nodiscard]] Result {
 public:
    Result(Value value) : content_(std::in_place_index<0>, std::move(value)) {}
    Result(Error error) : content_(std::in_place_index<1>, error) {}

    explicit operator bool() const { return content_.index() == 0; }
    Value& operator*() { return *std::get_if<0>(&content_); }
    const Value& operator*() const { return *std::get_if<0>(&content_); }
    Value* operator->() { return std::get_if<0>(&content_); }
    const Value* operator->() const { return std::get_if<0>(&content_); }
    // With a value held this is Error{}, which for an enum is its zero.
    Error error() const { return *this ? Error{} : *std::get_if<1>(&content_); }

 private:
    std::variant<Value, Error> content_;
};

}  // namespace platform
