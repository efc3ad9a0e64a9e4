/*
 * Orders on the saving pages, chooses another folder at various moments and checks on which drive
 * the pictures end up. A table of moments is crossed with the page variants, and exceptions by
 * page change the expected drive or drop the case. The tests steer the run through `shop`: they
 * set refusals and held promises there before the step that needs them, and read charges, made
 * pictures and written files back from it. A second test takes the line down and checks that
 * unfinished tasks keep the folder they were ordered with.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { PageId } from '../../core/base/page-id.ts';
import { noFolder } from '../../core/tasks/saving/saving-host.fixture.ts';
import { loadGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { imageOrderPages, savingPages } from './order-pages.fixture.ts';
import { open, quit, shop } from './shop.fixture.tsx';

/**
 * Two characters long, because the checks compare it with the first two characters of a path.
 */
type Drive = 'D:' | 'E:' | 'F:';

interface Situation {
  /** The seller chooses in the middle of this. */
  during?: 'uploading' | 'drawing' | 'saving';
  /** Drives on which nothing can be saved. */
  gone?: readonly Drive[];
  /** Where all pictures of the press lie in the end. */
  lie: Drive;
}

/** When the seller chooses E: in place of D:, and then perhaps F: as well. */
const situations = {
  'before the press': { lie: 'E:' },
  'in mid-upload': { during: 'uploading', lie: 'D:' },
  'in mid-upload, and the old one is gone': { during: 'uploading', gone: ['D:'], lie: 'E:' },
  'while they are made': { during: 'drawing', lie: 'D:' },
  'while they are made, and the old one is gone': { during: 'drawing', gone: ['D:'], lie: 'E:' },
  'after they could not be saved': { gone: ['D:'], lie: 'E:' },
  'after a restart': { gone: ['D:'], lie: 'E:' },
  'twice, for the first is no better': { gone: ['D:', 'E:'], lie: 'F:' },
  'twice, while they come into the first': { during: 'saving', gone: ['D:'], lie: 'E:' },
} satisfies Record<string, Situation>;

/** False: the folder can't be chosen then. */
type OwnRules = Partial<Record<keyof typeof situations, Drive | 'taken back' | false>>;

/** Or nothing is uploaded after the press. */
const isLockedInUpload = { 'in mid-upload': false, 'in mid-upload, and the old one is gone': false } as const;
const isLockedWhileMade = {
  'while they are made': false,
  'while they are made, and the old one is gone': false,
} as const;
/** Any change of the form holds back what hasn't left. */
const isTakenBack = { 'in mid-upload': 'taken back', 'in mid-upload, and the old one is gone': false } as const;

/** By page, or by what the seller calls it. */
const ownRules: Readonly<Record<string, OwnRules>> = {
  '批量任务 with Ombrix3.5': isTakenBack,
  buyer_show: isLockedInUpload,
  outfit_batch: isLockedInUpload,
  pose_generation: isLockedInUpload,
  buyer_show_batch: { ...isLockedInUpload, ...isLockedWhileMade },
  product_package: { ...isLockedInUpload, ...isLockedWhileMade, 'twice, while they come into the first': false },
  '一键商品素材包 with Ombrix3.5': isLockedInUpload,
  商品套图: { ...isLockedInUpload, ...isLockedWhileMade },
  '商品套图 with Ombrix3.5': isLockedInUpload,
};

const cases = Object.entries(savingPages).flatMap(([id, variants]) => {
  // Leaves one variant per model. A later entry of a Map overwrites an earlier one, and the list
  // is reversed, so of two variants with the same model the one listed first wins. Variants
  // without a model share the key undefined.
  const models = new Map(
    Object.entries(variants)
      .toReversed()
      .map(([name, variant]) => [variant?.model, { ...variant, name }]),
  );
  return [...models.values()].flatMap(({ name, ...orderPage }) => {
    // A page of `imageOrderPages` with a model gets `isTakenBack` and nothing from `ownRules`.
    // Otherwise the rules under the variant's name replace those under its id; the two are not
    // merged.
    const isNewerImageOrder = id in imageOrderPages && orderPage.model;
    const rules: OwnRules | undefined = isNewerImageOrder ? isTakenBack : (ownRules[name] ?? ownRules[id]);
    return Object.entries<Situation>(situations).flatMap(([when, situation]) => {
      const own = rules?.[when as keyof typeof situations];
      // Exactly false drops the case. Undefined means that no exception applies, and the test
      // falls back on `lie`.
      return own === false
        ? []
        : [[`${name}: ${when}`, { id: id as PageId, when, ...orderPage, ...situation, own }] as const];
    });
  });
});

/**
 * The answer of the folder dialog has to be in place before the click that asks for it.
 */
async function choose(folder: string) {
  Object.assign(window.pelorin ?? {}, { selectDirectory: async () => folder });
  pressElsewhere();
  await page.getByRole('button', { name: /^选择.*(保存位置|目录|文件夹)$/ }).click();
}

/** Of all that isn't done. */
const states = () => loadGenerationTasks().flatMap(({ status = '' }) => (status === '已完成' ? [] : status));

