import type { StoredGenerationTask, TaskDetails } from '../../core/base/stored-generation-task.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { type DesignerBase, pageId } from './designer-base.ts';
import type { DesignerState } from './designer-state.ts';
import type { SetPromptItem } from './image-types.ts';
import { thingOfRow } from './ordered-things.ts';
import { type RegenerationPreview, regenerationDetail, regenerationsOf } from './regeneration-group.ts';
import { setModeLabel, setModelLabel } from './set-choices.ts';
import { placeOf, specOf } from './set-slots.ts';

/** What leaves at once: a new set, or one image of the shown set that is made anew. All as it was at the press. */
export interface SetOrder {
  state: DesignerState;
  /** Prepared, as they are sent. */
  rows: readonly SetPromptItem[];
  outputDir: string;
  /** Ties the images to what the seller has put together. */
  draftKey: string;
  /** The number of the image that is made anew. */
  remade?: number;
}

/** What the record of a set and those of its images have in common. */
export function commonFields(base: DesignerBase, { outputDir }: SetOrder) {
  const now = new Date(base.clock.now()).toISOString();
  return {
    storageAccountScope: base.account.accountScope,
    ownerKey: base.ownerKey,
    businessMode: base.businessMode,
    page: pageId,
    workspace: '商品套图',
    operator: base.session()?.actor_user_name || '当前账号',
    outputDir,
    resultImages: [],
    createdAt: now,
    updatedAt: now,
  };
}

type CommonFields = ReturnType<typeof commonFields>;

/** Shows the images of a set as one piece of work. It is never sent itself. */
export function setRecord(
  base: DesignerBase,
  order: SetOrder,
  id: string,
  first: Pick<StoredGenerationTask, 'status' | 'progress' | 'message'>,
  common: CommonFields,
): StoredGenerationTask {
  const { state, rows, draftKey, remade } = order;
  const mode = setModeLabel(state.mode);
  return {
    ...common,
    ...first,
    id,
    generationBatchId: id,
    title: titleOf(mode, rows.length, remade),
    outputCount: String(rows.length),
    ...(!isOnNewerRoad(state.model) && { selectedClientModel: state.model }),
    details: {
      模式: mode,
      模型: setModelLabel(state.model),
      分辨率: state.resolution,
      比例: state.ratio,
      格式: state.format,
      ...(state.analysisId ? { '分析 ID': state.analysisId } : { 提示词来源: '手动输入' }),
      ...(remade ? regenerationPreviewDetails(base, state, remade) : { generationDraftKey: draftKey }),
    },
  };
}

const titleOf = (mode = '', count: number, remade?: number): string =>
  remade ? `${mode} · 第 ${remade} 张重新生成` : `${mode} · ${count} 张`;

const detailsOfSet: readonly string[] = ['模式', '模型', '分辨率', '比例', '格式', 'generationDraftKey'];

/** The first set of all that an image is shown with. The request of one that is made anew names its row there, too. */
function shownPlaceOf({ details, generationBatchId }: PendingImageRequest): { shownGroup: string; row: number } {
  const [, shownGroup = generationBatchId, row = 0] =
    /^\d+:(.+):(\d+)$/.exec(details?.ecommerceRegenerationKey ?? '') ?? [];
  return { shownGroup, row: Number(row) };
}

export const rowOf = (image: PendingImageRequest): number => shownPlaceOf(image).row || placeOf(image);

/**
 * The list drops the record of a set after two days. An image that was left unsent brings it back, or the page would show
 * neither the image nor why it has failed. What else the set had is known until the program ends; after that, the set is as
 * large as what was `left` of it.
 */
export function setOfLeftImage(
  base: DesignerBase,
  image: PendingImageRequest,
  left: readonly PendingImageRequest[],
): StoredGenerationTask {
  const { generationBatchId: id, storageAccountScope, businessMode, page, workspace, operator, outputDir } = image;
  const details = image.details ?? {};
  const count = left.filter((other) => other.generationBatchId === id).length;
  const now = new Date(base.clock.now()).toISOString();
  const { shownGroup, row } = shownPlaceOf(image);
  const shownCount = left.filter((other) => shownPlaceOf(other).shownGroup === shownGroup).length;
  const state = base.state();
  const spec = specOf({ ...image, outputCount: String(shownCount) });
  const shown = state.shownGroup === shownGroup ? state : { ...state, shownGroup, slots: {}, spec };
  const known = base.tasks.droppedGenerationTasks().find((task) => task.id === id) ?? {
    ...{ id, generationBatchId: id, storageAccountScope, ownerKey: base.ownerKey, businessMode, page, workspace },
    ...{ title: titleOf(details.模式, count, row), outputCount: String(count), operator, outputDir },
    status: '等待继续生成',
    details: {
      ...Object.fromEntries(Object.entries(details).filter(([name]) => detailsOfSet.includes(name))),
      ...(row > 0 && regenerationPreviewDetails(base, shown, row)),
    },
  };
  return { ...known, createdAt: now, updatedAt: now };
}

/** What the record of one image says of it. */
export function imageFields({ businessMode }: DesignerBase, { state, rows }: SetOrder, setId: string, place: number) {
  const position = `${place + 1}/${rows.length}`;
  const row = rows[place];
  return {
    id: `${setId}-${place + 1}`,
    generationBatchId: setId,
    title: `${setModeLabel(state.mode)} · 第 ${position} 张`,
    outputCount: '1',
    resultIndex: 0,
    details: {
      模式: setModeLabel(state.mode),
      模型: setModelLabel(state.model),
      分辨率: state.resolution,
      比例: state.ratio,
      格式: state.format,
      结果序号: position,
      ...(row && { orderedThing: thingOfRow(businessMode, state, row) }),
    },
  };
}

/** Where the image belongs, and what the set looked like before it was made anew. */
function regenerationPreviewDetails(base: DesignerBase, state: DesignerState, index: number): TaskDetails {
  const groupId = state.shownGroup;
  const latest = regenerationsOf(groupId, base.knownTasks()).at(-1)?.preview.sequence ?? 0;
  const { resolution, count, mode, format } = state;
  const preview: RegenerationPreview = {
    version: 1,
    index,
    groupId,
    sequence: latest + 1,
    results: state.slots,
    spec: state.spec ?? { resolution, count, mode, format },
  };
  return { [regenerationDetail]: JSON.stringify(preview) };
}
