import { EventEmitter } from 'node:events';
import type { WebContents, WebFrameMain } from 'electron';
import type { Page, PageEvent } from '../platform.ts';

const pages = new WeakMap<WebContents, Page>();

/** Each document has a frame of its own; one that has gone has no name. */
export const frameName = (frame: WebFrameMain | null) => (frame ? `${frame.processId}:${frame.frameToken}` : '');

/** The same page for the same contents, so that callers can be compared with the main window's page. */
export function pageOf(contents: WebContents): Page {
  const page = pages.get(contents) ?? createPage(contents);
  pages.set(contents, page);
  return page;
}

function createPage(contents: WebContents): Page {
  const listeners = new EventEmitter().setMaxListeners(0);
  const emit = (event: PageEvent, reason = '', address = '') => void listeners.emit(event, reason, address);
  contents.on('will-navigate', ({ defaultPrevented }) => {
    if (!defaultPrevented) emit('navigate');
  });
  contents.on('did-start-navigation', () => emit('navigate'));
  contents.on('did-navigate-in-page', () => emit('navigate'));
  contents.on('did-finish-load', () => emit('loaded'));
  contents.on('did-fail-load', (_event, code, description, address, isMainFrame) => {
    if (isMainFrame) emit('load-failed', `${code}:${description}`, address);
  });
  contents.on('render-process-gone', (_event, { reason }) => emit('gone', reason));
  contents.on('unresponsive', () => emit('unresponsive'));
  contents.on('destroyed', () => emit('destroyed'));
  return {
    id: contents.id,
    isDestroyed: () => contents.isDestroyed(),
    mainFrame: () => frameName(contents.mainFrame),
    address: () => contents.mainFrame.url,
    send(channel, value) {
      // Nobody hears it in a page that has crashed, but the one that takes its place does.
      if (contents.isCrashed()) contents.once('did-finish-load', () => contents.send(channel, value));
      else contents.send(channel, value);
    },
    on: (event, listener) => void listeners.on(event, listener),
    off: (event, listener) => void listeners.off(event, listener),
  };
}
