/*
 * Keeps the seller's choice of model, size, ratio and count in line with what the service offers
 * for the current mode. A reply is reduced to its usable models, the choice is checked against
 * them, and a choice that no longer fits is replaced by the first form of a model. Once a folder
 * run has begun, its own settings are shown and changes are refused. Checking the modes and
 * loading one mode both can deliver capabilities, so they share a counter that lets only the
 * newest of them fill the fields.
 */
import type { PoseCapabilities, PoseModel, PoseModelOption } from '../../core/api/pose/requests.ts';
import type { PoseMode } from '../../core/api/pose/task-view.ts';
import { newestOnly } from '../../core/base/newest-only.ts';
import { mannequinCondition } from '../assets/pose-condition.ts';
import { settingsOf } from '../folder/folder-batch.ts';
import { poseCountChoices, usablePoseModels } from '../requests/pose-models.ts';
import type { PoseBase } from './pose-base.ts';
import { firstForm, type ModelChoice, type PoseView } from './pose-view.ts';

/** Computed once for each reply: asked at every change on the page. */
const usable = new WeakMap<PoseCapabilities, PoseModel[]>();

/**
 * The reply object itself is the key, so a new reply is computed afresh and an old one can be
 * collected together with its models. Callers get the same array each time and must not change it
 * in place.
 */
export function usableModels({ capabilities }: Pick<PoseView, 'capabilities'>): PoseModel[] {
  if (!capabilities) return [];
  const models = usable.get(capabilities) ?? usablePoseModels(capabilities);
  usable.set(capabilities, models);
  return models;
}

/** Whether the folder that has begun decides about model, size and poses. */
export const isFrozen = ({ mode, folderMode, folderPlan }: PoseView): boolean =>
  mode === 'image' && folderMode && folderPlan !== undefined;

/** What the fields show. A folder that has begun has settings of its own; the seller's wait beside them. */
export const shownChoice = (view: PoseView): ModelChoice => ({
  ...view.choice,
  ...(isFrozen(view) && view.folderPlan && settingsOf(view.folderPlan)),
});

const modelOf = (view: PoseView, { modelId }: ModelChoice): PoseModel | undefined =>
  usableModels(view).find((model) => model.modelId === modelId);

/** Undefined: the service doesn't have model, size and ratio together. */
const optionOf = (view: PoseView, choice: ModelChoice): PoseModelOption | undefined =>
  modelOf(view, choice)?.options.find(
    ({ sizeTier, generationMode, aspectRatios }) =>
      sizeTier === choice.sizeTier &&
      generationMode === choice.generationMode &&
      aspectRatios.includes(choice.aspectRatio),
  );

/**
 * Goes by the choice on show, so during a frozen folder run it gives the model of that run and not
 * the one the seller's own choice names.
 */
export const selectedModel = (view: PoseView) => modelOf(view, shownChoice(view));
export const selectedOption = (view: PoseView) => optionOf(view, shownChoice(view));

/** The same for as long as the service offers it. */
export function offeredChoice(view: PoseView, choice: ModelChoice): ModelChoice {
  // Model, size, generation mode and ratio must all match one option; a ratio that only another
  // option has leaves this undefined.
  const option = optionOf(view, choice);
  // The poses decide how many pictures there are.
  const hasCount = view.mode === 'image' || poseCountChoices(view.mode, option?.countValues).includes(choice.count);
  // Without capabilities there is nothing to judge by, so the choice survives a load that is
  // running or has failed. Otherwise a count can also cost it its place: outside image mode, 4 is
  // replaced if the choices are 1 and 2.
  if (!view.capabilities || (option && hasCount)) return choice;
  const models = usableModels(view);
  return firstOf(models.find(({ modelId }) => modelId === 'image_gpt_2_5') ?? models[0]);
}

/**
 * Text mode works without a pose picture, so no condition is sent for it.
 */
const conditionOf = (mode: PoseMode) => (mode === 'text' ? undefined : mannequinCondition.conditionKind);

