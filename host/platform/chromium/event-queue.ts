import type { HostEvents } from './host-messages.ts';

/** Events on their way to the page, which keeps one request open for them. */
export class EventQueue {
  #queued: HostEvents = [];
  #deliver: ((events: HostEvents) => void) | undefined;

  push(channel: string, value: unknown): void {
    this.#queued.push([channel, value]);
    this.#flush();
  }

  /** Resolves to the next events, in the order in which they were sent. */
  next(): Promise<HostEvents> {
    this.#deliver?.([]);
    return new Promise((resolve) => {
      this.#deliver = resolve;
      this.#flush();
    });
  }

  /** A new document has not asked for what was sent to the one before. */
  clear(): void {
    this.#queued = [];
  }

  #flush(): void {
    if (!this.#deliver || this.#queued.length === 0) return;
    this.#deliver(this.#queued.splice(0));
    this.#deliver = undefined;
  }
}
