#pragma once

#include <sys/types.h>

#include <cstddef>
#include <cstdint>
#include <string>

// A program that comes with this one and does what no thread may do: what can't be stopped there, or could
// take all memory. It reads a file that is open already, and answers into memory. Ends with this object.
class Helper {
 public:
  // With a word about what is wanted.
  explicit Helper(const char* program, const char* wish = "") : mName(program), mWish(wish) {}
  ~Helper();
  Helper(const Helper&) = delete;
  Helper& operator=(const Helper&) = delete;

  // False when it can't be started.
  bool Start(int input);
  // To be asked now and then, until it is true. A helper that never started has ended.
  bool HasEnded();
  double WorkedSeconds() const;  // of the processor, as long as it runs

  uint64_t AnswerSize() const;
  bool ReadAnswer(uint64_t position, void* target, size_t size) const;

 private:
  const std::string mName, mWish;
  pid_t mProcess = -1;
  int mAnswer = -1;
};

// --- On the other side. The input is the standard input, the answer the standard output.

// First of all: takes nothing else over, ends with whoever asked, and never needs more memory than this.
void BeginToHelp(uint64_t mostMemory);
// The next piece of the answer.
bool Answer(const void* bytes, size_t size);
