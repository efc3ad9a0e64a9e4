/*
 * Turns the pose form into a draft that can be stored, and a stored draft of version 1, 2 or 3
 * back into a form. Reading goes from the outside in: assertDraft checks the frame, picturesOf
 * brings the versions to one model and a list of counted garments, and the pool is made distinct.
 * Then the pictures are looked up among the local ones, since a draft holds just their ids and
 * names. What can't be read is refused, while a picture that is gone is dropped with a message.
 */
import { isRecord } from '../../core/base/read-first.ts';
import { accountKeys } from '../../core/base/storage-keys.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import { isOutfitModel, validateOutfitSelection } from '../outfit-models.ts';
import type { FormDraft, ListPictures } from '../workspace/draft-store.ts';
import { type Material, mostMaterials } from '../workspace/materials.ts';
import { distinctPoses, type PoseEntry } from './pose-entry.ts';
import { firstPoseForm, type PoseForm, type PoseGenerationSettings } from './pose-form.ts';

interface StoredPicture {
  assetId: string;
  name: string;
}

/**
 * How many pictures are wanted of it, from 0 to 100, as areCounted checks.
 */
type CountedPicture = StoredPicture & { count: number };

/** Before, a page had one person, and then several; clothes came later. */
type PoseWorkspaceDraft = { settings: PoseGenerationSettings; pool: readonly PoseEntry[] } & (
  | { version: 1; person: StoredPicture | null }
  | { version: 2; people: unknown }
  | { version: 3; model: unknown; garments: unknown }
);

const mostPoses = 10_000;

export const poseDraft: FormDraft<PoseForm> = {
  key: accountKeys.poseReferenceWorkspace,
  first: firstPoseForm,
  unsaved: '工作区草稿无法保存，请检查本地存储；尚未提交生成',
  // The count moves into each garment here, so the separate quantities aren't stored; a garment
  // without one gets 0. What is left of the form, the pool and the settings, goes in as it is.
  stored: ({ model, garments, quantities, ...form }) => ({
    version: 3,
    model: model && { assetId: model.assetId, name: model.name },
    garments: garments.map(({ id, assetId, name }) => ({ assetId, name, count: quantities[id] ?? 0 })),
    ...form,
  }),
  read: readPoseDraft,
};

/** The poses that a seller binds, each once. */
export function normalisedPool(pool: unknown): PoseEntry[] {
  refuseUnless(Array.isArray(pool) && pool.length <= mostPoses, '姿势库条目信息无效');
  return distinctPoses(pool);
}

async function readPoseDraft(stored: unknown, listPictures: ListPictures) {
  // This must come first: the lines below read the fields without checking them again. It doesn't
  // look at the ratio, which goes to validateOutfitSelection next.
  assertDraft(stored);
  const { settings } = stored;
  validateOutfitSelection(settings.model, settings.resolution, settings.ratio);
  const { model, garments } = picturesOf(stored);
  const pool = normalisedPool(stored.pool);

  // The pictures are listed only if the draft names one; otherwise the map stays empty.
  const assets = new Map(
    model || garments.length > 0 ? (await listPictures()).map((asset) => [asset.id, asset]) : undefined,
  );
  // An empty list stands for a picture that is gone, so flatMap drops it. The asset id also
  // becomes the id of the material, which is why the quantities below are keyed by it.
  const bound = ({ assetId, name }: StoredPicture): Material[] => {
    const asset = assets.get(assetId);
    return asset ? [{ id: assetId, assetId, name, asset }] : [];
  };
  const [boundModel = null] = model ? bound(model) : [];
  const kept = garments.flatMap(bound);
  const form: PoseForm = {
    model: boundModel,
    garments: kept,
    quantities: Object.fromEntries(garments.map(({ assetId, count }) => [assetId, count])),
    pool,
    settings,
  };
  // The first message that applies wins, so their order is their rank: an old draft whose model is
  // gone reports the missing model, not the change of version.
  const messages = [
    kept.length < garments.length && '部分服装图片已从本地资产库移除，请重新添加；原任务仍可恢复',
    model && !boundModel && '模特图片已从本地资产库移除，请重新添加；原任务仍可恢复',
    stored.version < 3 && '旧草稿首张图片已保留为模特，请重新添加服装图片并设置数量；原已提交任务仍按原请求恢复',
  ];
  return { form, message: messages.find(Boolean) || '' };
}

/**
 * Checks what the versions share, and the person of version 1. The people, model and garments of
 * later versions are left to picturesOf.
 */
function assertDraft(stored: unknown): asserts stored is PoseWorkspaceDraft {
  const { version, settings, pool, person } = isRecord(stored) ? stored : {};
  const isReadable =
    (version === 1 || version === 2 || version === 3) &&
    isRecord(settings) &&
    isOutfitModel(settings.model) &&
    ['1K', '2K', '4K'].includes(String(settings.resolution)) &&
    typeof settings.prompt === 'string' &&
    (settings.mode === 'random' || settings.mode === 'sequence') &&
    isWholeNumber(settings.count, 1, 100) &&
    Array.isArray(pool) &&
    pool.length <= mostPoses &&
    (version !== 1 || person === null || isPicture(person));
  refuseUnless(isReadable, '工作区草稿格式无法读取，请保留原数据并联系支持');
}

function picturesOf(stored: PoseWorkspaceDraft): { model: StoredPicture | null; garments: readonly CountedPicture[] } {
  if (stored.version === 3) {
    const { model, garments } = stored;
    const areReadable = (model === null || isPicture(model)) && areCounted(garments);
    refuseUnless(areReadable, '模特或服装数量草稿无法读取，请保留原数据');
    return { model, garments };
  }
  // Older drafts had one count for the whole page, so the person of version 1 takes it over: with
  // a count of 4 it becomes a list of one picture with count 4. No person gives an empty list.
  const { count } = stored.settings;
  const people = stored.version === 2 ? stored.people : stored.person ? [{ ...stored.person, count }] : [];
  refuseUnless(areCounted(people), '旧人物图片草稿无法读取，请保留原数据');
  // The first person becomes the model and the others are dropped. No garments come out of such a
  // draft.
  return { model: people[0] ?? null, garments: [] };
}

const isPicture = (entry: unknown): entry is StoredPicture =>
  isRecord(entry) && typeof entry.assetId === 'string' && entry.assetId.trim() !== '' && typeof entry.name === 'string';

/**
 * An asset may stand in the list once, because the quantities are keyed by it and a second entry
 * would overwrite the first.
 */
function areCounted(list: unknown): list is readonly CountedPicture[] {
  return (
    Array.isArray(list) &&
    list.length <= mostMaterials &&
    list.every((entry) => isPicture(entry) && isWholeNumber((entry as CountedPicture).count, 0, 100)) &&
    new Set(list.map(({ assetId }) => assetId)).size === list.length
  );
}
