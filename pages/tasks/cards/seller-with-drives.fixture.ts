import { expect, vi } from 'vitest';
import type { SaveImagesReply, SaveImagesRequest, SaveItemResult } from '../../../bridge/images.ts';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { isHttpUrl } from '../../core/base/http-url.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import type { Clock } from '../../core/tasks/clock.ts';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import { die } from '../../core/tasks/older-requests/unlucky-seller.fixture.ts';
import { type ResultsToSave, type SaveOutcome, saveResultsForPreview } from '../../core/tasks/saving/save-results.ts';
import { failureOf, fullDisk, noDownload, noFolder, previewOf } from '../../core/tasks/saving/saving-host.fixture.ts';
import { memoryStorage } from '../../core/tasks/store/memory-storage.fixture.ts';
import { isTaskRunning, isUnsaved } from '../../core/tasks/store/task-records.ts';
import { type OnResave, resaveResults } from './resave-results.ts';

/** What a page has of the computer, and tells of its orders. */
export interface Computer {
  random: () => number;
  oneOf: <Value>(...values: readonly Value[]) => Value;
  save: (results: ResultsToSave) => Promise<SaveOutcome>;
  /** The service has taken an order: its pictures, whose they are, and the folder that the page showed. */
  notePaid: (pictures: readonly string[], thing: string, folder: string) => void;
}

interface Shop {
  clock: Clock;
  apiClient: ApiClient;
  pass: (ms: number) => Promise<void>;
  /** The program starts anew. */
  signIn: (account: number) => Promise<void>;
  order: () => unknown;
  choose: (folder: string) => void;
  /** A minute in which the program goes on with what is open. */
  wait: () => Promise<void>;
  tasks: () => readonly StoredGenerationTask[];
  onResave?: OnResave;
  /** Where a page saves its pictures itself: the seller presses for one of them. */
  resave?: (task: StoredGenerationTask) => Promise<unknown>;
  /** The part of a path that belongs to one thing alone. */
  nameOf: (path: string) => string;
}

const folders = ['D:\\红裙', 'D:\\蓝裤', 'E:\\上架'] as const;
const accounts = [7, 8] as const;
const driveOf = (folder: string) => folder.slice(0, 2);

/** What the host cuts of a sheet. */
export const tilesOf = (sheet: string, count: number) =>
  Array.from({ length: count }, (_, place) => `plrn-local://tile/${place}/${sheet}`);

/**
 * Sells under two accounts with two drives that come and go or are full, a bad line and slow disks, and chooses one folder
 * after the other. In the end each picture is there, under a name that no other thing has had, and in the folder that it was
 * ordered for, unless that has failed, and no record stays open.
 */
