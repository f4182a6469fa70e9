#pragma once

namespace jiv {
class state;
}

// Shows the text of the selected text layer in a dialog and takes what its user makes of it. Nothing happens
// without such a layer.
void edit_selected_text_layer(jiv::state& document);
