#include "patch.h"

PresetFolder Guitars() {
  return {"Guitars", {}};
}
