/*
 * Reads and sets a field by a name of the form scope:field. The name is split, and the scope
 * decides whether the composition, the environment, the variables or some layers are asked. For
 * layers the field's name is tested first, and only then is the scope parsed as a selection. One
 * layer exchanges a plain text, several a list with a value for each. Problems with layers are
 * reported with the name as the user wrote it, so that the callers need no message of their own.
 */
#include "player/fields/scoped_fields.h"

#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/fields/layer_fields.h"
#include "player/fields/layer_selection.h"
#include "player/fields/state_fields.h"
#include "player/fields/value_list.h"

namespace {

bool split_name(const std::string& name, std::string& scope, std::string& field)
{
    // The first colon counts, so a field may contain more of them but a scope can't. Without a
    // colon both outputs stay as they were, which field_takes_file needs.
    const std::size_t colon = name.find(':');
    if (colon == std::string::npos) return false;
    scope = name.substr(0, colon);
    field = name.substr(colon + 1);
    return true;
}

// How users count layers: 1 is the first, and -1 the last.
int number_of(const jiv::state& state, int index)
{
    // Undoes what the selection parser did: of five layers, -9 became index -4, and -4 - 5 is -9
    // again.
    return index < 0 ? index - state.layer_count() : index + 1;
}

bool check_index(const jiv::state& state, int index, const std::string& subject)
{
    if (index >= 0 && index < state.layer_count()) return true;
    report_invalid_layer_index(subject, number_of(state, index));
    return false;
}

std::string texts_of_layers(const jiv::state& state, const std::vector<int>& indices,
                            const std::string& field, const std::string& subject)
{
    std::vector<std::string> texts;
    for (const int index : indices) {
        // The place is made before the index is tested, so a missing layer leaves an empty text
        // and the later ones keep their positions.
        std::string& text = texts.emplace_back();
        // A bad index has been reported by the check, and stops the condition before the layer is
        // accessed. The second report is thus for existing layers only.
        if (check_index(state, index, subject) &&
            !get_layer_field_text(state, state.layer_at(index), field, text))
            report_invalid_subfield(subject, number_of(state, index), field);
    }
    return join_value_list(texts);
}

void set_layers(jiv::state& state, const std::vector<int>& indices, const std::string& field,
                const std::string& value, const std::string& subject)
{
    std::vector<std::string> values;
    split_braced_list(value, values);
    // Tested before anything is set, so a wrong count changes no layer. An index that comes twice
    // needs two values, and the later one is set last.
    if (values.size() != indices.size()) {
        report_count_mismatch(subject, static_cast<int>(indices.size()), static_cast<int>(values.size()));
        return;
    }
    // A value that is refused doesn't stop the rest, and layers set before it keep their new
    // values. A missing layer gives true here, as it has been reported already.
    for (std::size_t i = 0; i < indices.size(); i++)
        if (!set_layer_field_by_index(state, indices[i], field, values[i], subject))
            report_invalid_suboption(subject, number_of(state, indices[i]), field, values[i]);
}

} // namespace

bool field_text_by_scope(const jiv::state& state, const std::string& name, std::string& text)
{
    std::string scope, field;
    if (!split_name(name, scope, field)) return false;
    if (scope == "global") return get_state_field_text(state, field, text);
    if (scope == "env") return get_env(field, text);
    if (scope == "var") {
        const auto found = state.vars_.find(field);
        if (found != state.vars_.end()) text = found->second;
        return found != state.vars_.end();
    }
    // An unknown field gives false before the scope is looked at, so nothing is reported about
    // layers.
    if (!is_layer_field(field)) return false;

    const std::string subject = "{" + name + "}";
    // Handled apart, as the selection parser doesn't know this word. With no layer selected the
    // text is emptied and the result is still true.
    if (scope == "selected") {
        if (const track_info* const layer = state.selected_layer())
            return get_layer_field_text(state, *layer, field, text);
        report_field_requires_selected_layer(subject);
        text.clear();
        return true;
    }
    std::vector<int> indices;
    bool single;
    if (!parse_layer_selection(scope, state, indices, single)) return false;
    // A lone index that has no layer gives false here, while the same index in a list gives an
    // empty entry and true.
    if (single && indices.size() == 1) return layer_field_text(state, indices[0], field, text, subject);
    // For instance an id that no layer has. The call below then gets no indices and joins an empty
    // list.
    if (single) report_empty_layer_set(subject, scope);
    text = texts_of_layers(state, indices, field, subject);
    return true;
}

bool set_field_by_scope(jiv::state& state, const std::string& name, const std::string& value)
{
    std::string scope, field;
    if (!split_name(name, scope, field)) return false;
    if (scope == "global") return set_state_field_text(state, field, value);
    if (scope == "env") return set_env(field, value);
    if (scope == "var") {
        // Makes the variable if there is none yet; any field name will do.
        state.vars_[field] = value;
        return true;
    }
    if (!is_settable_layer_field(field)) return false;

    const std::string subject = name + "=" + value;
    if (scope == "selected") {
        if (track_info* const layer = state.selected_layer())
            return set_layer_field_text(state, *layer, field, value);
        report_option_requires_selected_layer(subject);
        return true;
    }
    std::vector<int> indices;
    bool single;
    if (!parse_layer_selection(scope, state, indices, single)) return false;
    // Setting a lone layer that doesn't exist gives true once it is reported, unlike reading it.
    if (single && indices.size() == 1)
        return set_layer_field_by_index(state, indices[0], field, value, subject);
    if (single)
        report_empty_layer_set(subject, scope);
    else
        set_layers(state, indices, field, value, subject);
    return true;
}

bool field_takes_file(const std::string& name, const std::string& value)
{
    // The field starts as the whole name, for when there is no colon. The scope is then empty and
    // counts as one of layers.
    std::string scope, field = name;
    split_name(name, scope, field);
    // The scope isn't parsed, so a mistaken selection also counts as one of layers.
    const bool of_layer = scope != "global" && scope != "env" && scope != "var";
    return of_layer && field == "lookup_table" && !value.empty() && value != "default";
}

std::vector<std::string> list_field_scopes(const jiv::state& state)
{
    std::vector<std::string> scopes{"global", "env", "var"};
    // Offered only while it can be read. Selection expressions are valid scopes too, but aren't
    // listed.
    if (state.selected_layer()) scopes.push_back("selected");
    return scopes;
}

std::vector<std::string> list_fields_in_scope(const jiv::state& state, const std::string& scope)
{
    if (scope == "global") return list_state_field_names();
    if (scope == "env") return list_env_names();
    if (scope == "var") {
        std::vector<std::string> names;
        for (const auto& [name, value] : state.vars_)
            names.push_back(name);
        return names;
    }
    std::vector<int> indices;
    bool single;
    // Only the validity of the scope matters and the indices are dropped, so "9" gets the names
    // even when there are fewer layers. So does "selected" when nothing is.
    if (scope != "selected" && !parse_layer_selection(scope, state, indices, single)) return {};
    return list_layer_field_names();
}

bool layer_field_text(const jiv::state& state, int index, const std::string& field, std::string& text,
                      const std::string& subject)
{
    // The check comes first, as it keeps a bad index from reaching the layer access.
    return check_index(state, index, subject) &&
           get_layer_field_text(state, state.layer_at(index), field, text);
}

bool set_layer_field_by_index(jiv::state& state, int index, const std::string& field,
                              const std::string& value, const std::string& subject)
{
    // True for a missing layer means that the matter is settled, so callers don't report it a
    // second time.
    return !check_index(state, index, subject) ||
           set_layer_field_text(state, state.layer_at(index), field, value);
}
