import { randomUUID } from 'node:crypto';

/** Large messages on their way between page and host. Each lies here under a name until it is taken. */
export class Deposits {
  readonly #messages = new Map<string, Uint8Array>();

  put(message: Uint8Array): string {
    const name = randomUUID();
    this.#messages.set(name, message);
    return name;
  }

  take(name: string): Uint8Array | undefined {
    const message = this.#messages.get(name);
    this.#messages.delete(name);
    return message;
  }
}
