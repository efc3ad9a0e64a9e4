/*
 * Takes packed messages from the page's main document, runs the answer registered for a call's
 * channel or presses a menu item, and sends results back by evaluating a call of the page's
 * hearing function. Documents are told apart by their execution context, and a reply goes to the
 * context that asked, so a late one cannot reach the document that came after. Events go through
 * mainPage.send, which is set anew for each document.
 */
import type { Caller } from '../platform.ts';
import type { Browser } from './browser.ts';
import type { Deposits } from './deposits.ts';
import { depositSign, type HostMessage, hearName, longestText, type PageMessage, speakName } from './host-messages.ts';
import type { MainPage } from './main-page.ts';
import { pack, unpack } from './message-codec.ts';

export type Answer = (caller: Caller, ...args: unknown[]) => unknown;

export interface PageServices {
  deposits: Deposits;
  answers: ReadonlyMap<string, Answer>;
  /** Does what the menu item with this accelerator does. */
  press(accelerator: string): void;
}

/** A document of the main frame. Its frame's name is that of `Page.mainFrame`. */
interface PageDocument {
  context: string;
  frame: string;
}

/** The host's end of the bridge; the page's end is `page/host-link.ts`. */
export async function linkPage({ page, target }: Browser, mainPage: MainPage, services: PageServices): Promise<void> {
  const { deposits, answers, press } = services;
  const documents = new Map<number, PageDocument>();

  function send(message: HostMessage, { context }: PageDocument): void {
    const bytes = pack(message);
    // Events keep their order, so none takes the other way.
    const call = message.kind === 'event' ? undefined : message.call;
    // A reply of 65536 packed bytes still goes as text; one byte more and call 7 gets '@', the
    // deposit's name and ':7', so that the page knows which call to reject if fetching fails.
    const deposit = call !== undefined && bytes.length > longestText ? deposits.put(bytes) : undefined;
    const text = deposit ? `${depositSign}${deposit}:${call}` : Buffer.from(bytes).toString('base64');
    const expression = `${hearName}(${JSON.stringify(text)})`;
    // A document that has gone needs no answer.
    page.send('Runtime.evaluate', { expression, uniqueContextId: context }).catch(() => {
      // Nobody will fetch this message now, so it is taken out again.
      if (deposit) deposits.take(deposit);
    });
  }

  async function reply({ call, channel, args }: PageMessage & { kind: 'call' }, document: PageDocument): Promise<void> {
    try {
      const answer = answers.get(channel);
      if (!answer) throw new Error(`No handler registered for '${channel}'`);
      const value = await answer({ page: mainPage, frame: document.frame }, ...args);
      // This stays inside the try because packing throws for a value that holds a function; the
      // caller then gets a failure instead of waiting forever.
      send({ kind: 'reply', call, value }, document);
    } catch (error) {
      send({ kind: 'failure', call, error: String(error) }, document);
    }
  }

  page.on('Runtime.executionContextsCleared', () => documents.clear());
  page.on('Runtime.executionContextCreated', ({ context: { id, uniqueId, auxData } }) => {
    // Sub-frames and isolated worlds have contexts too; just the main frame's own one becomes a
    // document.
    if (auxData?.frameId !== target || !auxData.isDefault) return;
    const document = { context: uniqueId, frame: mainPage.mainFrame() };
    documents.set(id, document);
    mainPage.send = (channel, value) => send({ kind: 'event', channel, value }, document);
  });
  page.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
    const document = documents.get(executionContextId);
    // Sub-frames have the function too, but no bridge.
    if (name !== speakName || !document) return;
    const isDeposited = payload.startsWith(depositSign);
    const bytes = isDeposited ? deposits.take(payload.slice(depositSign.length)) : Buffer.from(payload, 'base64');
    if (!bytes) return;
    const message = unpack(bytes) as PageMessage;
    if (message.kind === 'call') void reply(message, document);
    else press(message.key);
  });
  // The listeners above come first, because enabling the runtime also reports the contexts that
  // exist already.
  await Promise.all([page.send('Runtime.enable'), page.send('Runtime.addBinding', { name: speakName })]);
}
