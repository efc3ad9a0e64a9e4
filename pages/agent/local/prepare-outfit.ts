/*
 * Turns the loose arguments of an outfit step into generation requests that are ready to send. The
 * arguments are validated and resolved to materials, the model photos are grouped by pose if
 * wanted, garments are paired with models, and each pair becomes a task record whose request is
 * copied into an item. Between these stages the step checks that it is still wanted, so a stop or
 * a change of account ends it with that reason.
 */
import type { PublicMediaRequest } from '../../../bridge/assets.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import {
  allocateOutfitPairs,
  buildOutfitTaskRecord,
  groupOutfitPoses,
  isOutfitModel,
  type OutfitPoseSignature,
} from '../../outfit/index.ts';
import { isHttpsAddress, recordsOf } from '../runtime/records.ts';

/**
 * A garment or model picture found in the sources of the step; its address has passed the https
 * check.
 */
interface Material {
  id: string;
  name: string;
  url: string;
}

export interface OutfitPreparationContext {
  runId: string;
  session: LoginSession;
  outputDir: string;
  signal: AbortSignal;
  /** Throws once the account has changed. */
  check: () => void;
  read: (request: PublicMediaRequest) => Promise<File>;
  /** The pose of the one person in a photo; null when there is none to be seen. */
  detect: (photo: File, signal: AbortSignal) => Promise<OutfitPoseSignature | null>;
  /**
   * Passed on to the pairing; a fixed function makes the order of the models predictable in tests.
   */
  random?: () => number;
}

/** Plans an outfit batch as its page would: one finished request for each image. Nothing is sent. */
export async function prepareAgentOutfit(
  args: Fields,
  context: OutfitPreparationContext,
): Promise<{ items: Fields[]; warnings: readonly string[] }> {
  const { runId, session, outputDir } = context;
  const { garments, models, quantities, settings } = readArguments(args);
  checkWanted(context);
  // Only the boolean counts: the text 'true' leaves the poses unexamined.
  const avoidDuplicatePoses = args.avoid_duplicate_poses === true;
  // The key is left out when no function was given, rather than set to undefined.
  const wish = { garments, models, quantities, ...(context.random && { random: context.random }) };
  // Counts that can't be met end it before any photo is read.
  allocateOutfitPairs({ ...wish, avoidDuplicatePoses: false, poseGroups: {} });

  const signatures = avoidDuplicatePoses ? await examinePoses(models, context) : {};
  checkWanted(context);
  const poseGroups = groupOutfitPoses(models, signatures, {});
  // The same wish as in the trial above, now with the real pose groups; these pairs and warnings
  // are the ones used.
  const { pairs, warnings } = allocateOutfitPairs({ ...wish, avoidDuplicatePoses, poseGroups });

  // The position numbers the request: in run 'r' the second pair gets the id 'agent-prepare-r-2'
  // and the item id '2', with motion index 1.
  const items = pairs.map((pair, index) => {
    const garment = materialOf(garments, pair.garmentId);
    const model = materialOf(models, pair.modelId);
    const record = buildOutfitTaskRecord({
      id: `agent-prepare-${runId}-${index + 1}`,
      batchId: runId,
      pair,
      garment,
      model,
      garmentUrl: garment.url,
      modelUrl: model.url,
      businessMode: 'domestic',
      session,
      settings,
      motionIndex: index,
      outputDir,
    });
    // The model goes before the garment, the order that the addresses in the payload have as well.
    return itemOf(record, index, [model.id, garment.id], settings);
  });
  checkWanted(context);
  return { items, warnings };
}

function checkWanted({ signal, check }: Pick<OutfitPreparationContext, 'signal' | 'check'>): void {
  // Throws the reason given to the abort, such as an expired deadline, so that is what the service
  // is told.
  signal.throwIfAborted();
  check();
}

function readArguments(args: Fields) {
  const { garment_ids: garmentIds, model_ids: modelIds, quantities: counts, sources, ratio } = args;
  const model = String(args.model ?? '');
  const resolution = String(args.resolution ?? '');
  const isComplete =
    Array.isArray(garmentIds) &&
    Array.isArray(modelIds) &&
    Array.isArray(counts) &&
    Array.isArray(sources) &&
    garmentIds.length > 0 &&
    modelIds.length > 0 &&
    counts.length === garmentIds.length &&
    isOutfitModel(model) &&
    ['1K', '2K', '4K'].includes(resolution) &&
    typeof ratio === 'string';
  // Past this line the ids and counts are arrays of equal length, so a count can be found by the
  // position of its garment.
  refuseUnless(isComplete, '换装素材、数量或模型参数不完整');
  const requirements = typeof args.requirements === 'string' ? args.requirements : '';
  const garments = garmentIds.map((id) => sourceOf(sources, id));
  // The counts change from positions to ids: garments g1 and g2 with [2, 1] give { g1: 2, g2: 1 }.
  return {
    garments,
    models: modelIds.map((id) => sourceOf(sources, id)),
    quantities: Object.fromEntries(garments.map(({ id }, index) => [id, counts[index]])),
    settings: { model, resolution, ratio, requirements },
  };
}

function sourceOf(sources: unknown[], id: unknown): Material {
  const source = recordsOf(sources).find((entry) => entry.asset_id === id);
  // An id that isn't listed has no source, so its kind is undefined and it is refused here, just
  // like a video or an address without https.
  if (typeof id !== 'string' || source?.kind !== 'image' || !isHttpsAddress(source.url)) {
    throw new Refusal('换装素材不在本次领取的列表中');
  }
  return { id, name: String(source.name ?? ''), url: source.url };
}

function materialOf(materials: readonly Material[], id: string): Material {
  // Leads from the id in a planned pair back to its name and address.
  const material = materials.find((one) => one.id === id);
  if (!material) throw new Refusal('换装素材不在本次领取的列表中');
  return material;
}

/** One photo after another. A photo that can't be read or judged counts as a pose of its own. */
async function examinePoses(models: readonly Material[], context: OutfitPreparationContext) {
  // Holds an entry for each examined model, with null where no pose was found.
  const signatures: Record<string, OutfitPoseSignature | null> = {};
  for (const { id, name, url } of models) {
    checkWanted(context);
    let signature: OutfitPoseSignature | null = null;
    try {
      const photo = await context.read({ url, name, kind: 'image' });
      // A stop during the read keeps the detection from starting. The catch below takes this error
      // too, which is why the check is repeated after it.
      checkWanted(context);
      signature = await context.detect(photo, context.signal);
    } catch {
      // Told by the check, when it was the end of the step.
    }
    // Must stay outside the try: here the end of the step gets through, while the failure of a
    // single photo doesn't.
    checkWanted(context);
    signatures[id] = signature;
  }
  return signatures;
}

function itemOf(
  { title, regenerateRequest }: StoredGenerationTask,
  index: number,
  referenceIds: string[],
  { model, resolution, ratio }: { model: string; resolution: string; ratio: string },
): Fields {
  // A record without a request gives an empty payload and an empty prompt.
  const payload = regenerateRequest?.payload ?? {};
  return {
    item_id: String(index + 1),
    title,
    model,
    resolution,
    ratio,
    prompt: String(payload.prompt ?? ''),
    reference_ids: referenceIds,
    submit_method: regenerateRequest?.submitMethod,
    payload,
  };
}
