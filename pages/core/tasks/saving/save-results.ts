import type { DesktopBridge } from '../../../../bridge/desktop-bridge.ts';
import { messageForSeller } from '../../api/error-texts/message-for-seller.ts';
import { desktopBridge } from '../../base/desktop.ts';
import type { Fields } from '../../base/read-first.ts';
import { Refusal } from '../../base/refusal.ts';
import { recordOrEmpty } from '../../base/reply-readers.ts';
import type { ResultImages } from '../slicing/result-images.ts';

export interface ResultsToSave {
  images: ResultImages;
  outputDir: string;
  baseName: string;
  subDirs?: readonly string[];
  /** One for each image, all different. Names win over numbers, numbers over the base name. */
  imageNumbers?: readonly number[];
  imageBaseNames?: readonly string[];
  /** For a save that may have been cut short before: what lies in the folder already isn't saved a second time. */
  onlyOnce?: boolean;
  /** Follows the base name of such a save, and is the same in every try. */
  stamp?: string;
}

/** Lists by position: '' stands where an image was not saved. */
interface SavedResults {
  savedPaths: string[];
  failures: string[];
  savedCount: number;
  expectedCount: number;
  complete: boolean;
  /** '' when complete. */
  failureMessage: string;
  /** Nothing was saved, for the folder can't be made or written. */
  lacksFolder?: boolean;
  /** What is missing could not be downloaded: that says nothing against the folder. */
  isUnfetched?: boolean;
}

export interface SaveOutcome extends SavedResults {
  processingNotice?: string;
  /** For each image the address of its saved file, else its own: it can be saved again without generating it again. */
  previewImages: readonly string[];
}

type Reason = Pick<SavedResults, 'lacksFolder' | 'isUnfetched'>;

class NothingSaved extends Error {
  readonly reason: Reason;

  constructor({ failureMessage, lacksFolder, isUnfetched }: SavedResults) {
    super(failureMessage || '本地保存失败，请检查输出目录后重新保存');
    this.reason = { ...(lacksFolder && { lacksFolder }), ...(isUnfetched && { isUnfetched }) };
  }
}

type SaveBridge = Partial<Pick<DesktopBridge, 'saveGeneratedImages' | 'fileUrls'>>;

const textsOf = (list: unknown) => (Array.isArray(list) ? list : []).map((entry) => String(entry ?? ''));

/** A write also fails when the picture that is copied has been deleted. */
const isAboutFolder = ({ stage, errorCode }: Fields) =>
  stage === 'directory' || (stage === 'write' && /^(?:EACCES|EPERM|EROFS|ENOSPC)$/.test(String(errorCode)));

/** What only a disk says. One that is full or pulled out may do so in the middle of a download. */
const ofDisk = /^(?:EACCES|EPERM|EROFS|ENOSPC|EDQUOT|EIO|ENOENT|EBADF|ENODEV|ENXIO|UNKNOWN)$/;

const isDownloadAlone = ({ stage, errorCode }: Fields) => stage === 'download' && !ofDisk.test(String(errorCode));

/** Reads the host's reply; older hosts answer with the list of paths alone. */
function normalizeSaveGeneratedImagesResponse(reply: unknown, imageCount: number): SavedResults {
  const fields = recordOrEmpty(reply);
  const savedPaths = textsOf(Array.isArray(reply) ? reply : fields.savedPaths);
  const savedCount = typeof fields.savedCount === 'number' ? fields.savedCount : savedPaths.filter(Boolean).length;
  const expectedCount = typeof fields.expectedCount === 'number' ? fields.expectedCount : imageCount;
  const partialSave = savedCount < expectedCount ? partialSaveText(savedCount, expectedCount) : '';
  const failures = (Array.isArray(reply) ? [partialSave] : textsOf(fields.failures)).filter(Boolean);
  const results = (Array.isArray(fields.results) ? fields.results : []).map(recordOrEmpty);
  const failed = results.filter(({ ok }) => ok === false);
  const lacksFolder = savedCount === 0 && results.some(isAboutFolder);
  const isUnfetched = failed.length > 0 && failed.every(isDownloadAlone);
  const complete = expectedCount > 0 && savedCount >= expectedCount && failures.length === 0;
  return {
    savedPaths,
    failures,
    savedCount,
    expectedCount,
    complete,
    failureMessage: failures[0] ?? partialSave,
    ...(lacksFolder && { lacksFolder }),
    ...(isUnfetched && { isUnfetched }),
  };
}

