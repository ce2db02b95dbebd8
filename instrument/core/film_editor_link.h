#pragma once

#include <functional>
#include <string>

// What films need of the open editor. One that shows films is this beside its IEditorLink. [UI thread]
class IFilmEditorLink {
 public:
  virtual ~IFilmEditorLink() = default;
  // The shape of the video synth, as width by height; 0 while it isn't open. Films of songs take it on.
  virtual double VideoSynthShape() const = 0;
  // Whether a take may be deleted that isn't saved anywhere else. When the editor closes before there is an
  // answer, `then` never runs.
  virtual void AskToDeleteTake(std::function<void(bool yes)> then) = 0;
};
