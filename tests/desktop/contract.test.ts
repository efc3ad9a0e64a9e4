/*
 * Checks what the program expects from a platform: the bridge, the window, local addresses and the
 * program itself. Functions given to `desktop.host` run in the host process, those given to
 * `page.evaluate` in the page, so neither sees variables of this module and values must be passed
 * as arguments. Most tests share one desktop, brought back to its start page with an empty record
 * before each. Tests that crash a desktop start their own, and the test that closes the shared
 * window has to stay last.
 */
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { localPreviewUrl } from '../../host/links/local-preview.ts';
import { speakName } from '../../host/platform/chromium/host-messages.ts';
import { pack } from '../../host/platform/chromium/message-codec.ts';
import type {} from '../../pages/core/base/desktop.ts';
import { hasDesk, type RunningDesktop, startDesktop } from './start-desktop.ts';

const mebibyte = 1024 * 1024;
const file = (name: string) => path.join(import.meta.dirname, name);
const picture = localPreviewUrl(file('../../service/samples/kettle.jpg'));
const startPage = pathToFileURL(file('page/index.html')).href;

let desktop: RunningDesktop;
/** What has happened since `forget`, each thing once: desktops differ in how often they tell. */
const seen = () => desktop.host(({ seen }) => [...new Set(seen)]);
/**
 * Empties the list in place, because the host's listeners keep pushing into this same array.
 */
const forget = () => desktop.host(({ seen }) => void seen.splice(0));
const load = (address: string) => desktop.host(({ window }, to) => window.load(to), address);

beforeAll(async () => {
  desktop = await startDesktop();
});
beforeEach(async () => {
  // Even a changed hash makes the address differ, so the page is loaded afresh. Forgetting comes
  // second, to drop the events of that load as well.
  if (desktop.page.url() !== startPage) await load(startPage);
  await forget();
});

describe('the bridge', () => {
  it('is there before the first script of the page, complete and frozen, and not in sub-frames', async () => {
    const found = await desktop.page.evaluate(async () => ({
      atStart: Reflect.get(window, 'bridgeAtStart'),
      members: Object.keys(window.pelorin ?? {}).length,
      isFrozen: Object.isFrozen(window.pelorin) && Object.isFrozen(window.pelorin?.platformAccountSession),
      inFrame: Reflect.get(window, 'bridgeInFrame'),
    }));
    // The page notes the types as text, hence 'undefined' in quotes. A member added to or taken
    // from the bridge changes the 64.
    expect(found).toEqual({ atStart: 'object', members: 64, isFrozen: true, inFrame: 'undefined' });
  });

  it.runIf(hasDesk)('does not listen to sub-frames', async () => {
    const message = Buffer.from(pack({ kind: 'accelerator', key: 'CmdOrCtrl+Shift+P' })).toString('base64');
    // Speaks to the host from the sub-frame directly, with the message that would otherwise set
    // off the menu item.
    await desktop.page.frames()[1]?.evaluate(`${speakName}('${message}')`);
    // Waits for a full round trip, so that the empty record below isn't just read too early.
    await desktop.page.evaluate(() => window.pelorin?.apiRequest?.({ url: '' }));
    expect(await seen()).toEqual([]);
  });

  it('copies plain data and bytes both ways, and rejects with the text of the host', async () => {
    await desktop.host(({ platform }) => {
      // JSON can't show undefined in a list, so the host itself reports whether the second
      // argument arrived as undefined.
      platform.answer('file-urls', (_caller, list, missing) => [list, missing === undefined]);
      // The host's Buffer has to reach the page as a plain `Uint8Array`.
      platform.answer('download-binary', () => ({ bytes: Buffer.from('host') }));
      platform.answer('open-path', () => {
        throw new Error('no such file');
      });
    });
    const replies = await desktop.page.evaluate(async () => {
      const { pelorin = {} } = window;
      const call = (name: 'fileUrls' | 'downloadBinary' | 'openPath', ...args: unknown[]) =>
        (pelorin[name] as (...args: unknown[]) => Promise<unknown>)(...args);
      const { bytes } = (await call('downloadBinary')) as { bytes: unknown };
      return [
        JSON.stringify(await call('fileUrls', ['中文', null, { deep: [1.5, true] }], undefined)),
        bytes instanceof Uint8Array && new TextDecoder().decode(bytes),
        await call('openPath', 'x').catch(String),
      ];
    });
    expect(replies).toEqual([
      '[["中文",null,{"deep":[1.5,true]}],true]',
      'host',
      expect.stringContaining('no such file'),
    ]);
  });

  it('carries large byte arrays whole', async () => {
    const isSame = await desktop.page.evaluate(async (size) => {
      // Values wrap at 256, so index 37 holds 259 - 256 = 3. The changing pattern reveals bytes
      // that are shifted or swapped, which zeros would not.
      const sent = new Uint8Array(size).map((_zero, index) => index * 7);
      // The host answers `api-request` with the value it got, so the bytes travel both ways.
      const received = (await window.pelorin?.apiRequest?.({ url: '', body: sent })) as unknown as { body: Uint8Array };
      return received.body.length === size && received.body.every((value, index) => value === sent[index]);
    }, 40 * mebibyte);
    expect(isSame).toBe(true);
  });

  it('names the document that asks, also when another has taken its place', async () => {
    await desktop.host(({ platform }) => {
      // The host describes who asked: the page's id, whether it was the main frame, and the
      // frame's name.
      platform.answer('local-assets-root', ({ page, frame }) => [page.id, frame === page.mainFrame(), frame]);
    });
    const ask = () => desktop.page.evaluate(() => window.pelorin?.localAssetsRoot?.() as unknown);
    const before = await ask();
    expect(before).toEqual([expect.any(Number), true, expect.any(String)]);
    await desktop.page.reload();
    // The address and the window are the same after reloading, but the document is new, and the
    // answer must tell them apart.
    expect(await ask()).not.toEqual(before);
  });

  it('delivers events in their order until the page unsubscribes', async () => {
    await desktop.page.evaluate(() => {
      const pages: string[] = [];
      // Kept on `window`, since the listeners go on after this evaluation has ended.
      Reflect.set(window, 'received', pages);
      const stop = window.pelorin?.onNavigatePage?.(({ page }) => pages.push(page));
      window.pelorin?.onNavigatePage?.(({ page }) => {
        pages.push(`also ${page}`);
        if (page === 'b') stop?.();
      });
    });
    await desktop.host(({ window }) => {
      for (const page of ['a', 'b', 'c']) window.page.send('navigate-page', { page });
    });
    // Both listeners hear 'a' and 'b'. The second one then stops the first, so 'c' reaches only
    // the second.
    await expect
      .poll(() => desktop.page.evaluate(() => Reflect.get(window, 'received')))
      .toEqual(['a', 'also a', 'b', 'also b', 'also c']);
  });
});

