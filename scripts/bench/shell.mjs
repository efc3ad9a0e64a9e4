/*
 * Measures the frame around the pages: loading the window, signing in and changing between pages.
 * One sign-in is done outside the measurements to settle the working folder. Two pages are then
 * opened in advance, and the others stay untouched so that they can be timed on first opening. The
 * bare versions take a change of one paragraph, a login request and an empty document in their
 * place.
 */
import { readFileSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { startService } from '../../service/service.ts';
import { launchProgram } from '../../tests/program/launch.ts';

const pages = 'dist/pages';

/** Signing in and moving about in the running program. Bare is what the browser and the service take by themselves. */
export async function prepare() {
  console.log(`\nscripts that the sign-in view waits for: ${Math.round(firstScripts() / 1000)} kB`);
  const service = await startService({ samples: 'service/samples' });
  const { page, closeWindow } = await launchProgram({ service, entry: 'dist/host/chromium.js' });
  const navigation = page.locator('nav');
  // Noted at the start, because the bare measurement of the window leaves for another document and
  // the program's own has to find its way back.
  const firstPage = page.url();

  const fillIn = async () => {
    await page.getByLabel('账号').fill('demo');
    await page.getByPlaceholder('密码').fill('pelorin');
  };
  const signIn = async () => {
    await page.getByRole('button', { name: '登录' }).press('Enter');
    await navigation.waitFor();
  };
  const signOut = async () => {
    await page.getByRole('button', { name: '设置菜单' }).click();
    await page.getByRole('menuitem', { name: '退出' }).click();
    // The form is filled in here, outside the measured time, so that the sign-in itself is only
    // the key press and the wait.
    await fillIn();
  };
  const askOnly = () =>
    page.evaluate(async () => {
      // The request goes out from within the page and carries the device id that the page has
      // stored.
      const body = JSON.stringify({
        username: 'demo',
        password: 'pelorin',
        device_id: localStorage.getItem('plrn.device.id.v1'),
      });
      const url = 'https://api.pelorin.example/account/login';
      await window.pelorin.apiRequest({ method: 'POST', url, headers: { 'content-type': 'application/json' }, body });
    });

  await fillIn();
  await signIn();
  await page.getByRole('button', { name: '使用当前路径' }).click();

  /** Presses an entry and waits for the picture that shows its page. */
  const open = (entry) =>
    page.evaluate(async (title) => {
      document.querySelector(`nav [title="${title}"]`).click();
      // The frame callback runs before the browser draws, and the timeout within it after that, so
      // the time includes the drawing.
      await new Promise((shown) => requestAnimationFrame(() => setTimeout(shown)));
    }, entry);
  const changePicture = () =>
    page.evaluate(async () => {
      // A new paragraph is about the smallest change that still gives the browser something to
      // draw.
      document.body.append(document.createElement('p'));
      await new Promise((shown) => requestAnimationFrame(() => setTimeout(shown)));
      document.body.lastElementChild.remove();
    });

  const entries = await navigation.getByRole('button').allTextContents();
  // The first two entries leave the list and are opened below. Measuring an open page turns this
  // pair around in place, so its runs alternate between them. Measuring a first opening takes an
  // entry off the remaining list, so it can run only as often as entries are left.
  const kept = entries.splice(0, 2);
  for (const entry of kept) await open(entry);

  return {
    measurements: [
      { name: 'another page, open already', own: () => open(kept.reverse()[0]), bare: changePicture },
      { name: 'a page for the first time', own: () => open(entries.shift()), bare: changePicture },
      { name: 'sign-in until the workspace', before: signOut, own: signIn, bare: askOnly },
      {
        name: 'the window until the sign-in view',
        own: async () => {
          await page.goto(firstPage);
          await page.getByLabel('账号').waitFor();
        },
        bare: async (folder) => {
          const empty = path.join(folder, 'empty.html');
          // The document is written anew in the folder of the run, and this small write counts in
          // the bare time.
          writeFileSync(empty, '<!doctype html>');
          await page.goto(pathToFileURL(empty).href);
        },
      },
    ],
    async cleanUp() {
      await closeWindow();
      await service.stop();
    },
  };
}

/** All that the page names, so also what its first script imports. */
function firstScripts() {
  // Takes every quoted name ending in .js, whether a script tag or a preload link holds it. The
  // names are looked up under the pages folder, so "./a.js" becomes dist/pages/a.js, and their
  // sizes on disk are added up.
  const names = readFileSync(path.join(pages, 'index.html'), 'utf8').matchAll(/"([^"]+\.js)"/g);
  return [...names].reduce((sum, [, name]) => sum + statSync(path.join(pages, name)).size, 0);
}
