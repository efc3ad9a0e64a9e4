/** Typing without a longer pause is undone at once. */
const longestPauseMs = 500;
const longestPast = 200;

/**
 * What the prompt was before each change. The browser's own undo knows only what was typed, and loses its place when
 * the text is set anew.
 */
export class PromptHistory {
  #past: string[] = [];
  #future: string[] = [];
  #typedAt = Number.NEGATIVE_INFINITY;

  /** Called with the text before a change; `typedAt` only for typing. */
  keep(before: string, typedAt?: number): void {
    const goesOn = typedAt !== undefined && typedAt - this.#typedAt < longestPauseMs;
    if (!goesOn) this.#past = [...this.#past.slice(1 - longestPast), before];
    this.#typedAt = typedAt ?? Number.NEGATIVE_INFINITY;
    this.#future = [];
  }

  undo(present: string): string | undefined {
    return this.#step(this.#past, this.#future, present);
  }

  redo(present: string): string | undefined {
    return this.#step(this.#future, this.#past, present);
  }

  /** Keeps the names of images right in all texts. */
  rewrite(change: (prompt: string) => string): void {
    this.#past = this.#past.map(change);
    this.#future = this.#future.map(change);
  }

  #step(from: string[], to: string[], present: string): string | undefined {
    this.#typedAt = Number.NEGATIVE_INFINITY;
    const text = from.pop();
    if (text !== undefined) to.push(present);
    return text;
  }
}

/** Behind the last character in which the new text differs. */
export function endOfChange(old: string, text: string): number {
  const shorter = Math.min(old.length, text.length);
  let head = 0;
  while (head < shorter && old[head] === text[head]) head += 1;
  let tail = 0;
  while (tail < shorter && old.at(-1 - tail) === text.at(-1 - tail)) tail += 1;
  return Math.max(head, text.length - tail);
}
