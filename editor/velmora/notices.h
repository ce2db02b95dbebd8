#pragma once

#include <functional>
#include <vector>

#include "instrument/core/editor_link.h"

namespace editor {

// Tells panels that something else than parameters has changed. Who listens has to live as long as the
// window, as all controls of the tables do. [UI thread]
class Notices {
 public:
  using Listener = std::function<void(IEditorLink::Notice notice, int block)>;
  void Listen(Listener listener) { mListeners.push_back(std::move(listener)); }
  void Tell(IEditorLink::Notice notice, int block) const {
    for (const Listener& listener : mListeners) listener(notice, block);
  }

 private:
  std::vector<Listener> mListeners;
};

}  // namespace editor
