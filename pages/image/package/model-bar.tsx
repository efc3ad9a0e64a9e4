/*
 * Offers the choice between the older model setup and the newer model for the whole package, with
 * a note on price and the reason why the newer one is closed. Options come from the form, busy
 * state and step capabilities from the work; a choice goes back to the form as a replaced set of
 * options.
 */
import { useStore } from 'zustand';
import { capabilityBeingRead } from '../../core/tasks/image-requests/workflow-capability.ts';
import { Select } from '../../ui/index.ts';
import { enabledSteps, type PackageModel, withPackageModel } from './package-options.ts';
import s from './package-page.module.css';
import type { PackageParts } from './package-parts.ts';
import { isBusy } from './package-work.ts';

const olderNote =
  '各步骤分别选择模型；详情页沿用Ombrix3.0生成链路，SKU 可选Ombrix2.0、2.1、3.0，固定 1K。实际扣点以服务端回执为准。';

/** Which models make the package. */
export function ModelBar({ work, form }: PackageParts) {
  const options = useStore(form.state, (state) => state.options);
  const busy = useStore(work.view, isBusy);
  const workflows = useStore(work.view, (view) => view.workflows);
  const steps = enabledSteps(options);
  // One enabled step that is not available closes the newer model for the whole package, so the
  // first one found is enough.
  const closed = steps.map((step) => workflows[step].capability).find(({ available }) => !available);
  // With no step enabled nothing is found closed either, hence the count.
  const isReady = steps.length > 0 && !closed;
  const price = workflows.main_images.capability.priceLabel || '各步骤独立选择服务端开放的档位';
  const note = options.model === 'legacy' ? olderNote : `${price}；整包消耗以服务端为准。`;
  // It is read within a second: the words would only flash.
  const reason = closed && closed !== capabilityBeingRead ? closed.message : '';
  return (
    <>
      <span className={s.barLabel}>素材包模型</span>
      <Select<PackageModel>
        aria-label="图片模型"
        className={s.model}
        value={options.model}
        options={[
          { value: 'legacy', label: '原有模型配置' },
          { value: 'image_gpt_2_5', label: 'Ombrix3.5', disabled: !isReady },
        ]}
        disabled={busy}
        onChange={(model) => form.replace(withPackageModel(options, model))}
      />
      <p className="hint">
        {note}
        {reason}
      </p>
    </>
  );
}
