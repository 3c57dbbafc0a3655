// JSON as web services send it.
//
//   LJsonValue reply;
//   if (const LResult result = reply.Parse(task, body); result != LResult::Done) return result;
//   for (const LJsonValue& file : reply["files"]) names.push_back(file["name"].Text());
//
// A value is a light handle that keeps the whole reply alive; any number of levels is fine. Looking for something that
// isn't there gives a value that doesn't exist, with the text "" and the number 0. JSON is written with the
// conversion %J of FormatString.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

class LJsonValue {
public:
    LJsonValue() = default;

    enum class Type : uint8_t { None, Null, Boolean, Integer, Real, Text, Array, Object };

    // The text must contain a single object, array, number, boolean or null. Otherwise the task gets a message with the
    // position of the error, and the value becomes missing.
    LResult Parse(LTaskContext& task, std::string text);

    // For replies of which only a few texts are needed. Parses the first object in the text and ignores everything
    // around it. Reports no errors.
    void ParseQuietly(std::string_view text);
    LJsonValue Find(std::string_view path) const;  // "a/b[2]/c"

    Type GetType() const;
    bool Exists() const { return GetType() != Type::None; }

    std::string Text() const;  // numbers and booleans are returned as in JSON
    int64_t Integer() const;   // fractions are dropped
    double Number() const;
    bool Boolean() const;

    LJsonValue operator[](std::string_view name) const;  // the member with that name; the last one if there are several
    LJsonValue operator[](size_t index) const;           // an array item or object member, by its index
    size_t Size() const;
    std::string Name() const;  // the name of an object member

    // Iterates over array items or object members. Empty for other values.
    class Iterator;
    Iterator begin() const;
    Iterator end() const;

private:
    struct Document;
    struct Node;
    class Parser;
    LJsonValue(std::shared_ptr<const Document> document, uint32_t node) : document_(std::move(document)), node_(node) {}

    const Node& Self() const;

    std::shared_ptr<const Document> document_;
    uint32_t node_ = 0;
};

class LJsonValue::Iterator {
public:
    explicit Iterator(LJsonValue value) : value_(std::move(value)) {}

    const LJsonValue& operator*() const { return value_; }
    Iterator& operator++();
    bool operator==(const Iterator& other) const { return value_.node_ == other.value_.node_; }

private:
    LJsonValue value_;
};
