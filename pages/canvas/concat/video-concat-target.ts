import { createStore, type StoreApi } from 'zustand/vanilla';
import { Refusal } from '../../core/base/refusal.ts';
import { boxOf, roundedPoint } from '../board/boxes.ts';
import { freePlace } from '../board/new-node-place.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';
import { type CanvasNode, type CanvasRun, canvasNodeDefaultSize, type Point } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import type { LayoutSaving } from '../document/layout-saving.ts';
import { isFilmNode, isNodeBusy, nodeMediaAddress } from '../document/node-reading.ts';
import { reconnecting } from '../runs/follow-runs.ts';
import type { GenerationPreparation } from '../runs/generation-preparation.ts';
import { isRunOver } from '../runs/run-records.ts';
import { actionRefusal, derivativeSpecOf } from '../video-actions/derivative-spec.ts';
import type { CanvasWorkspace, ScreenState } from '../workspace/workspace.ts';
import type { ConcatForm } from './concat-form.ts';
import { type ConcatParams, validateConcatParams } from './concat-rules.ts';

/** The joining of videos, as the panel shows it. */
export interface ConcatState {
  /** The card that gets the joined video. Null until there is one. */
  targetId: string | null;
  /** What was ordered last. The form begins with it. */
  initialParams: ConcatParams | null;
  /** "create-unknown": its card may have been made. "unknown": its run may be on its way. */
  phase: 'idle' | 'create-unknown' | 'unknown' | 'pending' | 'succeeded' | 'failed' | 'cancelled';
  runId?: string | undefined;
  /** The card's run before this one. */
  earlierRunId?: string | undefined;
  /** The card's version before this run: its result raises it. */
  earlierVersion?: number | undefined;
  isBusy: boolean;
  error: string;
  notice: string;
}

interface ConcatParts {
  document: CanvasDocumentBase;
  changes: DocumentChanges;
  layout: LayoutSaving;
  preparation: GenerationPreparation;
  recoverGeneration: CanvasWorkspace['recoverGeneration'];
  screen: StoreApi<ScreenState>;
  selectArrived: (nodeId: string) => void;
  bringIntoSight: (node: CanvasNode) => void;
}

const besideSource = 80;

const cardUnknown = '目标节点创建结果尚未确认，请重试';

/**
 * Joins videos on a card of their own: the selected one that was made for this, unless it is one of the clips, else a new one.
 * Whoever has filled in clips may look at joined videos meanwhile: until he has ordered, only `joinAgain` takes one. While
 * nobody knows whether the new card was made, no second one is: the next order reads the canvas first.
 */
