/*
 * Carries out one save request: it settles the folder and a name for each result, creates the
 * folder, saves the results in a few parallel lanes and makes the reply and a log entry from the
 * outcomes. Outcomes are kept by their place in the request, not by the order in which they
 * finish. A folder that cannot be created fails each item with the same cause.
 */
import path from 'node:path';
import type { SaveImagesReply, SaveItemResult } from '../../bridge/images.ts';
import { fieldsOf, listOf, trimmedText } from '../bridge/read-arguments.ts';
import { appendApiDebug } from '../cloud/debug-log.ts';
import { defaultOutputRoot } from '../desktop/folders-and-links.ts';
import { deadlineIn } from '../download/deadline.ts';
import { safeFilePart, safeFolderName } from '../files/safe-name.ts';
import { removeOldWorkFiles } from '../files/work-file.ts';
import type { Platform } from '../platform/platform.ts';
import { uniqueStamp } from '../text/file-stamp.ts';
import { saveFailure } from './save-failure.ts';
import { type SaveTarget, type SaveTools, saveOneResult, saveTools } from './save-one-result.ts';

/** Well below the age at which other saves clear away work files (`removeOldWorkFiles`). */
const downloadsTimeoutMs = 30 * 60_000;
const lanes = 3;

/** Saves results into an output folder, each under the first free name. It tells item by item what became of it. */
export async function saveGeneratedImages(
  platform: Pick<Platform, 'folder'>,
  request: unknown,
  tools: SaveTools = saveTools,
): Promise<SaveImagesReply> {
  const started = performance.now();
  const fields = fieldsOf(request);
  const images = listOf(fields.images);
  const folder = path.resolve(
    trimmedText(fields.outputDir) || defaultOutputRoot(platform),
    ...listOf(fields.subDirs).filter(Boolean).map(safeFolderName),
  );
  const names = resultNames(fields, images.length);
  const onlyOnce = fields.onlyOnce === true;

  // The second handler answers only for `mkdir`; an error from `saveAll` would not be taken for a
  // missing folder.
  const results = await tools.files.mkdir(folder, { recursive: true }).then(
    // The drive may have kept it waiting: only now the time for downloads begins.
    () => saveAll(images, names, { folder, deadline: deadlineIn(downloadsTimeoutMs), onlyOnce }, tools),
    (error) => images.map((_, index) => saveFailure(index, 'directory', error)),
  );
  const failed = results.filter(({ ok }) => !ok);
  const savedCount = results.length - failed.length;
  await appendApiDebug(platform, {
    method: 'LOCAL',
    path: 'save-generated-images',
    ok: failed.length === 0,
    status: savedCount ? 200 : 0,
    statusText: failed.length === 0 ? 'OK' : savedCount ? 'partial-save' : 'save-failed',
    response: JSON.stringify({
      duration_ms: Math.round(performance.now() - started),
      count: results.length,
      saved_count: savedCount,
      failures: failed.length,
      errors: failed.map(({ index, errorCode, stage }) => ({ index, errorCode, stage })),
    }),
  });
  return {
    savedPaths: results.map((result) => result.path),
    results,
    failures: failed.map(({ error }) => error),
    savedCount,
    expectedCount: results.length,
  };
}

async function saveAll(
  images: unknown[],
  names: string[],
  target: Omit<SaveTarget, 'name' | 'cleanUps'>,
  tools: SaveTools,
): Promise<SaveItemResult[]> {
  const results: SaveItemResult[] = [];
  // Clearing runs beside the saves, and each save adds the removal of its own work folder to the
  // same list.
  const cleanUps = [removeOldWorkFiles(target.folder)];
  // One iterator for all lanes: whichever is free takes the next item, so none is saved twice and
  // a slow one holds up only its own lane.
  const waiting = images.entries();
  const saveWaiting = async () => {
    for (const [index, asset] of waiting) {
      const name = names[index] ?? '';
      results[index] = await saveOneResult(asset, index, { ...target, name, cleanUps }, tools);
    }
  };
  await Promise.all(Array.from({ length: lanes }, saveWaiting));
  // Has to come after the lanes, when the list is complete. The reply then waits until the work
  // folders are dealt with.
  await Promise.all(cleanUps);
  return results;
}

/** File names without extension. Names or numbers that don't fit the results one by one are ignored whole. */
function resultNames(fields: Record<string, unknown>, count: number): string[] {
  const { imageBaseNames, imageNumbers, baseName, onlyOnce, stamp } = fields;
  const baseNames = listOf(imageBaseNames).map(trimmedText);
  if (baseNames.length === count && baseNames.every(Boolean)) return baseNames.map(safeFilePart);
  const numbers = listOf(imageNumbers);
  // For two results, `[1]` fails on the length, `[1, 1]` on the set and `[1, 2.5]` on the integer
  // test.
  const isNumbering =
    numbers.length === count &&
    new Set(numbers).size === count &&
    numbers.every((number) => Number.isSafeInteger(number) && Number(number) > 0);
  if (isNumbering) return numbers.map(String);
  // With `onlyOnce` a repeated request must arrive at the same names, so the stamp is the
  // caller's. If that is blank, the names go without: `task_01`.
  const ownStamp = onlyOnce === true ? trimmedText(stamp) : uniqueStamp();
  const start = safeFilePart(baseName) + (ownStamp && `_${safeFilePart(ownStamp)}`);
  return Array.from({ length: count }, (_, index) => `${start}_${String(index + 1).padStart(2, '0')}`);
}
