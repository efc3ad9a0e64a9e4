/*
 * Converts the outfit form to the draft that is stored and back again. Storing replaces each
 * picture by its asset id; reading checks the stored value, refuses what it cannot read, and binds
 * the ids to the pictures that the library still has. Fields that older drafts lack are filled in
 * or derived from their pairs. The checks come before the conversion because the later steps take
 * the shape of the draft for granted.
 */
import { isRecord } from '../../core/base/read-first.ts';
import { accountKeys } from '../../core/base/storage-keys.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import type { OutfitPoseGroup, OutfitPoseGroups } from '../allocate-pairs.ts';
import { isOutfitModel, outfitGpt2kSizes, validateOutfitSelection } from '../outfit-models.ts';
import type { OutfitSettings } from '../outfit-task.ts';
import { mostPairs, type OutfitPair, outfitPairId } from '../pairs.ts';
import type { FormDraft, ListPictures } from '../workspace/draft-store.ts';
import { mostMaterials } from '../workspace/materials.ts';
import { firstOutfitForm, type MaterialKind, type OutfitForm, type OutfitMaterial } from './outfit-form.ts';
import { noteOf, withMadePairs } from './pair-states.ts';

interface StoredMaterial {
  id: string;
  assetId: string;
  name: string;
  kind: MaterialKind;
}

/**
 * All of these are optional in a draft, so readOutfit needs a fallback for each one that the form
 * requires.
 */
type Arrangement = Pick<
  OutfitForm,
  | 'quantities'
  | 'avoidDuplicatePoses'
  | 'poseGroups'
  | 'allocationDirty'
  | 'allocated'
  | 'allocationMode'
  | 'allocationBatchId'
  | 'made'
>;

/** Earlier versions kept the image models that had made a pair, and the batches that were making it, or the last one alone. */
type StoredPair = OutfitPair & { madeBy?: readonly string[]; runningBatchId?: string | readonly string[] };

/** What is kept of the form. The first version had only the upper half. */
type OutfitWorkspaceDraft = {
  version: 1;
  materials: readonly StoredMaterial[];
  pairs: readonly StoredPair[];
  settings: OutfitSettings;
} & Partial<Arrangement>;

export const outfitDraft: FormDraft<OutfitForm> = {
  key: accountKeys.outfitWorkspace,
  first: firstOutfitForm,
  unsaved: '工作区草稿无法保存，请保留当前素材并检查本地存储；尚未提交生成',
  stored: storedOutfit,
  read: readOutfit,
  withTasks: withMadePairs,
};

/**
 * Two things are not stored: the warnings of the last allocation, which start afresh on reading,
 * and the asset of each material, which is looked up again by assetId. Garments and models go into
 * one list, told apart by kind.
 */
function storedOutfit({ garments, models, allocationWarnings: _, ...form }: OutfitForm): OutfitWorkspaceDraft {
  const store = (kind: MaterialKind) => (material: OutfitMaterial) => {
    const { id, assetId, name } = material;
    return { id, assetId, name, kind };
  };
  return { version: 1, materials: [...garments.map(store('garment')), ...models.map(store('model'))], ...form };
}

/**
 * Rejects if the draft is unreadable, and does so before the pictures are listed. Missing pictures
 * are no failure: their materials and pairs drop out, and the message says so.
 */