describe('the window', () => {
  it('tells of navigations in every frame, and of a load that fails', async () => {
    // Changing the hash navigates without loading a new document.
    await desktop.page.evaluate(() => {
      location.hash = 'part';
    });
    await expect.poll(seen).toEqual(['navigate']);
    expect(await desktop.host(({ window }) => window.page.address())).toBe(`${startPage}#part`);

    await forget();
    // A reload inside the sub-frame has to be told as well.
    await desktop.page.evaluate(() => document.querySelector('iframe')?.contentWindow?.location.reload());
    await expect.poll(seen).toEqual(['navigate']);

    await forget();
    await expect(load(pathToFileURL(file('page/missing.html')).href)).rejects.toThrow('ERR_FILE_NOT_FOUND');
    // The reason joins the number and name of the error, as in `-6:ERR_FILE_NOT_FOUND`.
    await expect.poll(seen).toEqual(['navigate', expect.stringMatching(/^load-failed -\d+:ERR_/)]);

    await forget();
    await load(startPage);
    // Read without polling: once `load` resolves, both events must already be recorded.
    expect(await seen()).toEqual(['navigate', 'loaded']);
  });

  it('grows and shrinks in the middle of the screen, and fills it on request', async () => {
    // The third value is 0 when the margins left and right are equal. On a screen 1920 wide, an
    // outer width of 1440 at x 240 gives 480 + 1440 - 1920 = 0.
    const size = () => desktop.page.evaluate(() => [innerWidth, innerHeight, screenX * 2 + outerWidth - screen.width]);
    const large = { minWidth: 1100, minHeight: 720, width: 1440, height: 900 };
    await desktop.host(({ window }, to) => window.resize(to), large);
    await expect.poll(size).toEqual([1440, 900, 0]);
    await desktop.host(({ window }) => window.toggleMaximize());
    await expect.poll(() => desktop.page.evaluate(() => outerWidth === screen.availWidth)).toBe(true);
    // The width of 600 lies below the earlier minimum of 1100, so the new minimum has to take
    // effect together with the size. The window also has to leave its maximized state.
    await desktop.host(({ window }) => window.resize({ minWidth: 580, minHeight: 700, width: 600, height: 740 }));
    await expect.poll(size).toEqual([600, 740, 0]);
  });

  it('lets its page write to the clipboard and fill the screen, and nothing else', async () => {
    const states = await desktop.page.evaluate(async () => {
      const names = ['clipboard-write', 'clipboard-read', 'notifications', 'geolocation', 'microphone'];
      // The cast is needed because the type of `query` doesn't accept these plain strings.
      const states = names.map(async (name) => (await navigator.permissions.query({ name } as never)).state);
      return Promise.all(states);
    });
    expect(states).toEqual(['granted', 'denied', 'denied', 'denied', 'denied']);
    // Browsers grant full screen only after a user's action, which this click provides.
    await desktop.page.locator('h1').click();
    await desktop.page.evaluate(() => document.documentElement.requestFullscreen());
    await desktop.page.evaluate(() => document.exitFullscreen());
  });

  it('refuses new windows, but for media and local files that get no way back', async () => {
    const context = desktop.page.context();
    const open = (address: string, features = 'noopener') =>
      desktop.page.evaluate(([to, how]) => void window.open(to, '_blank', how), [address, features] as const);
    const media = await desktop.page.evaluate(() => {
      // The new page reports through its title whether it has the bridge or an opener.
      const script = '<script>document.title = [typeof pelorin, opener].join()</script>';
      return URL.createObjectURL(new Blob([script], { type: 'text/html' }));
    });
    const titles = () => Promise.all(context.pages().map((page) => page.title()));

    await open('https://outside.invalid/');
    await open(startPage);
    // Without `noopener` the new page could reach back to this one, so even media is refused.
    await open(media, '');
    await open(media);
    // Of the four attempts only the last opened a window. `join` writes the null opener as
    // nothing, which leaves 'undefined,'.
    await expect.poll(titles).toEqual(['Desktop', 'undefined,']);

    await open(picture);
    const shown = () =>
      context
        .pages()
        .find((page) => page.url().includes('plrn-local'))
        ?.evaluate(() => [typeof window.pelorin, document.images.length]);
    // A picture opened by itself is shown in a document with one image, and without the bridge.
    await expect.poll(shown).toEqual(['undefined', 1]);
  });
});