/** The host counts the results of one save. Where the reason is that of all, or stands alone, no number belongs to it. */
export const reasonOfFailure = (failure: string): string => failure.replace(/^第 \d+ 个结果：/, '');

const partialSaveText = (saved: number, expected: number) => `本地保存部分失败：已保存 ${saved}/${expected}`;

/** Saves the results into the seller's folder. Fails only when none was saved. */
export async function saveResultImages(
  { images, outputDir, baseName, subDirs = [], imageNumbers, imageBaseNames, onlyOnce, stamp }: ResultsToSave,
  bridge: SaveBridge | undefined = desktopBridge(),
): Promise<SavedResults> {
  if (images.length === 0) {
    return { savedPaths: [], failures: [], savedCount: 0, expectedCount: 0, complete: true, failureMessage: '' };
  }
  if (!bridge?.saveGeneratedImages) throw new Refusal('本地保存模块不可用，请重启软件后重试');
  const reply = await bridge.saveGeneratedImages({
    images: [...images],
    outputDir,
    baseName,
    subDirs: [...subDirs],
    ...(imageNumbers && { imageNumbers: [...imageNumbers] }),
    ...(imageBaseNames && { imageBaseNames: [...imageBaseNames] }),
    ...(onlyOnce && { onlyOnce }),
    ...(stamp && { stamp }),
  });
  const saved = normalizeSaveGeneratedImagesResponse(reply, images.length);
  if (saved.savedCount === 0) throw new NothingSaved(saved);
  return saved;
}

/** Saves the results and tells what a page shows afterwards. Never fails: a failed save is an outcome. */
export async function saveResultsForPreview(
  results: ResultsToSave,
  bridge: SaveBridge | undefined = desktopBridge(),
): Promise<SaveOutcome> {
  const { images } = results;
  const notice = images.processingNotice ? { processingNotice: images.processingNotice } : {};
  try {
    const saved = await saveResultImages(results, bridge);
    const previews = saved.savedCount > 0 ? await localPreviewUrls(saved.savedPaths, bridge) : [];
    return { ...saved, ...notice, previewImages: images.map((image, position) => previews[position] || image) };
  } catch (error) {
    const failureMessage = reasonOfFailure(messageForSeller(error));
    return {
      savedPaths: [],
      failures: [failureMessage],
      savedCount: 0,
      expectedCount: images.length,
      complete: false,
      failureMessage,
      ...(error instanceof NothingSaved && error.reason),
      ...notice,
      previewImages: [...images],
    };
  }
}

/** Preview addresses of saved files, by position; '' where there is none. */
export async function localPreviewUrls(
  paths: readonly string[],
  bridge: SaveBridge | undefined = desktopBridge(),
): Promise<string[]> {
  if (paths.length === 0 || !bridge?.fileUrls) return [];
  const saved = paths.filter(Boolean);
  const addresses = saved.length > 0 ? await bridge.fileUrls(saved).catch(() => []) : [];
  const addressOf = new Map(saved.map((path, position) => [path, addresses[position]]));
  return paths.map((path) => addressOf.get(path) ?? '');
}

export function saveOutcomeMessage(
  { complete, savedCount, expectedCount, failureMessage, processingNotice }: Omit<SaveOutcome, 'previewImages'>,
  unit = '个结果',
): string {
  let line = failureMessage || '本地保存失败';
  if (savedCount > 0) line = partialSaveText(savedCount, expectedCount);
  if (complete) line = `已自动保存 ${savedCount} ${unit}`;
  return processingNotice ? `${line}；${processingNotice}` : line;
}