async function readOutfit(stored: unknown, listPictures: ListPictures) {
  assertDraft(stored);
  const { settings, message: movedMessage } = readSettings(stored.settings);
  assertArrangement(stored);

  const { materials, pairs, quantities } = stored;
  const assets = new Map((await listPictures()).map((asset) => [asset.id, asset]));
  // Gives the materials of one kind in their stored order, without those whose asset is no longer
  // in the library.
  const bound = (wanted: MaterialKind): OutfitMaterial[] =>
    materials.flatMap(({ id, assetId, name, kind }) => {
      const asset = assets.get(assetId);
      return asset && kind === wanted ? [{ id, assetId, name, asset }] : [];
    });
  const garments = bound('garment');
  const models = bound('model');
  // Each stored material has one of the two kinds, so a smaller sum means that an asset is
  // missing.
  const isGone = garments.length + models.length < materials.length;
  const ids = new Set([...garments, ...models].map(({ id }) => id));
  // A pair stays if its id still follows from its parts and both its materials are there. The
  // older runningBatchId may be one id or a list: 'a' becomes ['a'], and ['a', 'b'] stays as it
  // is. The madeBy list leaves the pair here and lives on in made.
  const keptPairs = pairs
    .filter(
      ({ id, garmentId, modelId, variant }) =>
        outfitPairId(garmentId, modelId, variant) === id && ids.has(garmentId) && ids.has(modelId),
    )
    .map(({ madeBy: _, runningBatchId, ...pair }) => ({
      ...pair,
      ...(runningBatchId && { runningIds: [runningBatchId].flat() }),
    }));
  // Stands in for a count that was not stored. It counts the stored pairs, including those just
  // dropped: a garment with three pairs keeps 3 even if one model is gone. With no pairs at all
  // each garment gets 1; if only other garments have pairs, it gets 0.
  const countOf = (garmentId: string) =>
    pairs.length > 0 ? pairs.filter((pair) => pair.garmentId === garmentId).length : 1;

  // Garments without counts or pairs have never been allocated, so the form starts as dirty unless
  // the draft says otherwise.
  const isNew = !quantities && keptPairs.length === 0 && garments.length > 0;
  const isDirty = stored.allocationDirty ?? isNew;
  // Pairs from before there were counts stay as they were set.
  const keepsOldPairs = !stored.allocationMode && keptPairs.length > 0 && isDirty;
  // Starting from the first form gives a value to fields that are not set here, such as the
  // warnings. Counts use ?? so that a stored 0 stays 0.
  const form: OutfitForm = {
    ...firstOutfitForm,
    settings,
    garments,
    models,
    pairs: keptPairs,
    quantities: Object.fromEntries(garments.map(({ id }) => [id, quantities?.[id] ?? countOf(id)])),
    avoidDuplicatePoses: stored.avoidDuplicatePoses ?? false,
    poseGroups: Object.fromEntries(
      models.flatMap(({ id }): [string, OutfitPoseGroup][] => {
        // Groups of models that are gone are dropped, and a model without a stored group gets no
        // entry.
        const entry = stored.poseGroups?.[id];
        return entry ? [[id, entry]] : [];
      }),
    ),
    allocationDirty: isDirty && !keepsOldPairs,
    allocated: stored.allocated,
    allocationMode: stored.allocationMode ?? 'manual',
    allocationBatchId: stored.allocationBatchId ?? '',
    made: [...new Set([...(stored.made ?? []), ...earlierNotes(stored)])],
  };
  // In order of precedence, as the form has room for one message: the first that applies is shown.
  const messages = [
    keepsOldPairs && '旧配对已保留；如需按新数量生成，请点重新分配。',
    isGone && '部分素材已从资产库移除，请重新添加；已有任务仍可恢复',
    movedMessage,
  ];
  return { form, message: messages.find(Boolean) || '' };
}

/**
 * Turns the older madeBy lists into the notes that made holds now, one for each model and pair.
 * The Set in readOutfit removes those that were noted already.
 */
const earlierNotes = ({ pairs, allocationBatchId = '' }: OutfitWorkspaceDraft): string[] =>
  pairs.flatMap(({ id, madeBy = [] }) => madeBy.map((model) => noteOf(model, allocationBatchId, id)));

function assertDraft(stored: unknown): asserts stored is OutfitWorkspaceDraft {
  // Anything that is no record is taken as an empty one, which then fails on its version.
  const { version, materials, pairs, settings } = isRecord(stored) ? stored : {};
  const isReadable =
    version === 1 &&
    isListOfDistinct(materials, 2 * mostMaterials) &&
    isListOfDistinct(pairs, mostPairs) &&
    isRecord(settings) &&
    ['1K', '2K', '4K'].includes(String(settings.resolution)) &&
    typeof settings.ratio === 'string' &&
    typeof settings.requirements === 'string' &&
    (settings.model === undefined || isOutfitModel(settings.model)) &&
    materials.every(isStoredMaterial);
  refuseUnless(isReadable, '工作区草稿格式无法读取，请保留原数据并联系支持');
}

