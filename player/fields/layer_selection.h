#pragma once

#include "player/document/state.h"

#include <string>
#include <vector>

// Sets of layers as people write them. Layers count from 1, and from -1 backwards.
//
//   2    -1    'plate'    'plate'+1    id(13)                  one layer
//   2..4    1..-1    selection    -selection    group(7)    -group(7)
//   1,3..5    2..4!3    !2                                     several; without those after "!"
//
// The indices come in the order of the expression and may come twice. A number alone gives its index whether
// there is such a layer or not; whoever uses it tests that. `single` tells that the expression means one
// layer, which may still be none: no layer has the id.
//
// False when the text isn't such an expression; the results are worth nothing then.
bool parse_layer_selection(const std::string& text, const jiv::state& state, std::vector<int>& indices,
                           bool& single);