export function createVideoConcatTarget(
  parts: ConcatParts,
): Pick<CanvasWorkspace, 'concat' | 'submitConcat' | 'joinAgain'> {
  const { document, changes, layout, preparation, recoverGeneration, screen, selectArrived, bringIntoSight } = parts;
  const { state, isOpen, nodeOf } = document;
  const store = createStore<ConcatState>(() => startAt(undefined));
  /** The selected card, if it joins videos and may be taken. */
  let existingTargetId: string | null = null;
  /** Where a new card was asked for last. Nothing else stood there. */
  let askedPlace: Point | undefined;

  const changeForm = (changes: Partial<ConcatForm>) =>
    screen.setState(({ concatForm }) => ({ concatForm: concatForm && { ...concatForm, ...changes } }));

  function mayTake(node: CanvasNode): boolean {
    const { targetId } = store.getState();
    const isTaken = targetId !== null && document.keyOf(node.id) === document.keyOf(targetId);
    return joinsVideos(node) && (isTaken || !screen.getState().concatForm?.isUnordered);
  }

  function followSelection(): void {
    // What was ordered goes on, wherever the seller presses meanwhile.
    if (store.getState().isBusy) return;
    const node = nodeOf(state.getState().selectedId ?? '');
    const target = node && mayTake(node) ? node : undefined;
    const id = target?.id ?? null;
    const { targetId } = store.getState();
    // No other choice would let go of a card that is gone.
    const isDeleted = targetId !== null && !nodeOf(targetId);
    if (id === existingTargetId && !isDeleted) return;
    existingTargetId = id;
    if (id === targetId) return;
    if (id && targetId && document.keyOf(id) === document.keyOf(targetId)) {
      // The service has just made it.
      store.setState({ targetId: id });
      return;
    }
    store.setState(startAt(target), true);
  }

  /** What the canvas knows by now of the run that was asked for. */
  function followRun(): void {
    const { targetId, phase, runId, earlierRunId, earlierVersion = 0, isBusy, notice } = store.getState();
    if (isBusy || !targetId || (phase !== 'unknown' && phase !== 'pending')) return;
    const { runs, recoveryNodeIds } = state.getState();
    const run = runs[targetId];
    if (run && (runId ? run.run_id === runId : run.run_id !== earlierRunId)) {
      if (isRunOver(run)) store.setState({ runId: run.run_id, notice: '', ...outcomeOf(run) });
      else if (!runId) store.setState({ runId: run.run_id, phase: 'pending', notice: '正在处理' });
    } else if (phase === 'unknown' && !recoveryNodeIds.has(targetId)) {
      // It may have ended before anybody could ask for it.
      if (Number(nodeOf(targetId)?.current_version) > earlierVersion) store.setState(joined);
      else {
        store.setState({ phase: 'idle', notice: '', error: '本次运行未提交成功，请检查画布提示后重试' });
        changeForm({ isUnordered: true });
      }
    } else if (phase === 'unknown' && notice !== reconnecting) {
      store.setState({ notice: reconnecting });
    }
  }

  state.subscribe(() => {
    followSelection();
    followRun();
  });

  /** A film that is lengthened stays, and the longer one gets another card. */
  const isOneOf = (clips: ConcatParams['clips'], nodeId: string | null) =>
    nodeId !== null && clips.some(({ source_node_id: id }) => document.keyOf(id) === document.keyOf(nodeId));

  /** With what the canvas holds now. Fails with the reason why the videos can't be joined. */
  function check(params: ConcatParams, otherwise = '视频拼接当前不可用'): ConcatParams {
    const { models, nodes } = state.getState();
    const refusal = actionRefusal(models, 'video_concat', otherwise);
    if (refusal) throw new Refusal(refusal);
    return validateConcatParams(params, nodes);
  }

  /** The card of an order whose answer was lost. */
  async function findTarget(): Promise<CanvasNode | undefined> {
    if (store.getState().phase !== 'create-unknown') return undefined;
    if (!(await document.reload())) throw new Refusal(cardUnknown);
    const isAskedFor = ({ position: { x, y } }: CanvasNode) => x === askedPlace?.x && y === askedPlace.y;
    const isUnused = (node: CanvasNode) => isFilmNode(node) && !isNodeBusy(node) && nodeMediaAddress(node) === '';
    return state.getState().nodes.find((node) => isAskedFor(node) && isUnused(node));
  }

  async function makeTarget({ clips }: ConcatParams): Promise<string | undefined> {
    const found = await findTarget();
    const source = nodeOf(clips[0]?.source_node_id ?? '');
    if (!source || !isOpen()) return undefined;
    store.setState({ phase: 'create-unknown' });
    const { position, size } = source;
    const wanted = { ...canvasNodeDefaultSize, x: position.x + size.width + besideSource, y: position.y };
    askedPlace = found?.position ?? roundedPoint(freePlace(wanted, state.getState().nodes.map(boxOf)));
    const node = found ?? (await changes.addNode('video', askedPlace));
    if (!isOpen()) return undefined;
    if (!node && state.getState().conflict) {
      // The service has refused it, so there is none.
      store.setState({ phase: 'idle' });
      throw new Refusal('拼接操作未完成，请重试');
    }
    if (!node) throw new Refusal(cardUnknown);
    store.setState({ targetId: node.id, phase: 'idle' });
    changeForm({ filmKey: document.keyOf(node.id) });
    selectArrived(node.id);
    bringIntoSight(node);
    return node.id;
  }

  /** Ends early when the canvas is left: nothing has been paid for until the last step. */
  async function order(given: ConcatParams): Promise<void> {
    const { targetId: taken } = store.getState();
    const targetId = isOneOf(given.clips, taken) ? null : taken;
    const setbackSince = document.setbacks.watch();
    check(given, '视频拼接能力尚未确认');
    const known = targetId === null ? undefined : nodeOf(targetId);
    if (targetId !== null && !(known && isFilmNode(known) && (targetId !== existingTargetId || joinsVideos(known)))) {
      throw new Refusal('拼接目标已不可用，请重新选择');
    }
    if (!(await layout.flushLayout())) throw new Refusal('布局尚未保存，请重试');
    if (!isOpen()) return;
    const params = check(given);
    store.setState({ initialParams: params });
    const id = targetId ?? (await makeTarget(params));
    if (!id || !isOpen()) return;
    const spec = { action: 'video_concat', params };
    const settings = { media_type: 'video', canvas_derivative_spec: spec };
    const isSaved = await changes.patchNode(id, { title: '拼接视频', editor_state: settings });
    if (!isOpen()) return;
    if (!isSaved) throw new Refusal('拼接参数未能保存，请重试；尚未运行');
    check(params);
    const earlierRunId = state.getState().runs[id]?.run_id;
    store.setState({ phase: 'unknown', runId: undefined, earlierRunId, earlierVersion: nodeOf(id)?.current_version });
    changeForm({ isUnordered: false });
    await preparation.runNode(id, { setbackSince });
  }

  return {
    concat: store,

    async submitConcat(params) {
      const { targetId, isBusy } = store.getState();
      const { loading, submittingNodeIds, recoveryNodeIds } = state.getState();
      const target = nodeOf(targetId ?? '');
      if (!isOpen() || isBusy || loading || submittingNodeIds.has(targetId ?? '')) return;
      store.setState({ isBusy: true, error: '', notice: '' });
      try {
        if (target && (isNodeBusy(target) || recoveryNodeIds.has(target.id))) {
          // What was known before the run that is looked for stays the measure.
          if (store.getState().phase !== 'unknown') {
            const earlierVersion = target.current_version;
            store.setState({ phase: 'unknown', runId: undefined, earlierRunId: undefined, earlierVersion });
          }
          await recoverGeneration(target.id);
        } else {
          await order(params);
        }
      } catch (error) {
        if (isOpen()) store.setState({ error: canvasErrorText(error, '拼接操作未完成，请重试') });
      }
      if (!isOpen()) return;
      store.setState({ isBusy: false });
      const ordered = nodeOf(store.getState().targetId ?? '');
      // Once another card is selected, or none, the next videos get a card of their own.
      if (ordered && joinsVideos(ordered)) existingTargetId = ordered.id;
      followRun();
      followSelection();
    },

    joinAgain(node) {
      screen.setState({ panel: 'concat' });
      const { isBusy, targetId } = store.getState();
      if (isBusy || node.id === targetId) return;
      existingTargetId = node.id;
      store.setState(startAt(node), true);
    },
  };
}

export type ConcatStore = Pick<StoreApi<ConcatState>, 'getState' | 'getInitialState' | 'subscribe'>;

const joinsVideos = (node: CanvasNode) => derivativeSpecOf(node)?.action === 'video_concat';

const startAt = (target: CanvasNode | undefined): ConcatState => ({
  targetId: target?.id ?? null,
  initialParams: (target && (derivativeSpecOf(target)?.params as unknown as ConcatParams)) ?? null,
  phase: 'idle',
  isBusy: false,
  error: '',
  notice: '',
});

const joined: Partial<ConcatState> = { phase: 'succeeded', notice: '视频拼接完成' };

function outcomeOf({ status, error_message }: CanvasRun): Partial<ConcatState> {
  if (status === 'succeeded') return joined;
  if (status === 'failed') {
    return { phase: status, error: canvasErrorText(new Error(error_message ?? ''), '视频拼接失败，可修改片段后重试') };
  }
  return { phase: 'cancelled', error: '原任务已取消；取消不保证已停止服务端处理' };
}
