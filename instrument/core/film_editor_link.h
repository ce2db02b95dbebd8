#pragma once

// What films need of the open editor. One that shows films is this beside its IEditorLink. [UI thread]
class IFilmEditorLink {
 public:
  virtual ~IFilmEditorLink() = default;
  // The shape of the video synth, as width by height; 0 while it isn't open. Films of songs take it on.
  virtual double VideoSynthShape() const = 0;
};
