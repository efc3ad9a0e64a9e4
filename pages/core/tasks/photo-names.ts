import type { PageId } from '../base/page-id.ts';
import { pageStorage, readStoredJson, writeStoredJson } from '../base/page-storage.ts';
import { recordOrEmpty } from '../base/reply-readers.ts';
import { installationKeys } from '../base/storage-keys.ts';
import { joinWindowsPath } from './output-folders.ts';

/** Many sellers have a "1.png" of each product. */
interface PhotoOfThing {
  thing: string;
  name: string;
  /** As an earlier version has written it down. The first thing that is ordered again under such a name keeps it. */
  earlier?: string;
  /** Its name in the folder that it was ordered for. */
  ordered?: string;
}

interface Naming {
  page: PageId;
  folder: string;
  /** What is made from a photo of this name is called so there. */
  nameOnDisk: (photoName: string) => string;
  /** Names of photos from which nothing is made yet. */
  others?: readonly string[];
  /** What else has results, the first that were made first. */
  known?: readonly (PhotoOfThing & { folder: string })[];
}

/** Some sellers order a hundred products a day into one folder. What is forgotten here still lies there. */
const mostKept = 2000;
/** Longer names are cut on their way to the disk, and the number has to stay. */
const longestStem = 60;

/**
 * The names under which the results of these photos are saved. No two things share one in a folder: the second "1.png" is
 * called "1-2.png". A thing that has results there keeps its name. That is written down apart from the list of tasks, which
 * has an end, and which a closed card leaves.
 */
export function distinctPhotoNames(photos: readonly PhotoOfThing[], naming: Naming): string[] {
  const { page, folder, nameOnDisk, others = [], known = [] } = naming;
  const key = `${installationKeys.photoNames}:${page}`;
  /** Windows takes a and A for the same. */
  const pathIn = (place: string, name: string) => joinWindowsPath(place, nameOnDisk(name)).toLowerCase();
  /** By name: photos that are all called the same ask for the same ones. */
  const paths = new Map<string, string>();
  const pathOf = (name: string) => {
    const path = paths.get(name) ?? pathIn(folder, name);
    paths.set(name, path);
    return path;
  };
  const things = new Map<string, unknown>(Object.entries(recordOrEmpty(readStoredJson(pageStorage, key))));
  /** The thing of this name. Before it stands what an earlier version has called it, where the name is from then. */
  const marksOf = (name: string) => [things.get(pathOf(name)) ?? []].flat();
  const isKnown = (mark?: string) => [...things.values()].flat().includes(mark);
  for (const photo of known) {
    const path = pathIn(photo.folder, photo.name);
    if (!things.has(path)) things.set(path, photo.thing);
  }
  const real = new Set([...photos.map(({ name }) => name), ...others].map((name) => pathOf(name)));

  const names = photos.map(({ thing, name, earlier, ordered = name }) => {
    const stem = nameOnDisk(name)
      .slice(0, longestStem)
      .replace(/[\ud800-\udbff]$/, '');
    const ending = /\.[^.]*$/.exec(name)?.[0] ?? '';
    const numbered = Array.from({ length: things.size + real.size }, (_, place) => `${stem}-${place + 2}${ending}`);
    const isFree = (one: string) => !things.has(pathOf(one)) && (one === name || !real.has(pathOf(one)));
    const possible = [ordered, name, ...numbered];
    const isOwn = (one: string) => marksOf(one).includes(thing);
    const isFromEarlier = (one: string) => marksOf(one)[0] === earlier && (isOwn(one) || marksOf(one).length === 1);
    const own =
      (isKnown(earlier) && possible.find(isFromEarlier)) ||
      (isKnown(thing) && possible.find(isOwn)) ||
      possible.find(isFree) ||
      name;
    const marks = new Set([...marksOf(own), thing]);
    // The last that were used are kept longest.
    things.delete(pathOf(own));
    things.set(pathOf(own), [...marks]);
    return own;
  });
  writeStoredJson(pageStorage, key, Object.fromEntries([...things].slice(-mostKept)));
  return names;
}