describe('local addresses', () => {
  it('show pictures, and play videos from any place', async () => {
    const width = await desktop.page.evaluate(async (address) => {
      const image = new Image();
      image.src = address;
      // Rejects when the picture can't be loaded or decoded, so the width is read from a finished
      // image.
      await image.decode();
      return image.naturalWidth;
    }, picture);
    expect(width).toBeGreaterThan(100);

    const time = await desktop.page.evaluate(
      async (address) => {
        const video = document.createElement('video');
        video.src = address;
        // The position can be set reliably only once the length of the video is known.
        await new Promise((resolve) => video.addEventListener('loadedmetadata', resolve));
        video.currentTime = 8;
        await new Promise((resolve) => video.addEventListener('seeked', resolve));
        return video.currentTime;
      },
      localPreviewUrl(file('page/clip.webm')),
    );
    expect(time).toBe(8);
    // The host notes each range it is asked for, so this shows that the player requested ranges
    // and not just the whole file.
    expect(await seen()).toContainEqual(expect.stringMatching(/^bytes=0-/));
  });

  it('can be read only where the scheme allows it, in pages and in workers', async () => {
    const read = (address: string) =>
      desktop.page.evaluate(async (from) => {
        // The address is written into the text, because the worker can't see the variables of this
        // function.
        const ask = `fetch('${from}').then((reply) => reply.text(), () => 'refused')`;
        // `importScripts` may load across origins where `fetch` may not read. The script it loads
        // sets `self.served` to the method the host saw.
        const script = `importScripts('plrn-pose://runtime/a.js'); ${ask}.then((text) => postMessage([self.served, text]))`;
        const worker = new Worker(URL.createObjectURL(new Blob([script])));
        const answer = new Promise((resolve) => {
          worker.onmessage = ({ data }) => resolve(data);
          // An error in the worker becomes the answer, so the comparison fails with its text
          // instead of waiting without end.
          worker.onerror = ({ message }) => resolve(message);
        });
        return [
          await fetch(from).then(
            (reply) => reply.text(),
            () => 'refused',
          ),
          await answer,
        ];
      }, address);
    expect(await read('plrn-pose://runtime/b')).toEqual(["self.served = 'GET'", ['GET', "self.served = 'GET'"]]);
    // The worker still gets its script, hence 'GET', but neither the page nor the worker may read
    // the picture.
    expect(await read(picture)).toEqual(['refused', ['GET', 'refused']]);
  });
});

