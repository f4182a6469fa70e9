#pragma once

#include "player/document/state.h"
#include "player/fields/value_text.h"

#include <functional>
#include <initializer_list>
#include <map>
#include <string>
#include <tuple>
#include <type_traits>
#include <vector>

// What tables of fields are made of. An Object is the composition or a layer; functions may also ask for the
// composition in front of the layer.
//
//   {"grid", &state::grid_}                                   a member, as it is
//   {"time", &state::time, &state::set_time}                  how to read it, and how to set it
//   {"layer_count", &state::layer_count, read_only}
//   {"counter", write_only, &state::counter_type_}
//
// The type that is read or set says how its text looks. A setter that returns bool tells with false that it
// doesn't take the value.

struct no_access {
};
inline constexpr no_access read_only, write_only;

enum class field_result { done, refused, not_a_value };

namespace fields_detail {

// The type that a setter takes: that of its last argument, or of the member.
template <class Function>
struct set_type : set_type<decltype(&Function::operator())> {
};
template <class Class, class Member>
struct set_type<Member Class::*> : std::type_identity<Member> {
};
template <class... Arguments>
struct last : std::decay<std::tuple_element_t<sizeof...(Arguments) - 1, std::tuple<Arguments...>>> {
};
template <class Result, class... Arguments>
struct set_type<Result (*)(Arguments...)> : last<Arguments...> {
};
template <class Result, class Class, class... Arguments>
struct set_type<Result (Class::*)(Arguments...)> : last<Arguments...> {
};
template <class Result, class Class, class... Arguments>
struct set_type<Result (Class::*)(Arguments...) const> : last<Arguments...> {
};

template <class Function, class State, class Object, class... Value>
decltype(auto) call(const Function& function, State& state, Object& object, const Value&... value)
{
    if constexpr (std::is_invocable_v<const Function&, Object&, const Value&...>)
        return std::invoke(function, object, value...);
    else
        return std::invoke(function, state, object, value...);
}

} // namespace fields_detail

template <class Object>
class field
{
  public:
    template <class Getter, class Setter>
    field(const char* field_name, Getter getter, Setter setter) : name(field_name)
    {
        if constexpr (!std::is_same_v<Getter, no_access>) get = read_by(getter);
        if constexpr (!std::is_same_v<Setter, no_access>) set = set_by(setter);
    }
    template <class Class, class Member>
    requires std::is_base_of_v<Class, Object> field(const char* field_name, Member Class::*member)
        : field(field_name, member, member)
    {
    }

    std::string name;
    std::function<std::string(const jiv::state&, const Object&)> get;               // empty: can only be set
    std::function<field_result(jiv::state&, Object&, const std::string& text)> set; // empty: can only be read

  private:
    template <class Getter>
    static auto read_by(Getter getter)
    {
        return [getter](const jiv::state& state, const Object& object) {
            return value_text(fields_detail::call(getter, state, object));
        };
    }

    template <class Setter>
    static auto set_by(Setter setter)
    {
        using fields_detail::call;
        return [setter](jiv::state& state, Object& object, const std::string& text) {
            typename fields_detail::set_type<Setter>::type value{};
            if (!parse_value(text, value)) return field_result::not_a_value;
            if constexpr (std::is_member_object_pointer_v<Setter>) {
                object.*setter = value;
            } else if constexpr (std::is_same_v<bool, decltype(call(setter, state, object, value))>) {
                if (!call(setter, state, object, value)) return field_result::refused;
            } else {
                call(setter, state, object, value);
            }
            return field_result::done;
        };
    }
};

template <class Object>
class field_table
{
  public:
    field_table(std::initializer_list<field<Object>> fields)
    {
        for (const field<Object>& one : fields)
            by_name_.emplace(one.name, one);
    }

    const field<Object>* readable(const std::string& name) const
    {
        const field<Object>* const found = find(name);
        return found && found->get ? found : nullptr;
    }
    const field<Object>* settable(const std::string& name) const
    {
        const field<Object>* const found = find(name);
        return found && found->set ? found : nullptr;
    }
    std::vector<std::string> readable_names() const // in order
    {
        std::vector<std::string> names;
        for (const auto& [name, one] : by_name_)
            if (one.get) names.push_back(name);
        return names;
    }

  private:
    const field<Object>* find(const std::string& name) const
    {
        const auto found = by_name_.find(name);
        return found == by_name_.end() ? nullptr : &found->second;
    }

    std::map<std::string, field<Object>> by_name_;
};
