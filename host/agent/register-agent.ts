import { agentOperations } from '../../bridge/agent.ts';
import { hostEvents } from '../../bridge/events.ts';
import { fieldsOf } from '../bridge/read-arguments.ts';
import type { Host } from '../host.ts';
import type { Page } from '../platform/platform.ts';
import { createAgentStreamBridge } from './stream-bridge.ts';

interface Sender {
  page: Page;
  /** Ends the streams of a document that the page no longer shows. */
  closeReplaced(): void;
}

export function registerAgent({ platform, settings, serve, isTrustedPage }: Host): void {
  /** Pages that have started a stream, until they end. */
  const agentStreamSenders = new Map<number, Sender>();
  const bridge = createAgentStreamBridge({
    baseUrl: settings.cloudApiBaseUrl,
    recordsKept: platform.flushPageStorage,
    emit: (pageId, event) => {
      const page = agentStreamSenders.get(pageId)?.page;
      if (page && !page.isDestroyed() && isTrustedPage(page)) page.send(hostEvents.onAgentStream.channel, event);
    },
  });

  function watch(page: Page): Sender {
    let document = page.mainFrame();
    const close = () => bridge.closeSender(page.id);
    // Frames inside the page and new fragments are reported too; they leave its document as it is.
    const closeReplaced = () => {
      if (page.mainFrame() !== document) close();
      document = page.mainFrame();
    };
    page.on('navigate', closeReplaced);
    page.on('loaded', closeReplaced);
    page.on('gone', close);
    page.on('destroyed', () => {
      close();
      agentStreamSenders.delete(page.id);
    });
    return { page, closeReplaced };
  }

  serve(agentOperations.agentStreamStart, ({ page }, request) => {
    const sender = agentStreamSenders.get(page.id) ?? watch(page);
    agentStreamSenders.set(page.id, sender);
    sender.closeReplaced();
    return bridge.start(page.id, request);
  });
  serve(agentOperations.agentStreamCancel, ({ page }, request) =>
    bridge.cancel(page.id, String(fieldsOf(request).streamId ?? '')),
  );
}
