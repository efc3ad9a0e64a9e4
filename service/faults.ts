import type { AnalysisFault, Outcome, PictureSize } from './records.ts';

/** What happens to a stream of the agent's events. */
export interface EventFault {
  kind: 'events';
  /** The connection breaks after so many events. */
  cutAfter?: number;
  /** The number of an event that is never sent. */
  leaveOut?: number;
  /** Every event comes twice. */
  repeat?: boolean;
}

/** A fault on order. It strikes the next matching requests, `times` of them (once unless told otherwise). */
export type Fault = {
  /** Part of the path, such as "generation-v2/submit". */
  path?: string;
  /** Only requests that cost points, on whatever route. */
  paid?: true;
  /** HTTP method; any when absent. */
  method?: string;
  /** Only the request with this client request id (found in body or path). */
  clientRequestId?: string;
  /** Lets this many matching requests pass between two strikes: 19 strikes every 20th. */
  skip?: number;
  times?: number;
} & (
  | { kind: 'refuse'; status: number; body: Record<string, unknown> }
  | { kind: 'late'; ms: number }
  /** The request is carried out, and the connection breaks before the reply. */
  | { kind: 'drop-reply' }
  /** The request is carried out, and its reply is held back until `release` is called. */
  | { kind: 'hold-reply' }
  /** The connection breaks before anything is carried out. */
  | { kind: 'drop-request' }
  /** The request is carried out, and its reply says no, whatever the status. */
  | { kind: 'error-after'; status: number }
  | EventFault
  /** What is wrong with the answer to an order of prompts. */
  | { kind: 'analysis'; answer: AnalysisFault }
  /**
   * What becomes of the generation task that the request starts; a look-up says "accepting" for `decideMs`, and pictures
   * may come in another `size` than ordered.
   */
  | { kind: 'outcome'; outcome: Outcome; delayMs?: number; decideMs?: number; size?: PictureSize }
);

/** Whoever adds a route that costs points names it here. */
const paidPath = new RegExp(
  `/(?:${[
    'client/generation-v2/submit',
    'client/generation/(?:[^/]+/)?submit',
    'client/video/(?:[^/]+/)?submit',
    'client/video-script/generate',
    'client/content/generate',
    'client/ecommerce-set/(?:analyze|generate)',
    'client/digital-human/(?:(?:tts/)?tasks|scripts/(?:generate|rewrite))',
    'client/canvas/.+/run',
    'client/pose/(?:generate|(?:mannequin|depth)/confirm)',
    'client/agent/conversations/[^/]+/messages',
    'api/watermark/hidden/query',
  ].join('|')})$`,
);

interface Order {
  fault: Fault;
  left: number;
  toSkip: number;
}

export class Faults {
  private orders: Order[] = [];
  private held: (() => void)[] = [];
  private holding = new Set<Fault>();

  order(ordered: Fault): void {
    const fault = { ...ordered };
    if (fault.kind === 'hold-reply') this.holding.add(fault);
    this.orders.push({ fault, left: fault.times ?? 1, toSkip: fault.skip ?? 0 });
  }

  list(): { fault: Fault; left: number }[] {
    return this.orders.map(({ fault, left }) => ({ fault, left }));
  }

  clear(): void {
    this.orders = [];
    this.release();
  }

  /** Lets all held replies go, also those that were ordered to be held and haven't come yet. */
  release(): void {
    this.holding.clear();
    for (const go of this.held.splice(0)) go();
  }

  /** Asked once the reply is ready: its order may have been let go while the request was under way. */
  async hold(fault: Fault): Promise<void> {
    if (this.holding.has(fault)) await new Promise<void>((go) => this.held.push(go));
  }

  /** The faults that strike this request; each counts as used. */
  strike(request: { path: string; method: string; text: string }): Fault[] {
    const struck: Fault[] = [];
    for (const order of this.orders) {
      const { fault } = order;
      if (fault.path && !request.path.includes(fault.path)) continue;
      if (fault.paid && !(request.method === 'POST' && paidPath.test(request.path))) continue;
      if (fault.method && fault.method !== request.method) continue;
      if (fault.clientRequestId && !`${request.path}\n${request.text}`.includes(fault.clientRequestId)) continue;
      if (order.toSkip > 0) {
        order.toSkip--;
        continue;
      }
      order.toSkip = fault.skip ?? 0;
      order.left--;
      struck.push(fault);
    }
    this.orders = this.orders.filter((order) => order.left > 0);
    return struck;
  }
}
