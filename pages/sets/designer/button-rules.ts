/*
 * Turns the page's state into the words beside its buttons: a sentence that says why a press is
 * refused, or '' where it is free. Checks run from top to bottom and the first that fails gives
 * the text, so their order decides what the seller reads. Analysis, a new set and a single image
 * made anew share the helpers for photos, ratio and tier. Requests left unsent by an earlier press
 * of the same set go ahead of a new one, past the checks on the form.
 */
import { isHttpUrl } from '../../core/base/http-url.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import {
  mayHaveLeft,
  type PendingImageRequest,
  unsentOfDraft,
} from '../../core/tasks/image-requests/pending-request.ts';
import { openOrderText } from '../../core/tasks/repeated-order.ts';
import { isUnsaved } from '../../core/tasks/store/task-records.ts';
import { tierOption } from '../../forms/fields/tier-and-ratio.ts';
import { type DesignerState, isBusy, slotKey } from './designer-state.ts';
import { imageReferences, promptByPlace } from './image-references.ts';
import type { SetPromptItem } from './image-types.ts';
import { hasPrompt, missingPrompts, preparedRow, productsOf, unresolvedReferences } from './materials.ts';
import { openRequestText, wayOn } from './parking.ts';
import { isRatioAnalysed, ratiosOfModel, usualSetCounts } from './set-choices.ts';
import { isLost, openRequest } from './set-request.ts';

/** What can't be started says why; '' is free. */
type Reason = string;

const isRatioOffered = ({ model, ratio, capabilities }: DesignerState): boolean =>
  ratiosOfModel(model, capabilities).includes(ratio);

/**
 * True also without any photo, since `every` holds on an empty list; the blockers ask for a
 * product photo first.
 */
const haveAddresses = ({ materials }: DesignerState): boolean => materials.every(({ url }) => isHttpUrl(url));

/** Photos that can be named in a request. The older models leave out those without an address. */
const areNamed = (state: DesignerState): boolean =>
  state.materials.every(({ asset_id: id }) => id) && (isOnNewerRoad(state.model) || haveAddresses(state));

/** Photos that the service has. */
const areUploaded = (state: DesignerState): boolean => !state.isUploading && areNamed(state);

/** Whether the service writes prompts for such a set. */
export function mayAnalyse(state: DesignerState): boolean {
  const { model, count, capabilities, wholeSetWorkflow } = state;
  const counts = isOnNewerRoad(model)
    ? wholeSetWorkflow.capability.countOptions
    : (capabilities[model]?.counts ?? usualSetCounts);
  return counts.includes(count) && isRatioOffered(state);
}

export function analysisBlocker(state: DesignerState): Reason {
  if (productsOf(state.materials).length === 0) return '请先指定至少一张商品图';
  if (!isRatioAnalysed(state)) return '当前比例暂不支持自动分析，可填写提示词直接生成';
  if (!mayAnalyse(state)) {
    // Tells a set that can be drawn but not analysed, where typed prompts are the way on, from one
    // that can't be drawn either. Five pictures with image_gpt at an offered ratio get the first
    // text.
    const isDrawn = isRatioOffered(state) && !tierReason(state);
    return isDrawn
      ? '当前数量暂不支持自动分析，可填写提示词直接生成'
      : '当前模型尚未开放所选套图数量或比例，请调整后重试';
  }
  if (state.isUploading) return '正在上传素材';
  // Stricter than for drawing: analysis wants an http address on both roads, while the newer road
  // draws with the asset id alone.
  if (!haveAddresses(state)) return '素材缺少有效上传凭证，请重新上传后分析';
  if (state.isUnanswered) return '任务提交中';
  const open = openRequest(state, 'analysis');
  if (open && isLost(open)) return wayOn;
  return isBusy(state) || open ? openRequestText : '';
}

/** What an earlier press has left unsent of the same images. It goes first, and alone. */
const unsentOf = ({ model, perImageWorkflow }: DesignerState, draftKey: string): readonly PendingImageRequest[] =>
  isOnNewerRoad(model) ? unsentOfDraft(perImageWorkflow.pending, draftKey) : [];

