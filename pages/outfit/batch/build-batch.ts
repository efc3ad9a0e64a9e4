/*
 * Turns the chosen pairs of one batch into task records that are ready to be sent. The photos that
 * the pairs use are read and uploaded first, several at a time, and their addresses are kept by
 * material id. When all uploads are through, each pair looks up its two materials and their
 * addresses. A refusal on the way rejects the whole call, so the caller gets records for all pairs
 * or none.
 */
import { Refusal } from '../../core/base/refusal.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { runWithConcurrency } from '../../core/tasks/concurrency.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { buildOutfitTaskRecord } from '../outfit-task.ts';
import type { OutfitPair } from '../pairs.ts';
import { readPicture } from '../workspace/materials.ts';
import type { TwoRoadWork } from '../workspace/two-road-work.ts';
import type { OutfitForm, OutfitMaterial } from './outfit-form.ts';

interface Batch {
  /** The form as it was when the batch began. */
  form: OutfitForm;
  /**
   * Their order counts: the place of a pair here becomes its motionIndex.
   */
  pairs: readonly OutfitPair[];
  batchId: string;
  outputDir: string;
}

/** Uploads each photo of the batch once, and gives one request for each pair. */
export async function buildBatch(
  work: TwoRoadWork<OutfitForm>,
  { form, pairs, batchId, outputDir }: Batch,
  assertWanted: () => void,
): Promise<StoredGenerationTask[]> {
  const { apiClient, businessMode } = work;
  // Materials that no pair uses are not uploaded, and a garment in three pairs appears here once.
  const ids = new Set(pairs.flatMap(({ garmentId, modelId }) => [garmentId, modelId]));
  const wanted = [...form.garments, ...form.models].filter(({ id }) => ids.has(id));
  let uploaded = 0;
  const upload = async (material: OutfitMaterial): Promise<[string, string]> => {
    const { id } = material;
    const file = await readPicture(work.readAsset, material);
    // Reading the file takes time, so the batch is checked again right before anything leaves the
    // computer.
    assertWanted();
    const [url = ''] = await work.upload(apiClient, [file], id.startsWith('garment:') ? 'product' : 'reference');
    // An upload that gives back no https address ends the batch here, before any record is built.
    refuseUnless(/^https:\/\//i.test(url), '素材上传未返回有效云端地址，此批尚未提交');
    // Counts finished uploads, not started ones, so the number climbs steadily although they
    // overlap.
    uploaded += 1;
    work.tellProgress(`已上传 ${uploaded}/${wanted.length} 张照片`);
    return [id, url];
  };
  const urls = new Map(await runWithConcurrency(wanted, upload, { assertCurrent: assertWanted }));

  // Read once, so that all records of the batch carry the same time.
  const batchTime = work.clock.now();
  return pairs.map((pair, motionIndex) => {
    const session = work.session();
    const garment = form.garments.find(({ id }) => id === pair.garmentId);
    const model = form.models.find(({ id }) => id === pair.modelId);
    if (!garment || !model || !session) throw new Refusal('配对素材已变化，请重新确认');
    return buildOutfitTaskRecord({
      id: makeClientRequestId('outfit-pair', session),
      batchId,
      pair,
      garment,
      model,
      garmentUrl: urls.get(garment.id) ?? '',
      modelUrl: urls.get(model.id) ?? '',
      businessMode,
      session,
      settings: form.settings,
      motionIndex,
      batchTime,
      outputDir,
    });
  });
}
