import type { Caller, MainWindow, Page } from '../platform/platform.ts';

/** The main window, and the rule on who may use the bridge: its page's main frame while that shows the start page. */
interface MainClient {
  /** None before the window is opened and after it was closed. */
  mainWindow(): MainWindow | undefined;
  /** `revoke` takes the account from the page as soon as it may no longer be the one that signed in. */
  registerPlatformMainWindow(window: MainWindow, revoke: (page: Page) => void): void;
  isTrustedPlatformMainSender(page: Page): boolean;
  isTrustedPlatformMainEvent(caller: Caller): boolean;
}

export function createMainClient(expectedDocument: string): MainClient {
  let current: MainWindow | undefined;

  const showsStartPage = (page: Page) =>
    page === current?.page &&
    !page.isDestroyed() &&
    documentAddress(page.address()) === documentAddress(expectedDocument);

  return {
    mainWindow: () => current,

    registerPlatformMainWindow(window, revoke) {
      current = window;
      for (const event of ['navigate', 'destroyed', 'gone'] as const) window.page.on(event, () => revoke(window.page));
      window.onClosed(() => {
        revoke(window.page);
        if (current === window) current = undefined;
      });
    },

    isTrustedPlatformMainSender: (page) => holds(() => showsStartPage(page)),
    isTrustedPlatformMainEvent: ({ page, frame }) => holds(() => showsStartPage(page) && frame === page.mainFrame()),
  };
}

/** A page may go away while it is being looked at: an error is a refusal. */
function holds(test: () => boolean): boolean {
  try {
    return test();
  } catch {
    return false;
  }
}

/** Without the fragment. Chromium writes the letter of a Windows drive large, whatever it was given. */
function documentAddress(address: string): string {
  const url = new URL(address);
  url.hash = '';
  return url.href.replace(/(?<=^file:\/\/\/)[a-z](?=:)/, (letter) => letter.toUpperCase());
}