test.each(cases)('%s', async (_name, { id, when, during, gone = [], lie, own, market, model, fill, button, close }) => {
  // Lets the test wait until a save has really been refused; a folder chosen earlier would test
  // another moment.
  let refusals = 0;
  shop.refusalOfSave = (folder) => {
    const isGone = gone.some((drive) => folder.startsWith(drive));
    refusals += Number(isGone);
    return isGone ? noFolder : '';
  };
  let goOn = () => {};
  // The executor runs at once, so `goOn` is the real release before anything can wait for `held`.
  const held = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  if (during === 'drawing') Object.assign(shop, { drawing: held, ends: Array(9).fill('running') });
  open(id, market);
  await fill?.();
  if (model) await page.getByLabelText(/模型$/).selectOptions(model);
  // Set after `fill`, so that the hold is meant for the press and not for filling the form.
  if (during === 'uploading') shop.uploading = held;
  const press = page.getByRole('button', { name: button });

  if (when === 'before the press') await choose('E:\\新');
  await press.click();
  // Without this wait the folder could change before any picture is being made.
  if (during === 'drawing') await expect.poll(() => shop.made.length).toBeGreaterThan(0);
  // True for 'after a restart', where D: is gone and nothing is held. False for 'in mid-upload,
  // and the old one is gone': there the upload is still held, so no refusal can be waited for yet.
  const isUnsaved = gone.length > 0 && during !== 'uploading' && during !== 'drawing';
  if (isUnsaved) {
    await expect.poll(() => refusals).toBeGreaterThan(0);
    // Waits until the status of each unfinished task speaks of saving or failing, so that the new
    // folder meets settled tasks.
    await expect.poll(() => states().filter((state) => !/保存|失败/.test(state))).toEqual([]);
  }
  if (close && isUnsaved) await page.getByRole('button', { name: close }).click();
  if (when === 'after a restart') {
    quit();
    open(id, market);
    // Its folder stands on the last of its tabs.
    if (id === 'product_package') await page.getByRole('tab', { name: '执行' }).click();
  }
  // Held only after D: has refused. The saves into E: then hang while F: is chosen, and the
  // pictures are still expected on E:.
  if (during === 'saving') shop.saving = held;
  if (when !== 'before the press') await choose('E:\\新');
  if (when.startsWith('twice')) await choose('F:\\新');
  goOn();
  // The change of folder has cancelled the order before anything was charged, so it takes a second
  // press to get pictures.
  if (own === 'taken back') {
    await expect.element(page.getByText(/参数已变化/)).toBeVisible();
    expect(shop.charges).toEqual([]);
    await press.click();
  }

  await expect.poll(() => shop.made.length).toBeGreaterThan(0);
  await expect.poll(states).toEqual([]);
  // For 'in mid-upload' the table says D:, but with 'taken back' the second press comes after the
  // choice, so E: is expected.
  const drive = own === 'taken back' ? 'E:' : (own ?? lie);
  const placesOf = (made: string) => {
    const files = shop.files.filter(({ image }) => image.includes(made));
    return [...new Set(files.map(({ path }) => path.slice(0, 2)))];
  };
  // A picture not yet written gives an empty list, and one written to two drives gives two
  // entries; neither equals the single drive.
  await expect.poll(() => shop.made.map(placesOf)).toEqual(shop.made.map(() => [drive]));
  // A file that is written once more under its own name is found, and stays one.
  const paths = new Map(shop.files.map(({ image, path }) => [`${image} ${path}`, image]));
  // One image under two paths appears twice on the left and once on the right: ['a', 'a'] against
  // ['a'].
  expect([...paths.values()].toSorted()).toEqual([...new Set(paths.values())].toSorted());
});

/** 模特换姿 lists its pictures itself, and saves them once. */
const listingPages = new Map(
  cases.flatMap(([name, given]) => (given.id === 'pose_studio' ? [] : [[name.split(':')[0] ?? '', given]])),
);

// Any case of a variant will do here, since only the fields of its page are read and not those of
// its situation.
test.each([...listingPages])('%s: what could not be downloaded stays with its folder', async (_name, given) => {
  const { id, market, model, fill, button, close } = given;
  shop.isLineDown = true;
  open(id, market);
  await fill?.();
  if (model) await page.getByLabelText(/模型$/).selectOptions(model);
  await page.getByRole('button', { name: button }).click();
  await expect.poll(() => shop.made.length).toBeGreaterThan(0);
  await expect.poll(() => states().filter((state) => !/保存.*失败|恢复/.test(state))).toEqual([]);
  // Sheets of the older models are asked for again, and nothing tells of an end.
  const hasEnded = states().every((state) => /保存/.test(state));
  if (close && hasEnded) await page.getByRole('button', { name: close }).click();
  await choose('E:\\新');
  await expect.element(page.getByText('E:\\新').first()).toBeVisible();
  const drives = loadGenerationTasks().map(({ outputDir }) => outputDir?.slice(0, 2));
  // The new folder shows on the page, yet the tasks keep D:. An empty task list would fail here
  // too.
  expect([...new Set(drives)]).toEqual(['D:']);
});
