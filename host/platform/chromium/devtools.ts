import type { ChildProcess } from 'node:child_process';
import { EventEmitter } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import type { CDPSession } from 'playwright';

/** A conversation with the browser or with one of its pages. Playwright's types know the whole protocol. */
export type Session = Pick<CDPSession, 'send' | 'on'>;

interface Message {
  id?: number;
  sessionId?: string;
  method: string;
  params: { sessionId?: string };
  result?: unknown;
  error?: { message: string };
}

interface Pending {
  method: string;
  resolve: (result: unknown) => void;
  reject: (error: Error) => void;
}

/**
 * The browser's debugging pipe: the child's fourth descriptor is written, the fifth read, and every message ends in a
 * NUL byte. The browser ends by itself when the pipe breaks, so none stays behind when the host is killed.
 */
export class DevTools {
  readonly browser = this.session('');
  readonly #output: Writable;
  readonly #listeners = new Map<string, EventEmitter>();
  readonly #pending = new Map<number, Pending>();
  #lastId = 0;
  #started: Buffer[] = [];
  #closed = false;

  constructor(browser: ChildProcess) {
    this.#output = browser.stdio[3] as Writable;
    const input = browser.stdio[4] as Readable;
    input.on('data', (chunk: Buffer) => this.#read(chunk));
    // A broken pipe shows as the end of the process.
    input.on('error', () => {});
    this.#output.on('error', () => {});
    browser.once('exit', () => this.#close());
    browser.once('error', () => this.#close());
  }

  /** The session of an attached page or worker; '' is the browser's own. */
  session(id: string): Session {
    const send = (method: string, params: object = {}) => this.#send(id, method, params);
    const on = (event: string, listener: (params: unknown) => void) => {
      const listeners = this.#listeners.get(id) ?? new EventEmitter().setMaxListeners(0);
      this.#listeners.set(id, listeners);
      listeners.on(event, listener);
    };
    return { send, on } as unknown as Session;
  }

  #send(sessionId: string, method: string, params: object): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (this.#closed) return reject(new Error(`${method}: the browser has ended`));
      const id = ++this.#lastId;
      this.#pending.set(id, { method, resolve, reject });
      this.#output.write(`${JSON.stringify({ id, method, params, ...(sessionId && { sessionId }) })}\0`);
    });
  }

  #read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      const message = Buffer.concat([...this.#started, chunk.subarray(start, end)]).toString('utf8');
      this.#started = [];
      start = end + 1;
      this.#receive(JSON.parse(message));
    }
    if (start < chunk.length) this.#started.push(chunk.subarray(start));
  }

  #receive({ id, sessionId = '', method, params, result, error }: Message): void {
    if (id === undefined) {
      this.#listeners.get(sessionId)?.emit(method, params);
      if (method === 'Target.detachedFromTarget') this.#listeners.delete(params.sessionId ?? '');
      return;
    }
    const pending = this.#pending.get(id);
    this.#pending.delete(id);
    if (error) pending?.reject(new Error(`${pending.method}: ${error.message}`));
    else pending?.resolve(result);
  }

  #close(): void {
    this.#closed = true;
    for (const { method, reject } of this.#pending.values()) reject(new Error(`${method}: the browser has ended`));
    this.#pending.clear();
  }
}
