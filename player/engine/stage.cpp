#include "player/engine/stage.h"

namespace player {

Stage stage;

}  // namespace player