describe('the program', () => {
  it.runIf(hasDesk)('asks its user, and does what he picks from a menu', async () => {
    // Answers are used in the order of the questions: three for the file dialogs, one for the
    // buttons, and the last for the menu.
    desktop.seller.willAnswer('/a', ['/b', '/c'], '/d.png', 'Yes', 'Save');
    const answers = await desktop.host(async ({ platform, seen }) => {
      const question = { kind: 'question', title: 'Sure?', message: '', buttons: ['No', 'Yes'], cancel: 0 } as const;
      const answers = [
        await platform.pickOpen({ title: 'Folder', folder: true }),
        await platform.pickOpen({ title: 'Files', many: true }),
        await platform.pickSave({ title: 'Save' }),
        await platform.ask({ ...question, buttons: ['No', 'Yes'] }),
      ];
      platform.popupMenu([
        { label: 'Open', click: () => seen.push('open') },
        { label: 'Save', click: () => seen.push('save') },
      ]);
      return answers;
    });
    // 'Yes' is the second button, so its index 1 comes back.
    expect(answers).toEqual([['/a'], ['/b', '/c'], '/d.png', 1]);
    await expect.poll(seen).toEqual(['save']);

    const dismissed = await desktop.host(async ({ platform }) => [
      await platform.pickOpen({ title: 'Files' }),
      await platform.pickSave({ title: 'Save' }),
      await platform.ask({ kind: 'error', title: '', message: '', buttons: ['Retry', 'Stop'], cancel: 1 }),
    ]);
    // No answers are queued now, so each dialog is dismissed: no files, an empty path, and the
    // index given as `cancel`.
    expect(dismissed).toEqual([[], '', 1]);
  });

  it.runIf(hasDesk)('runs a menu item by its keys', async () => {
    // The item was registered with `CmdOrCtrl`, which is the Control key here.
    await desktop.page.keyboard.press('Control+Shift+P');
    await expect.poll(seen).toEqual(['menu item']);
  });

  it('runs once, and hears the arguments of later launches', async () => {
    // The second launch fails to get the lock and quits, while the running program is told the
    // last argument.
    await desktop.launchAgain('plrn://navigate?page=history');
    expect(await seen()).toEqual(['launch plrn://navigate?page=history']);
  });

  it('reads outside pages without a window, without the bridge and without a trace', async () => {
    const found = await desktop.host(async ({ platform, seen }, address) => {
      // The text given here becomes the user agent of the hidden page, as the result below shows.
      const page = await platform.openHiddenPage('Hidden/1');
      await page.onResponse(({ status, mimeType }) => seen.push(`${status} ${mimeType}`));
      await page.load(address);
      const found = await page.evaluate('[document.title, typeof pelorin, navigator.userAgent, localStorage.length]');
      await page.close();
      return found;
    }, startPage);
    // The start page has the bridge in the main window; loaded here it has none, and its storage
    // is empty.
    expect(found).toEqual(['Desktop', 'undefined', 'Hidden/1', 0]);
  });

  it('has page storage on the disk when it says so, whatever happens then', async () => {
    const first = await startDesktop();
    await first.page.evaluate(() => localStorage.setItem('receipt', 'sent'));
    // The crash follows at once, so only what the flush has really written can be found
    // afterwards.
    await first.host(({ platform }) => platform.flushPageStorage());
    await first.crash();
    // The same home brings back the same profile on the disk.
    const second = await startDesktop({ home: first.home });
    expect(await second.page.evaluate(() => localStorage.getItem('receipt'))).toBe('sent');
  });

  it.each(['page', 'empty window'])('tells when the %s has crashed, and can load it again', async (shown) => {
    const crashed = await startDesktop();
    // Keeps only the first word, the name of the event, since the reason of a crash may vary.
    const seen = () => crashed.host(({ seen }) => seen.map((event) => event.split(' ')[0]));
    // Going back from the start page leads to the empty document that the window had before it.
    if (shown === 'empty window') await crashed.page.goBack();
    // This address kills the page's process, so the navigation itself can't succeed and its
    // failure is expected.
    await crashed.page.goto('chrome://crash').catch(() => {});
    await expect.poll(seen).toContain('gone');
    await crashed.host(({ seen, window }) => {
      // Emptied in the same call that reloads, so a 'loaded' found later comes from this reload.
      seen.length = 0;
      window.reload();
    });
    await expect.poll(seen).toContain('loaded');
    // The reload leads to the start page even when the window was empty at the crash.
    expect(await crashed.host(({ window }) => window.page.address())).toBe(startPage);
  });

  it('ends with its window', async () => {
    // Ends the desktop that the other tests share, so a test placed after this one would find
    // none.
    expect(await desktop.closeWindow()).toBe(0);
  });
});
