#include "player/engine/walk/stage.h"

namespace player {

Stage stage;

}  // namespace player
