import type { ResultsToSave, SaveOutcome, saveResultsForPreview } from './save-results.ts';

/** `before`: how it went with other addresses for the same pictures. What is saved already isn't saved a second time. */
export async function saveMissing(
  files: ResultsToSave,
  before: SaveOutcome | undefined,
  save: typeof saveResultsForPreview,
): Promise<SaveOutcome> {
  // Such a save finds its files again, by names that count all pictures.
  if (!before?.savedCount || files.onlyOnce) return save(files);
  const { images, imageNumbers, imageBaseNames } = files;
  const places = images.flatMap((_, place) => (before.savedPaths[place] ? [] : place));
  const missing = <Value>(list: readonly Value[]) => list.filter((_, place) => places.includes(place));
  const { lacksFolder: _, ...saved } = await save({
    ...files,
    images: Object.assign(missing(images), { processingNotice: images.processingNotice }),
    ...(imageNumbers && { imageNumbers: missing(imageNumbers) }),
    ...(imageBaseNames && { imageBaseNames: missing(imageBaseNames) }),
  });
  const inPlace = (earlier: readonly string[], later: readonly string[]) =>
    images.map((_, place) => (places.includes(place) ? later[places.indexOf(place)] : earlier[place]) ?? '');
  return {
    ...saved,
    savedPaths: inPlace(before.savedPaths, saved.savedPaths),
    previewImages: inPlace(before.previewImages, saved.previewImages),
    savedCount: before.savedCount + saved.savedCount,
    expectedCount: images.length,
  };
}
