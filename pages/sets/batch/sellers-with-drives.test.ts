/*
 * Sets up a batch shop for the shared trial of sellers whose drives come and go, and leaves the
 * acts and the judging to that fixture. Uploading returns the photo's text as its address, so the
 * service sees which product it is paid for. On each submission the shop notes the pages, the
 * product and the folder, which can later be compared with where files went.
 */
import { afterEach, test, vi } from 'vitest';
import { initialOutputDir } from '../../core/tasks/output-folders.ts';
import { chooseOutputDir } from '../../core/tasks/saving/move-to-folder.ts';
import { type Computer, tilesOf, trySellersWithDrives } from '../../tasks/cards/seller-with-drives.fixture.ts';
import { batchOrder, batchPages, template } from './batch-work.fixture.ts';

afterEach(() => vi.unstubAllGlobals());

/** All products have a photo of the same name, which gets another time whenever it is downloaded. */
const photoOf = (product: string, lastModified: number) =>
  new File([product], '1.png', { type: 'image/png', lastModified });

function batchShop({ random, oneOf, save, notePaid }: Computer) {
  const pages = batchPages();
  const { api: apiClient, answers, parts, pass, lines: tasks } = pages;
  const { clock } = parts;
  const businessMode = 'domestic';
  // When each sheet will be ready, by request id; an id that isn't in here counts as ready.
  const readyAt = new Map<string, number>();
  const sheetOf = (id: string) => `https://media.example/${id}.png`;
  Object.assign(parts, { save, upload: async (_client: unknown, [file]: readonly File[]) => [await file?.text()] });
  Object.assign(answers, {
    submit({ client_request_id: id, urls: [product] }: { client_request_id: string; urls: string[] }) {
      // The folder is read from the task with the request's id, so the task has to be in the list
      // before it is submitted.
      const folder = tasks().find((task) => task.id === id)?.outputDir ?? '';
      notePaid(tilesOf(sheetOf(id), 9), product ?? '', folder);
      // Up to 200 seconds, so a sheet may outlast several waits of a minute, in which folders can
      // change.
      readyAt.set(id, clock.now() + random() * 200_000);
      return { task_id: id, status: 'submitted' };
    },
    query: (id: string) =>
      clock.now() < (readyAt.get(id) ?? 0)
        ? { status: 'processing' }
        : { status: 'completed', result_urls: [sheetOf(id)] },
  });
  let program = pages.start();
  let sweep = pages.signInAnew();
  return {
    ...{ clock, apiClient, pass, tasks },
    async signIn(account: number) {
      // A new sign-in replaces both sweep and program; otherwise waiting would still look after
      // the former account's work.
      sweep = pages.signInAnew(account);
      program = pages.start();
    },
    order() {
      const productFiles = ['裙', '裤子', '帆布鞋'].filter(() => random() < 0.5).map((what) => photoOf(what, random()));
      const outputDir = initialOutputDir('batch', businessMode) || 'D:\\红裙';
      const settings = { outputDir, imageModel: oneOf('image_gpt', 'image_nanoBanana2') } as const;
      const templates = oneOf([], [template('影棚')]);
      // An order without products is not sent, as it would only be refused.
      if (productFiles.length > 0)
        void program.run(batchOrder([], { settings, templates, materials: { productFiles } }));
    },
    choose: (folder: string) => chooseOutputDir('batch', folder, { apiClient, businessMode }),
    async wait() {
      void sweep.sweep();
      void program.lookAfter();
      await pass(60_000);
    },
    // Cuts off the file name and keeps the folder: D:\红裙\1\a.png gives D:\红裙\1.
    nameOf: (path: string) => path.slice(0, path.lastIndexOf('\\')),
  };
}

test('each page comes into a folder that is its product’s alone, whatever becomes of the drives', () =>
  trySellersWithDrives(batchShop));