/** Which modes are open, and with which models and sizes. */
export function createModelChoices(base: PoseBase) {
  const { apiClient, view, isShown } = base;
  // Two counters, because a check answers two questions. A later loadModeCapabilities outdates
  // what the check would put into the fields, but not what it finds out about the modes being
  // open.
  const beginCheck = newestOnly();
  const beginLoad = newestOnly();

  function apply(capabilities: PoseCapabilities): void {
    // Has to come before the change below: offeredChoice reads the capabilities from the state and
    // would otherwise judge by the previous reply.
    view.setState({ capabilities, capabilitiesLoading: false });
    base.change((state) => ({ choice: offeredChoice(state, state.choice) }));
  }

  /** Changes a choice that the folder under way has fixed. */
  function change(what: string, changes: (choice: ModelChoice) => Partial<ModelChoice>): void {
    // The fields show the folder's settings at this point, so a change to the seller's choice
    // would not be visible in them.
    if (isFrozen(view.getState())) {
      base.show(`当前批次${what}已冻结；请完成或新建批次。`);
      return;
    }
    // Merged over the choice, so fields that aren't named stay. An empty change keeps the choice
    // as it is, yet the input version still rises.
    base.change(({ choice }) => ({ choice: { ...choice, ...changes(choice) } }));
    base.bumpInputVersion();
  }

  return {
    /** Asks the service which of the modes besides 以图换姿 are open. */
    async checkModes(): Promise<void> {
      const isNewest = beginCheck();
      const { isSameMode } = base.remember();
      const { mode } = view.getState();
      // Neither probe asks about image mode, so there beginLoad isn't called: it would outdate a
      // load of the image capabilities that is still running.
      const isNewestLoad = mode === 'image' ? () => false : beginLoad();
      const isCurrent = () => isNewest() && isShown();
      // Stricter than isCurrent: availability counts for the page in any mode, while capabilities
      // may only be applied if the mode is unchanged and no newer load has begun.
      const answersMode = () => isCurrent() && isSameMode() && isNewestLoad();
      view.setState({
        modeAvailability: { smart: 'checking', text: 'checking' },
        ...(mode !== 'image' && { capabilitiesLoading: true, capabilitiesFailed: false }),
      });
      const check = async (probed: 'smart' | 'text') => {
        // Merges into the latest state, since the two probes end in any order and each must keep
        // the other's answer.
        const found = (availability: PoseView['modeAvailability']['smart']) =>
          view.setState(({ modeAvailability }) => ({
            modeAvailability: { ...modeAvailability, [probed]: availability },
          }));
        try {
          const capabilities = await apiClient.getPoseCapabilities(probed, conditionOf(probed));
          // A reply without a usable model closes the mode just as an offer that isn't there
          // would; `error` is kept for requests that failed.
          if (isCurrent()) found(usableModels({ capabilities }).length > 0 ? 'available' : 'unavailable');
          if (mode === probed && answersMode()) apply(capabilities);
        } catch {
          if (isCurrent()) found('error');
          if (mode === probed && answersMode()) view.setState(loadFailed);
        }
      };
      // Each probe catches its own failure, so one mode that can't be reached doesn't hide the
      // answer about the other.
      await Promise.all([check('smart'), check('text')]);
    },

    async loadModeCapabilities(): Promise<void> {
      const isNewest = beginLoad();
      const { isSameMode } = base.remember();
      const isCurrent = () => isNewest() && isShown() && isSameMode();
      // The mode is taken once, before the request. isSameMode then drops the answer if the seller
      // has moved to another mode meanwhile.
      const { mode, capabilities: known, notice } = view.getState();
      // A run may have failed while another page was shown: that is still to be read.
      const isUnread = notice?.tone === 'danger' && notice.text !== noModels;
      view.setState({
        // What is shown stays until the answer: the fields would jump at each visit.
        capabilities: known?.mode === mode ? known : undefined,
        capabilitiesLoading: true,
        capabilitiesFailed: false,
        notice: isUnread ? notice : undefined,
      });
      try {
        const capabilities = await apiClient.getPoseCapabilities(mode, conditionOf(mode));
        if (isCurrent()) apply(capabilities);
      } catch {
        // A failure that comes late must not wipe the capabilities that a newer load or another
        // mode has brought.
        if (!isCurrent()) return;
        view.setState(loadFailed);
        base.show(noModels, 'danger');
      }
    },

    changeModel: (modelId: string): void =>
      change('模型', () => {
        // Size, ratio and count start over with the model's first ones, as the old values may not
        // exist there. An id that isn't offered ends in the first form's choice.
        const model = usableModels(view.getState()).find((usableModel) => usableModel.modelId === modelId);
        return firstOf(model);
      }),
    changeOption: (optionIndex: number): void =>
      change('规格', ({ aspectRatio }) => {
        const option = selectedModel(view.getState())?.options[optionIndex];
        if (!option) return {};
        const { sizeTier, generationMode, aspectRatios } = option;
        // Keeps the ratio if the new size has it. From 3:4 to a size with 1:1 and 3:4 it stays
        // 3:4; to one with 1:1 and 16:9 it becomes 1:1. The count isn't touched.
        const ratio = aspectRatios.includes(aspectRatio) ? aspectRatio : (aspectRatios[0] ?? '');
        return { sizeTier, generationMode, aspectRatio: ratio };
      }),
    changeRatio: (aspectRatio: string): void => change('画面比例', () => ({ aspectRatio })),
    changeCount: (count: number): void => change('张数', () => ({ count })),
  };
}

/**
 * Also serves as a mark: loadModeCapabilities compares the notice with this text to tell its own
 * earlier failure, which it clears, from a failed run that is still to be read.
 */
const noModels = '暂时无法获取可用模型，请重新加载';
/**
 * Without capabilities usableModels is empty and offeredChoice leaves the choice alone, so the
 * seller's settings are still there after a reload that succeeds.
 */
const loadFailed = { capabilities: undefined, capabilitiesFailed: true, capabilitiesLoading: false };

/**
 * Takes the first option with its first ratio and first count: counts of 2 and 4 give 2, an empty
 * list gives 1. A missing model, or one without options, falls back to the choice of the first
 * form.
 */
function firstOf(model: PoseModel | undefined): ModelChoice {
  const [option] = model?.options ?? [];
  if (!model || !option) return firstForm.choice;
  const { sizeTier, generationMode, aspectRatios, countValues } = option;
  const [aspectRatio = ''] = aspectRatios;
  return { modelId: model.modelId, sizeTier, generationMode, aspectRatio, count: countValues[0] ?? 1 };
}