export const canContinue = (state: DesignerState, draftKey: string): boolean => unsentOf(state, draftKey).length > 0;

/** What the main button sends in place of a new set. */
export const sentFirst = (state: DesignerState, draftKey: string): readonly PendingImageRequest[] =>
  generationBlocker(state, draftKey) ? [] : unsentOf(state, draftKey);

/** Images of the very same set are with the service, or may be. Those that could not be saved wait for the seller. */
function openDraftReason(state: DesignerState, draftKey: string): Reason {
  const isSame = (request: PendingImageRequest) =>
    request.details?.generationDraftKey === draftKey || pendingRequestMatchesDraft(request, state);
  const open = state.perImageWorkflow.pending.filter((request) => mayHaveLeft(request) && isSame(request));
  const running = open.filter((request) => !isUnsaved(request));
  if (state.openDrafts.includes(draftKey)) return openRequestText;
  if (running.length > 0) return openOrderText(openRequestText, running);
  // Reached only when nothing of the set is still running: with one image running and another
  // unsaved, the seller reads of the running one.
  const hasUnsaved = open.length > 0 || state.unsavedDrafts.includes(draftKey);
  return hasUnsaved ? '图片已生成，重新保存到本地后可再次生成' : '';
}

/** A request that doesn't know its draft, and asks for just what one of the rows would. */
function pendingRequestMatchesDraft(
  { details, regenerateRequest: { payload } }: PendingImageRequest,
  state: DesignerState,
): boolean {
  // '2/4' gives place 2 and count 4. Without this detail count is undefined, and the request can't
  // match.
  const [place, count] = (details?.结果序号 ?? '').split('/').map(Number);
  const row = state.rows.find(({ index }) => index === place);
  // A request that names its draft was already judged by that name, so equal content must not tie
  // it to this set.
  if (details?.generationDraftKey || !row || count !== state.count) return false;
  const prepared = preparedRow(row, state);
  // Earlier versions have sent the prompt as it was typed.
  const prompts: unknown[] = [promptByPlace(prepared, state.materials), prepared.prompt];
  // References are compared as JSON text, so their order and that of their keys count too.
  return (
    payload.workspace === 'poster' &&
    payload.resolution === state.resolution &&
    payload.aspect_ratio === state.ratio &&
    prompts.includes(payload.prompt) &&
    JSON.stringify(payload.image_refs) === JSON.stringify(imageReferences(prepared, state.materials))
  );
}

/**
 * The key has to be made from this very state. With a key of earlier choices, the open and unsent
 * requests of another set would be taken for this one's.
 */
export function generationBlocker(state: DesignerState, draftKey: string): Reason {
  const { model, count, rows, resolution } = state;
  const openReason = openDraftReason(state, draftKey);
  if (openReason) return openReason;
  if (isBusy(state)) return '任务提交中';
  if (openRequest(state, 'generation')) return openRequestText;
  // Leftovers already carry their payload, so the checks below on photos, prompts and tier don't
  // bar them. It has to stand after the checks for running work, or they would be sent beside it.
  if (canContinue(state, draftKey)) return '';
  if (productsOf(state.materials).length === 0) return '请至少上传 1 张商品图后再生成套图';
  if (!isRatioOffered(state)) return '当前模型尚未开放所选套图数量或比例，请调整后重试';
  if (state.isStale) return '分析结果已过期，请重新分析';
  if (rows.length !== count || missingPrompts(rows, count).length > 0)
    return `请填写全部 ${count} 张图片的提示词后再生成`;
  if (!areUploaded(state)) return '参考图片尚未上传完成，请稍后再生成';
  if (unresolvedReferences(rows, state).length > 0) return '提示词引用了未上传的图片，请先上传对应素材或删除该引用';
  if (model === 'image_gpt' && resolution !== '1K') return 'Ombrix3.0套图目前只支持 1K，请选择 1K 后再生成';
  return tierReason(state);
}