/**
 * The length is checked first, so an overlong list is refused without looking at its entries.
 * Entries without an id count as having the same one, so two of them are duplicates.
 */
function isListOfDistinct(list: unknown, most: number): list is unknown[] {
  if (!Array.isArray(list) || list.length > most) return false;
  return new Set(list.map((entry) => (isRecord(entry) ? entry.id : undefined))).size === list.length;
}

function isStoredMaterial(entry: unknown): boolean {
  if (!isRecord(entry)) return false;
  const { id, kind, assetId, name } = entry;
  const isKnown = kind === 'garment' || kind === 'model';
  // The id must repeat kind and asset: kind garment with asset a1 gives garment:a1. Uploading
  // relies on this prefix to tell garments from models.
  return isKnown && typeof assetId === 'string' && typeof name === 'string' && id === `${kind}:${assetId}`;
}

/** The 3.0 model once took larger sizes, which are gone. */
function readSettings(stored: OutfitSettings): { settings: OutfitSettings; message: string } {
  // Drafts without a model get this one.
  const given = { ...stored, model: stored.model ?? 'image_gpt_2_5' };
  const isOld =
    given.model === 'image_gpt' && given.resolution === '2K' && Object.hasOwn(outfitGpt2kSizes, given.ratio);
  const settings = isOld ? { ...given, resolution: '1K' } : given;
  // Checked after the change of size, so that an old 2K choice is judged as the 1K it has become.
  validateOutfitSelection(settings.model, settings.resolution, settings.ratio);
  return { settings, message: isOld ? 'Ombrix3.0新任务已切换为图片生成的1K档位；已有任务仍按原参数恢复。' : '' };
}

/**
 * Checks the optional half of the draft; a field that is absent passes. It runs after assertDraft,
 * which has made sure that pairs is a list.
 */
function assertArrangement(stored: OutfitWorkspaceDraft): void {
  const { pairs, quantities, poseGroups, allocationMode: mode, allocationBatchId: batchId = '' } = stored;
  const isFlag = (value: unknown) => value === undefined || typeof value === 'boolean';
  const isReadable =
    isSmallRecord(quantities, (count) => isWholeNumber(count, 0, mostPairs)) &&
    isSmallRecord(poseGroups, isPoseGroup) &&
    pairs.every(({ madeBy }) => madeBy === undefined || Array.isArray(madeBy)) &&
    isFlag(stored.avoidDuplicatePoses) &&
    isFlag(stored.allocationDirty) &&
    (stored.made === undefined || Array.isArray(stored.made)) &&
    (mode === undefined || mode === 'auto' || mode === 'manual') &&
    typeof batchId === 'string' &&
    batchId.length <= 200;
  refuseUnless(isReadable, '数量或姿势分组草稿格式无法读取，请保留原数据');
}

function isSmallRecord(value: unknown, isEntry: (entry: unknown) => boolean): boolean {
  if (value === undefined) return true;
  // A value that is no record becomes a single undefined entry, which is left to isEntry to
  // refuse.
  const entries = isRecord(value) ? Object.values(value) : [undefined];
  return entries.length <= mostMaterials && entries.every(isEntry);
}

/**
 * The satisfies clause lets the compiler reject a status that the type does not know, while the
 * unknown element type allows includes to take any stored value.
 */
const poseStatuses: readonly unknown[] = [
  'detected',
  'manual',
  'unrecognized',
] satisfies OutfitPoseGroups[string]['status'][];

const isPoseGroup = (entry: unknown) =>
  isRecord(entry) && typeof entry.group === 'string' && entry.group.length <= 80 && poseStatuses.includes(entry.status);
