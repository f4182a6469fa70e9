#pragma once

#include <string>

// Fields as users name them in commands. Without a scope, a name means the selected layer's field if layers
// have such a field to set, else the composition's. "[N]" at the end takes one item of a list, counted from
// 0.

// False when there is no such field or item.
bool resolve_scoped_field(const std::string& name, std::string& value);

// Sets what "--name=value" says. "name+" adds to the value that the field has; - * / and % work alike. False
// when there is nothing to set, or the field refuses the value.
bool set_field(const std::string& name, const std::string& value);

// The text with each %{field} replaced by the field's value, innermost first. "%%{" stands for "%{"; other
// percent signs are ordinary. An unknown field leaves nothing in its place.
std::string expand_field_references(const std::string& text);
