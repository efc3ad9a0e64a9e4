import { hostEvents } from '../../bridge/events.ts';
import type { HostEvent } from '../../bridge/operation.ts';
import type { MainWindow, Platform } from '../platform/platform.ts';

const scheme = 'plrn';

export function registerProtocolClient(platform: Pick<Platform, 'registerLinkScheme'>): void {
  platform.registerLinkScheme(scheme);
}

/** The first of the command-line arguments that is a link to this program, else ''. */
export function protocolUrlFromArgv(argv: readonly string[]): string {
  return argv.find((argument) => argument.startsWith(`${scheme}://`)) ?? '';
}

export function registerSuccessFromUrl(link: string): { phone: string } | undefined {
  const url = linkTo(link, 'account');
  if (url?.pathname !== '/register-success') return;
  const phone = query(url, 'phone');
  return phone ? { phone } : undefined;
}

export function passwordSuccessFromUrl(link: string): { scene: string; phone: string } | undefined {
  const url = linkTo(link, 'account');
  if (url?.pathname !== '/password-success') return;
  const scene = query(url, 'scene');
  return scene ? { scene, phone: query(url, 'phone') } : undefined;
}

export function navigatePageFromUrl(link: string): { page: string } | undefined {
  const url = linkTo(link, 'navigate');
  const page = url && query(url, 'page');
  return page ? { page } : undefined;
}

function linkTo(link: string, host: string): URL | undefined {
  if (!URL.canParse(link)) return;
  const url = new URL(link);
  return url.protocol === `${scheme}:` && url.host === host ? url : undefined;
}

const query = (url: URL, name: string) => (url.searchParams.get(name) ?? '').trim();

interface DeepLinks {
  /** Routes a link to the page; false when it is of no known kind. */
  handleProtocolUrl(link: string): boolean;
  /** Sends what arrived while there was no window; called whenever the main window's page has loaded. */
  sendPending(): void;
}

export function createDeepLinks(mainWindow: () => MainWindow | undefined): DeepLinks {
  const registerSuccess = linkEvent(registerSuccessFromUrl, hostEvents.onRegisterSuccess, mainWindow);
  const passwordSuccess = linkEvent(passwordSuccessFromUrl, hostEvents.onPasswordSuccess, mainWindow);
  const navigatePage = linkEvent(navigatePageFromUrl, hostEvents.onNavigatePage, mainWindow);

  return {
    handleProtocolUrl(link) {
      if (registerSuccess.deliver(link) || passwordSuccess.deliver(link)) return true;
      if (!navigatePage.deliver(link)) return false;
      mainWindow()?.reveal();
      return true;
    },
    sendPending() {
      for (const event of [registerSuccess, passwordSuccess, navigatePage]) event.sendPending();
    },
  };
}

/** The event that one kind of link raises in the page. It waits while there is no window; only the latest counts. */
function linkEvent<Payload>(
  read: (link: string) => Payload | undefined,
  event: HostEvent<Payload>,
  mainWindow: () => MainWindow | undefined,
) {
  let pending: Payload | undefined;

  const sendPending = () => {
    const page = mainWindow()?.page;
    if (!pending || !page || page.isDestroyed()) return;
    const payload = pending;
    pending = undefined;
    page.send(event.channel, payload);
  };

  const deliver = (link: string) => {
    const payload = read(link);
    if (!payload) return false;
    pending = payload;
    sendPending();
    return true;
  };

  return { deliver, sendPending };
}