async function sell(seed: number, open: (computer: Computer) => Shop): Promise<number> {
  const random = numbersOf(seed);
  const oneOf = <Value>(...values: readonly Value[]) => values[Math.floor(random() * values.length)] as Value;
  const slowness = oneOf(0, 30_000, 200_000);
  const gone = new Set<string>();
  /** What was ordered for these may lie elsewhere. */
  const everFailed = new Set<string>();
  let isFull = false;
  let starts = 0;
  let lossOfLine = 0;
  /** By path, as Windows compares them. */
  const files = new Map<string, string>();
  /** By picture: wherever it has lain. */
  const places = new Map<string, Set<string>>();
  const paid = new Map<string, { thing: string; folder: string }>();

  function refusalOf(image: string, folder: string): string {
    if (gone.has(driveOf(folder))) return noFolder;
    if (isFull) return fullDisk;
    return isHttpUrl(image) && random() < lossOfLine ? noDownload : '';
  }

  /** Under the first free name. */
  function write(picture: string, pathSoFar: string, onlyOnce = false): string {
    for (let suffix = 0; ; suffix += 1) {
      const path = `${pathSoFar}${suffix ? `_${suffix}` : ''}.png`;
      const there = files.get(path.toLowerCase());
      if (there !== undefined && !(onlyOnce && there === picture)) continue;
      files.set(path.toLowerCase(), picture);
      places.set(picture, (places.get(picture) ?? new Set()).add(path));
      return path;
    }
  }

  async function saveGeneratedImages(request: SaveImagesRequest): Promise<SaveImagesReply> {
    const { images = [], outputDir = '', subDirs = [], imageBaseNames, baseName, stamp, onlyOnce } = request;
    const startBefore = starts;
    await shop.clock.pause(random() * slowness);
    // The program has died meanwhile.
    if (startBefore !== starts) return new Promise(() => {});
    const results = images.map((image, index): SaveItemResult => {
      const path = image.startsWith(previewOf('')) ? image.slice(previewOf('').length) : '';
      const picture = path ? files.get(path.toLowerCase()) : image;
      const error = refusalOf(image, outputDir) || (picture ? '' : '文件不存在');
      if (error || !picture) return { index, ok: false, path: '', error, ...failureOf(error) };
      const name = imageBaseNames?.[index] ?? [baseName, stamp, index + 1].filter(Boolean).join('_');
      return { index, ok: true, path: write(picture, [outputDir, ...subDirs, name].join('\\'), onlyOnce), error };
    });
    const failures = results.flatMap(({ error }) => error || []);
    const savedPaths = results.map(({ path }) => path);
    const savedCount = results.length - failures.length;
    return { savedPaths, results, failures, savedCount, expectedCount: images.length };
  }
  const host = {
    saveGeneratedImages,
    fileUrls: async (paths: string[]) => paths.map(previewOf),
    sliceGeneratedImage: async ({ url = '', displayOutputCount = 1 }) => ({
      ok: random() >= lossOfLine,
      previewUrls: tilesOf(url, displayOutputCount),
    }),
    downloadBinary: async () => ({ ok: false }),
  };

  const shop = open({
    random,
    oneOf,
    save: (results) => saveResultsForPreview(results, host),
    notePaid(pictures, thing, folder) {
      for (const picture of pictures) paid.set(picture, { thing, folder });
    },
  });
  let chosen: string = folders[0];
  vi.stubGlobal('sessionStorage', memoryStorage());
  vi.stubGlobal('window', { pelorin: { ...host, selectDirectory: async () => chosen }, dispatchEvent() {} });

  function saveAgain(): void {
    const unsaved = shop.tasks().filter(isUnsaved);
    if (unsaved.length === 0) return;
    const task = oneOf(...unsaved);
    chosen = oneOf(...folders);
    everFailed.add(driveOf(task.outputDir ?? ''));
    const { resave = () => resaveResults(task, task.resultImages ?? [], shop) } = shop;
    const press = () => resave(task).catch(() => undefined);
    void press();
    if (random() < 0.5) void press();
  }
  async function start(account: number): Promise<void> {
    starts += 1;
    await die();
    await shop.signIn(account);
  }
  const choose = () => shop.choose(oneOf(...folders));
  const acts = {
    order: shop.order,
    'order more': shop.order,
    'order once more': shop.order,
    'choose a folder': choose,
    'choose another': choose,
    'pull out a drive'() {
      const drive = driveOf(oneOf(...folders));
      for (const drives of [gone, everFailed]) drives.add(drive);
    },
    'put the drives back': () => gone.clear(),
    'fill or clear the disks'() {
      isFull = !isFull;
      for (const folder of folders) everFailed.add(driveOf(folder));
    },
    'get a bad line, or a good one'() {
      lossOfLine = oneOf(0, 0.5, 1);
    },
    'move all pictures away': () => files.clear(),
    'save again': saveAgain,
    'start anew': () => start(oneOf(...accounts)),
    wait: () => shop.pass(random() * 60_000),
    async 'wait long'() {
      for (let minute = 0; minute < 5; minute += 1) await shop.wait();
    },
  };
  const story = [`seller ${seed}`];
  await start(accounts[0]);
  while (story.length < 40) {
    const [what, act] = oneOf(...Object.entries(acts));
    story.push(what);
    await act();
    await shop.pass(1);
  }

  // Nothing goes wrong any longer.
  gone.clear();
  isFull = false;
  lossOfLine = 0;
  const isOpen = (task: StoredGenerationTask) => isTaskRunning(task) || isUnsaved(task);
  for (const account of accounts) {
    await start(account);
    for (let minute = 0; minute < 100 && shop.tasks().some(isOpen); minute += 1) await shop.wait();
    expect(shop.tasks().filter(isOpen), story.join('\n')).toEqual([]);
  }

  /** By name: whose it was first. */
  const owners = new Map<string, string>();
  const wrong = [...paid].filter(([picture, { thing, folder }]) => {
    const paths = [...(places.get(picture) ?? [])];
    const names = paths.map(shop.nameOf);
    for (const name of names) if (!owners.has(name)) owners.set(name, thing);
    const isOwn = names.every((name) => owners.get(name) === thing);
    const isInPlace = everFailed.has(driveOf(folder)) || paths.every((path) => path.startsWith(folder));
    // A drive may come back while its pictures are on their way into another folder. In none they lie twice.
    const isOnce = paths.length > 0 && new Set(names).size === paths.length;
    return !(isOnce && isOwn && isInPlace);
  });
  const faults = wrong.map(([picture, order]) => ({ picture, ...order, places: [...(places.get(picture) ?? [])] }));
  expect(faults, story.join('\n')).toEqual([]);
  return paid.size;
}

export async function trySellersWithDrives(open: (computer: Computer) => Shop, sellers = 30): Promise<void> {
  let pictures = 0;
  for (let seed = 1; seed <= sellers; seed += 1) pictures += await sell(seed, open);
  expect(pictures).toBeGreaterThan(sellers);
}
