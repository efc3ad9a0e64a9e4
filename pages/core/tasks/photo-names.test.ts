/*
 * Checks that different things never share a file name in one folder, and that a thing keeps its
 * name from one order to the next. Each call reads the names written down by earlier calls,
 * assigns new ones in the order of the photos and writes the result back. The order of calls
 * within a test therefore matters, and each test starts with a fresh store.
 */
import { beforeEach, expect, test } from 'vitest';
import { beginAccountScope } from '../base/account-scope.ts';
import { distinctPhotoNames } from './photo-names.ts';
import { poseGarmentFileName as nameOnDisk } from './saving/save-layouts.ts';
import { pageStore } from './store/memory-storage.fixture.ts';

let storage = pageStore();
beforeEach(() => {
  storage = pageStore();
  beginAccountScope({ actor_user_id: 7 });
});

/** Each photo shows another thing, unless it is named after a colon. */
const namesOf = (photos: readonly string[], folder = 'D:\\out', others: readonly string[] = []) =>
  distinctPhotoNames(
    photos.map((photo, place) => {
      // Without a colon the thing is the photo's place, so equal names in one list still mean
      // different things.
      const [name = '', thing = `${place}`] = photo.split(':');
      return { name, thing };
    }),
    { page: 'pose_generation', folder, nameOnDisk, others },
  );

// Names that other photos bear are reserved: A.png clashes with a.png, and a-2.png belongs to the
// third photo, so it becomes A-3.png. The long names clash once cut for the disk, so the stem is
// cut to 60 characters to leave room for -2.
test.each<[photos: string[], names: string[], others?: string[]]>([
  [
    ['1.png', '1.jpg', '1'],
    ['1.png', '1-2.jpg', '1-3'],
  ],
  [
    ['a.png', 'A.png', 'a-2.png'],
    ['a.png', 'A-3.png', 'a-2.png'],
  ],
  [['1.png', '1.png'], ['1.png', '1-3.png'], ['1-2.png']],
  [
    ['1.5L.png', '1.png', '1.5L.png'],
    ['1.5L.png', '1.png', '1.5L-2.png'],
  ],
  [
    ['.png', '.png'],
    ['.png', '服装-2.png'],
  ],
  [
    ['1.png:a', '1.png:b', '1.png:a'],
    ['1.png', '1-2.png', '1.png'],
  ],
  [
    [`${'长'.repeat(80)}a.png`, `${'长'.repeat(80)}b.png`],
    [`${'长'.repeat(80)}a.png`, `${'长'.repeat(60)}-2.png`],
  ],
])('photos %j are saved as %j', (photos, names, others) => {
  expect(namesOf(photos, 'D:\\out', others)).toEqual(names);
});

test('a thing keeps its name in its folder, until its photo is renamed; a full store keeps nobody from ordering', () => {
  namesOf(['1.png:a', '1.png:b']);
  // Case and the closing backslash don't make another folder. Thing a still holds 1.png there
  // although its photo is renamed, so c gets number 3.
  expect(namesOf(['1.png:c', '1.png:b', '红裙.png:a'], 'd:\\OUT\\')).toEqual(['1-3.png', '1-2.png', '红裙.png']);
  expect(namesOf(['1.png:b'], 'D:\\other')).toEqual(['1.png']);
  storage.room = 0;
  // Within one call the names are told apart in memory, so e avoids 1-4.png even though nothing
  // can be stored.
  expect(namesOf(['1.png:d', '1.png:e'])).toEqual(['1-4.png', '1-5.png']);
  // Nothing has been written down, and its files come under the name that it was ordered with.
  const ordered = { thing: 'e', name: '1.png', ordered: '1-5.png' };
  expect(distinctPhotoNames([ordered], { page: 'batch', folder: 'D:\\out', nameOnDisk })).toEqual(['1-5.png']);
});

test('a name isn’t free again after a week of large batches', () => {
  namesOf(['1.png:a']);
  // These are 700 further names, well below the 2000 that are kept, so the oldest entry survives.
  for (let day = 1; day <= 7; day += 1)
    namesOf(Array.from({ length: 100 }, (_, place) => `${day}款${place}.png:${day}-${place}`));
  expect(namesOf(['1.png:b', '1.png:a'])).toEqual(['1-2.png', '1.png']);
});

test('folders belong to the computer: there another account finds the names taken, too', () => {
  namesOf(['1.png:a']);
  beginAccountScope({ actor_user_id: 8 });
  expect(namesOf(['1.png:b', '1.png:a'])).toEqual(['1-2.png', '1.png']);
});
