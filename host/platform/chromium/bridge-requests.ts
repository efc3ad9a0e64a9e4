import { EventEmitter, once } from 'node:events';
import type { Caller } from '../platform.ts';
import type { Session } from './devtools.ts';
import { type CallReply, introduction, type PageRequest } from './host-messages.ts';
import type { InterceptedRequest } from './intercept-requests.ts';
import type { MainPage } from './main-page.ts';
import { pack, unpack } from './message-codec.ts';

export type Answer = (caller: Caller, ...args: unknown[]) => unknown;

/** The debugging pipe takes about 100 MB at once. */
const pieceSize = 32 * 1024 * 1024;

/** The host's end of the bridge; the page's end is `page/host-link.ts`. */
export class BridgeRequests {
  readonly #page: MainPage;
  readonly #answers: ReadonlyMap<string, Answer>;
  readonly #press: (accelerator: string) => void;
  /** Frame names by the name that a document gave itself. */
  readonly #documents = new Map<string, string>();
  readonly #introductions = new EventEmitter();
  /** Pieces of long messages, by call. */
  readonly #received = new Map<string, Buffer[]>();
  readonly #replies = new Map<string, Uint8Array<ArrayBuffer>>();

  constructor(page: MainPage, answers: ReadonlyMap<string, Answer>, press: (accelerator: string) => void) {
    this.#page = page;
    this.#answers = answers;
    this.#press = press;
  }

  /**
   * A request may overtake the news that its document is there, or arrive after the next one has come. Introductions keep
   * their place among the page's events, so each request is known to come from the document that made it.
   */
  async followDocuments(session: Session): Promise<void> {
    session.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name !== introduction) return;
      for (const pieces of [this.#received, this.#replies]) {
        for (const call of pieces.keys()) if (!call.startsWith(payload)) pieces.delete(call);
      }
      this.#documents.set(payload, this.#page.mainFrame());
      this.#introductions.emit(payload);
    });
    await Promise.all([session.send('Runtime.enable'), session.send('Runtime.addBinding', { name: introduction })]);
  }

  async reply({ address, body }: InterceptedRequest): Promise<Response> {
    const [document = '', number, step] = new URL(address).pathname.slice(1).split('/');
    const call = `${document}/${number}`;
    if (step !== 'rest') {
      const pieces = [...(this.#received.get(call) ?? []), Buffer.from(body.toString('latin1'), 'base64')];
      this.#received.set(call, pieces);
      if (step === 'part') return pageMayRead(null, 200);
      this.#received.delete(call);
      const request = unpack(Buffer.concat(pieces)) as PageRequest;
      this.#replies.set(call, pack(await this.#answer(request, await this.#frameOf(document))));
    }
    return this.#nextPiece(call);
  }

  #nextPiece(call: string): Response {
    const reply = this.#replies.get(call) ?? new Uint8Array();
    this.#replies.delete(call);
    if (reply.length <= pieceSize) return pageMayRead(reply, 200);
    this.#replies.set(call, reply.subarray(pieceSize));
    return pageMayRead(reply.subarray(0, pieceSize), 206);
  }

  async #frameOf(document: string): Promise<string> {
    if (!this.#documents.has(document)) await once(this.#introductions, document);
    return this.#documents.get(document) ?? '';
  }

  async #answer(request: PageRequest, frame: string): Promise<unknown> {
    if (request.kind === 'call') return this.#call(request.channel, { page: this.#page, frame }, request.args);
    if (frame !== this.#page.mainFrame()) return [];
    if (request.kind === 'events') return this.#page.events.next();
    this.#press(request.key);
  }

  async #call(channel: string, caller: Caller, args: unknown[]): Promise<CallReply> {
    try {
      const answer = this.#answers.get(channel);
      if (!answer) throw new Error(`No handler registered for '${channel}'`);
      return { value: await answer(caller, ...args) };
    } catch (error) {
      return { error: String(error) };
    }
  }
}

const pageMayRead = (body: Uint8Array<ArrayBuffer> | null, status: number) =>
  new Response(body, { status, headers: { 'access-control-allow-origin': '*' } });