/** On the newer road: why nothing is drawn at the chosen tier and ratio. */
function tierReason({ model, perImageWorkflow: { capability }, resolution, ratio }: DesignerState): Reason {
  if (!isOnNewerRoad(model)) return '';
  const tier = tierOption(capability, resolution);
  // A tier that isn't found gives undefined here, not false, and so counts as closed.
  if (capability.available && tier?.disabled === false && ratio in tier.aspectRatioSizes) return '';
  // With `||`, an empty reason gives way to the general text. It must not be passed on, because ''
  // would mean that the button is free.
  return (capability.available ? tier?.disabledReason : capability.message) || '当前档位不支持所选比例';
}

/** Why an image can't be made anew just now. */
export function regenerationBlocker(state: DesignerState, row: SetPromptItem): Reason {
  // Neither isBusy nor isStale is asked here: other images may be on their way meanwhile, and an
  // outdated analysis doesn't bar a single image that has its prompt.
  const { pending, slots, model, resolution } = state;
  const status = slots[row.index]?.status;
  if (pending?.kind === 'analysis' && (pending.taskId || pending.status === 'submitting')) {
    return '商品图正在分析，请等待分析完成';
  }
  if (status === 'running' || status === 'queued' || state.regenerating.includes(slotKey(state, row.index)))
    return '这张图片正在处理，结果会自动更新';
  if (productsOf(state.materials).length === 0) return '请至少指定 1 张商品图';
  if (!areUploaded(state)) return '参考图片尚未上传完成';
  if (!hasPrompt(row)) return '请先填写这张图片的提示词';
  if (!isRatioOffered(state) || (model === 'image_gpt' && resolution !== '1K')) return '当前模型不支持所选比例或分辨率';
  return unresolvedReferences([row], state).length > 0 ? '这张提示词引用了未上传的图片' : tierReason(state);
}

/** Bars nothing but the analysis. */
export const analysisHint = (state: DesignerState): string =>
  isRatioAnalysed(state) ? '' : '当前比例暂不支持自动分析；仍可填写每张提示词直接生成。';

/** What is still to be done before a set can be ordered, in the seller's words. */
export function generationHints(state: DesignerState, draftKey: string): string[] {
  const { model, materials, rows, count, ratio, resolution, perImageWorkflow } = state;
  // While work is under way or leftovers go first, gaps in the form don't decide the next press,
  // so they aren't listed.
  const isFree = !isBusy(state) && !canContinue(state, draftKey);
  return [
    ...(isFree ? missingParts(state) : []),
    ...(isRatioOffered(state) ? [] : [`当前模型不支持 ${ratio}，请重新选择图片比例。`]),
    ...(model === 'image_gpt' && resolution !== '1K'
      ? ['Ombrix3.0套图目前只支持 1K；如需 2K 或 4K，请选择Ombrix2.0。']
      : []),
    ...(isOnNewerRoad(model) && !perImageWorkflow.capability.available ? [perImageWorkflow.capability.message] : []),
  ];

  function missingParts(of: DesignerState): string[] {
    if (productsOf(materials).length === 0) {
      return [
        materials.length > 0 ? '尚未指定商品图，请在左侧将对应图片设为商品图后继续。' : '请先上传至少 1 张商品图。',
      ];
    }
    const missing = missingPrompts(rows, count);
    const unknown = unresolvedReferences(rows, of);
    const hints = [];
    if (missing.length > 0) {
      hints.push(`第 ${missing.join('、')} 张提示词未填写或无效；填写完整后可直接生成，无需重新分析。`);
    }
    if (unknown.length > 0) {
      hints.push(`提示词中有未上传的图片引用（${unknown.join('、')}），请上传对应图片或删除引用。`);
    }
    // Asks areNamed and not areUploaded, so an upload that is still running doesn't by itself
    // bring this hint.
    if (!areNamed(of)) hints.push('素材缺少有效上传凭证，请重新上传后生成。');
    return hints;
  }
}
