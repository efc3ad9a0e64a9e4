/*
 * Lays out the choices for a whole set and, in tabs below, its results or the earlier tasks. The
 * selects keep nothing themselves: each reads the designer state and writes back through the work,
 * so a change of model redraws the options of the other three. While the designer is busy, all
 * four are locked. Only the open tab is local, and showing a task from the history turns it back
 * to the results.
 */
import { useState } from 'react';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { capabilityTierOptions } from '../../forms/fields/tier-and-ratio.ts';
import { type Choice, FieldGrid, Select, Tabs } from '../../ui/index.ts';
import { isBusy } from './designer-state.ts';
import type { DesignerWork } from './designer-work.ts';
import { ratiosOfModel, setModelLabel, setModelOptions, setResolutionsOf, takesFormat } from './set-choices.ts';
import { SetHistory } from './set-history.tsx';
import { SetResults } from './set-results.tsx';
import { useDesigner } from './use-designer-work.ts';

/**
 * The type of the open tab is taken from these words, so renaming one here breaks the comparisons
 * below at compile time instead of leaving a tab that can't be reached.
 */
const parts = ['生成结果', '任务历史'] as const;

/** What holds for the whole set, and below it what came of it. */
export function SetSettings({ work, businessMode }: { work: DesignerWork; businessMode: BusinessMode }) {
  const [part, setPart] = useState<(typeof parts)[number]>('生成结果');
  return (
    <>
      <FieldGrid>
        <ModelSelect work={work} />
        <RatioSelect work={work} />
        <TierSelect work={work} />
        <FormatSelect work={work} />
      </FieldGrid>
      <Tabs aria-label="任务记录" value={part} options={parts} onChange={setPart} />
      {part === '生成结果' ? (
        <SetResults work={work} />
      ) : (
        <SetHistory work={work} businessMode={businessMode} onShow={() => setPart('生成结果')} />
      )}
    </>
  );
}

function ModelSelect({ work }: { work: DesignerWork }) {
  const model = useDesigner(work, (state) => state.model);
  // One capability speaks for all models of the newer road; the older ones don't depend on it.
  const capability = useDesigner(work, (state) => state.perImageWorkflow.capability);
  const busy = useDesigner(work, isBusy);
  const options = setModelOptions.map((value) => {
    // A closed model stays in the list with the service's message behind its name. If it is the
    // chosen one, it remains the value and just can't be picked again.
    const isClosed = isOnNewerRoad(value) && !capability.available;
    const label = setModelLabel(value);
    return { value, label: isClosed ? `${label}（${capability.message}）` : label, disabled: isClosed };
  });
  // The method is handed over bare, so it has to work without being called on its object.
  return <Select<string> label="模型" value={model} options={options} disabled={busy} onChange={work.changeSetModel} />;
}

/** A choice that the model doesn't have stays visible, at the head of those that it has. */
function withChosen(options: readonly Choice<string>[], chosen: string): Choice<string>[] {
  // Copied because the caller's list is read-only and the result isn't.
  if (options.some(({ value }) => value === chosen)) return [...options];
  // With 4:5 chosen and only 1:1 on offer, the list reads 4:5（当前模型不支持）, 1:1. Without the extra
  // entry the value would match no option. It is disabled, so once left it can't be chosen again.
  return [{ value: chosen, label: `${chosen}（当前模型不支持）`, disabled: true }, ...options];
}

function RatioSelect({ work }: { work: DesignerWork }) {
  const model = useDesigner(work, (state) => state.model);
  const ratio = useDesigner(work, (state) => state.ratio);
  const capabilities = useDesigner(work, (state) => state.capabilities);
  const busy = useDesigner(work, isBusy);
  // The capabilities can narrow the ratios of a model that the service has spoken about; an empty
  // list is possible, and then the chosen ratio stands alone.
  const options = ratiosOfModel(model, capabilities).map((value) => ({ value, label: value }));
  return (
    <Select
      label="图片比例"
      value={ratio}
      options={withChosen(options, ratio)}
      disabled={busy}
      onChange={(chosen) => work.changeChoice({ ratio: chosen })}
    />
  );
}

function TierSelect({ work }: { work: DesignerWork }) {
  const model = useDesigner(work, (state) => state.model);
  const resolution = useDesigner(work, (state) => state.resolution);
  const capability = useDesigner(work, (state) => state.perImageWorkflow.capability);
  const busy = useDesigner(work, isBusy);
  // Newer models get their tiers from the service's capability, older ones from a list by model.
  // The chosen tier is passed along because, before the service has answered, it must be offered
  // as it is; otherwise withChosen would call a restored 2K unsupported.
  const options = isOnNewerRoad(model)
    ? capabilityTierOptions(capability, resolution)
    : setResolutionsOf(model).map((value) => ({ value, label: value }));
  return (
    <Select
      label="分辨率"
      value={resolution}
      options={withChosen(options, resolution)}
      disabled={busy}
      onChange={(tier) => work.changeChoice({ resolution: tier })}
    />
  );
}

/** The choice comes back with a model that takes it. */
function FormatSelect({ work }: { work: DesignerWork }) {
  const format = useDesigner(work, (state) => state.format);
  // Asks about the model, not the format, so the choice in the state is left alone when a model
  // doesn't take one.
  const isOpen = useDesigner(work, (state) => takesFormat(state.model));
  const busy = useDesigner(work, isBusy);
  // Only the display changes for such a model: the empty value matches the single option 由模型决定,
  // while the state may still hold png. Being disabled also keeps that empty value from being
  // written over the choice.
  return (
    <Select
      label="格式"
      value={isOpen ? format : ''}
      options={isOpen ? ['jpeg', 'png'] : [{ value: '', label: '由模型决定' }]}
      disabled={busy || !isOpen}
      onChange={(chosen) => work.changeChoice({ format: chosen })}
    />
  );
}
