/*
 * Shows the settings of a package as a row of tabs, one for each kind of picture and a last one to
 * run it. The open tab is the only state kept here; options and progress come from the stores of
 * form and work. PackageSettings picks between the run panel and PackageStepOptionsPanel, which
 * hands the current options and workflows to the panel of the open step.
 */
import { type ReactNode, useState } from 'react';
import { useStore } from 'zustand';
import { Button, Tabs } from '../../ui/index.ts';
import { DetailStep } from './detail-step.tsx';
import { MainStep } from './main-step.tsx';
import s from './package-page.module.css';
import type { PackageParts } from './package-parts.ts';
import { RunPanel } from './run-panel.tsx';
import { SkuStep } from './sku-step.tsx';
import type { StepProps } from './step-frame.tsx';
import { WhiteStep } from './white-step.tsx';

type PackageTab = 'main' | 'white' | 'detail' | 'sku' | 'run';

/**
 * The order is also the path of the two buttons, which move by place in this list.
 */
const packageWizardTabs: { value: PackageTab; label: string }[] = [
  { value: 'main', label: '主图参数' },
  { value: 'white', label: '白底图参数' },
  { value: 'detail', label: '详情页参数' },
  { value: 'sku', label: 'SKU 参数' },
  { value: 'run', label: '执行' },
];

/**
 * The run tab is missing on purpose of the types: it has its own panel, and the tab type of
 * PackageStepOptionsPanel is taken from these keys.
 */
const stepPanels = { main: MainStep, white: WhiteStep, detail: DetailStep, sku: SkuStep };

type PackageSettingsProps = PackageParts & {
  /**
   * Closes the fields of the steps and their two buttons; the tabs and the run panel stay outside
   * the fieldset.
   */
  isLocked: boolean;
  outputRoot: string;
  onRoot: (folder: string) => void;
};

/** What is made of every product, step by step, and the button that starts it. */
export function PackageSettings({ work, form, isLocked, outputRoot, onRoot }: PackageSettingsProps) {
  const [tab, setTab] = useState<PackageTab>('main');
  const place = packageWizardTabs.findIndex(({ value }) => value === tab);
  // Beyond either end the list gives undefined and the tab stays: from place 0, a step of -1 looks
  // up index -1. From 'sku' at place 3, one step on opens 'run'.
  const move = (by: number) => setTab(packageWizardTabs[place + by]?.value ?? tab);
  return (
    <section className={s.settings}>
      <header className={s.steps}>
        <Tabs numbered aria-label="素材包参数配置" value={tab} options={packageWizardTabs} onChange={setTab} />
        <p className="hint">按步骤配置每类素材参数，执行后为每个商品单独生成素材包。</p>
      </header>
      {tab === 'run' ? (
        <RunPanel work={work} form={form} outputRoot={outputRoot} onRoot={onRoot} />
      ) : (
        <fieldset disabled={isLocked}>
          <PackageStepOptionsPanel tab={tab} work={work} form={form}>
            <Button disabled={place === 0} onClick={() => move(-1)}>
              上一步
            </Button>
            <Button kind="primary" onClick={() => move(1)}>
              下一步
            </Button>
          </PackageStepOptionsPanel>
        </fieldset>
      )}
    </section>
  );
}

type PackageStepOptionsPanelProps = PackageParts & { tab: keyof typeof stepPanels; children: ReactNode };

function PackageStepOptionsPanel({ tab, work, form, children }: PackageStepOptionsPanelProps) {
  // Read here and not in the parent, so a changed option renders only this panel again.
  const options = useStore(form.state, (state) => state.options);
  const workflows = useStore(work.view, (view) => view.workflows);
  // JSX needs the capital letter to take this for a component. Each tab has another component, so
  // React drops a panel's own state when the tab changes.
  const Panel = stepPanels[tab];
  const props: StepProps = { work, form, options, workflows, children };
  return <Panel {...props} />;
}
