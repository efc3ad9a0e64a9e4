import { verifiedPoseModel } from '../../core/api/pose/receipts.ts';
import type { PoseCapabilities, PoseModel, PoseModelOption } from '../../core/api/pose/requests.ts';
import type { PoseMode } from '../../core/api/pose/task-view.ts';
import { newestOnly } from '../../core/base/newest-only.ts';
import { mannequinCondition } from '../assets/pose-condition.ts';
import type { PoseFolderBatch } from '../folder/folder-batch.ts';
import { usablePoseModels } from '../requests/pose-models.ts';
import type { PoseBase } from './pose-base.ts';
import type { ModelChoice, PoseView } from './pose-view.ts';

/** Computed once for each reply: asked at every change on the page. */
const usable = new WeakMap<PoseCapabilities, PoseModel[]>();

export function usableModels({ capabilities }: Pick<PoseView, 'capabilities'>): PoseModel[] {
  if (!capabilities) return [];
  const models = usable.get(capabilities) ?? usablePoseModels(capabilities);
  usable.set(capabilities, models);
  return models;
}

export const selectedModel = (view: PoseView): PoseModel | undefined =>
  usableModels(view).find(({ modelId }) => modelId === view.choice.modelId);

export function selectedOption(view: PoseView): PoseModelOption | undefined {
  const { options = [] } = selectedModel(view) ?? {};
  return options[view.choice.optionIndex] ?? options[0];
}

/** Whether the folder that has begun decides about model, size and poses. */
export const isFrozen = ({ mode, folderMode, folderPlan }: PoseView): boolean =>
  mode === 'image' && folderMode && folderPlan !== undefined;

const conditionOf = (mode: PoseMode) => (mode === 'text' ? undefined : mannequinCondition.conditionKind);

/** Which modes are open, and with which models and sizes. */
export function createModelChoices(base: PoseBase) {
  const { apiClient, view, folders, isShown } = base;
  const beginCheck = newestOnly();
  const beginLoad = newestOnly();

  /** Gives what takes the answer: what the seller has chosen since the question stays. */
  function ask() {
    const fill = base.asked();
    return (capabilities: PoseCapabilities, plan: PoseFolderBatch | null): void => {
      view.setState({ capabilities, capabilitiesLoading: false });
      fill({ choice: firstChoice(capabilities, plan) });
    };
  }

  function firstChoice(capabilities: PoseCapabilities, plan: PoseFolderBatch | null): ModelChoice {
    const models = usableModels({ capabilities });
    const byId = (id: string | undefined) => models.find(({ modelId }) => modelId === id);
    const model = byId(plan?.modelId) ?? byId(verifiedPoseModel) ?? models[0];
    const options = model?.options ?? [];
    const planned = options.findIndex(
      ({ sizeTier, generationMode, aspectRatios }) =>
        plan?.sizeTier === sizeTier &&
        plan.generationMode === generationMode &&
        aspectRatios.includes(plan.aspectRatio),
    );
    const optionIndex = Math.max(0, planned);
    return {
      modelId: model?.modelId ?? '',
      optionIndex,
      ...firstOf(options[optionIndex]),
      ...(planned >= 0 && plan && { aspectRatio: plan.aspectRatio }),
    };
  }

  /** Changes a choice that the folder under way has fixed. */
  function change(what: string, changes: (choice: ModelChoice) => Partial<ModelChoice>): void {
    if (isFrozen(view.getState())) {
      base.show(`当前批次${what}已冻结；请完成或新建批次。`);
      return;
    }
    base.change(({ choice }) => ({ choice: { ...choice, ...changes(choice) } }));
    base.bumpInputVersion();
  }

  return {
    /** The folder that has begun is ordered with its own settings, whatever was chosen beside it. */
    showFrozen(): void {
      const { capabilities, folderPlan } = view.getState();
      if (!isFrozen(view.getState()) || !capabilities || !folderPlan) return;
      base.change({ choice: firstChoice(capabilities, folderPlan) });
    },

    /** Asks the service which of the modes besides 以图换姿 are open. */
    async checkModes(): Promise<void> {
      const isNewest = beginCheck();
      const apply = ask();
      const { isSameMode } = base.remember();
      const { mode } = view.getState();
      const isNewestLoad = mode === 'image' ? () => false : beginLoad();
      const isCurrent = () => isNewest() && isShown();
      const answersMode = () => isCurrent() && isSameMode() && isNewestLoad();
      view.setState({
        modeAvailability: { smart: 'checking', text: 'checking' },
        ...(mode !== 'image' && { capabilitiesLoading: true, capabilitiesFailed: false }),
      });
      const check = async (probed: 'smart' | 'text') => {
        const found = (availability: PoseView['modeAvailability']['smart']) =>
          view.setState(({ modeAvailability }) => ({
            modeAvailability: { ...modeAvailability, [probed]: availability },
          }));
        try {
          const capabilities = await apiClient.getPoseCapabilities(probed, conditionOf(probed));
          if (isCurrent()) found(usableModels({ capabilities }).length > 0 ? 'available' : 'unavailable');
          if (mode === probed && answersMode()) apply(capabilities, null);
        } catch {
          if (isCurrent()) found('error');
          if (mode === probed && answersMode()) view.setState(loadFailed);
        }
      };
      await Promise.all([check('smart'), check('text')]);
    },

    async loadModeCapabilities(): Promise<void> {
      const isNewest = beginLoad();
      const apply = ask();
      const { isSameMode } = base.remember();
      const isCurrent = () => isNewest() && isShown() && isSameMode();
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
        if (isCurrent()) apply(capabilities, mode === 'image' ? folders.read() : null);
      } catch {
        if (!isCurrent()) return;
        view.setState(loadFailed);
        base.show(noModels, 'danger');
      }
    },

    changeModel: (modelId: string): void =>
      change('模型', () => {
        const model = usableModels(view.getState()).find((usableModel) => usableModel.modelId === modelId);
        return { modelId, optionIndex: 0, ...firstOf(model?.options[0]) };
      }),
    changeOption: (optionIndex: number): void =>
      change('规格', ({ aspectRatio }) => {
        const ratios = selectedModel(view.getState())?.options[optionIndex]?.aspectRatios ?? [];
        return { optionIndex, aspectRatio: ratios.includes(aspectRatio) ? aspectRatio : (ratios[0] ?? '') };
      }),
    changeRatio: (aspectRatio: string): void => change('画面比例', () => ({ aspectRatio })),
    changeCount: (count: number): void => change('张数', () => ({ count })),
  };
}

const noModels = '暂时无法获取可用模型，请重新加载';
const loadFailed = { capabilities: undefined, capabilitiesFailed: true, capabilitiesLoading: false };

const firstOf = (option: PoseModelOption | undefined) => ({
  count: option?.countValues[0] ?? 1,
  aspectRatio: option?.aspectRatios[0] ?? '',
});
