#pragma once

#include <string_view>

// The characters that XML texts and values write by name. Looked up in this order; numbers such as &#65; stay
// as they are.
struct XmlEntity {
    char character;
    std::string_view name;
};
inline constexpr XmlEntity xmlEntities[] = {
    {'&', "&amp;"}, {'<', "&lt;"}, {'\'', "&apos;"}, {'"', "&quot;"}, {'>', "&gt;"},
};
