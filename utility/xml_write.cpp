/*
 * Turns a tree into indented XML text. The walk goes down by first child, along by next sibling
 * and back up by parent, with depth as the indent in spaces. Text is written for elements without
 * children; one with children gets just those. An empty tree gives an empty string.
 */
#include "utility/xml.h"
#include "utility/xml_entities.h"

#include <algorithm>

namespace {

// Breaks the writer's own lines alone: those inside texts and values keep their bytes.
constexpr std::string_view line_end = "\r\n";

// Goes through the source once and never rescans the output, so the & of an added &lt; isn't
// escaped again.
void append_escaped(std::string& output, std::string_view text)
{
    for (const char c : text) {
        const auto* entity = std::find_if(std::begin(xmlEntities), std::end(xmlEntities),
                                          [&](const XmlEntity& e) { return e.character == c; });
        if (entity == std::end(xmlEntities))
            output += c;
        else
            output += entity->name;
    }
}

} // namespace

std::string PXML::written() const
{
    std::string output;
    std::size_t depth = 0;
    // Doesn't indent: a leaf closes on its opening line, and the climb below indents for parents.
    const auto end_tag = [&](const Node& node) {
        output.append("</").append(node.name).append(">").append(line_end);
    };
    // Not by recursion: a tree may be deeper than the stack.
    for (int i = firstChild(-1); i >= 0;) {
        const Node& element = node(i);
        output.append(depth, ' ').append("<").append(element.name);
        for (const Attribute& attribute : element.attributes) {
            output.append(" ").append(attribute.name).append("=\"");
            append_escaped(output, attribute.value.value_or(""));
            output += '"';
        }
        output += '>';
        if (element.firstChild >= 0) {
            output += line_end;
            depth++;
            i = element.firstChild;
            continue;
        }
        append_escaped(output, element.text.value_or(""));
        end_tag(element);
        // A last sibling also closes its parent, perhaps several: after X in R/V/W/X, W closes at
        // indent 2, V at 1 and R at 0. Past the last root, i is negative and ends both loops.
        while (i >= 0 && node(i).nextSibling < 0) {
            i = node(i).parent;
            if (i < 0) break;
            output.append(--depth, ' ');
            end_tag(node(i));
        }
        if (i >= 0) i = node(i).nextSibling;
    }
    return output;
}
