/*
 * Offers the models a page can generate with, as a column of buttons with the chosen one pressed.
 * The two selectors decide by the page name whether they show at all and which models are listed;
 * both hand the drawing to ModelPicker. The choice lives in the parent, which gets the model's
 * value through onChange.
 */
import { baseImageModelOptions, type Option, productImageModelOptions } from '../../core/base/option-lists.ts';
import { videoModelOptions } from '../../core/base/video-options.ts';
import { SectionHead, Tag } from '../../ui/index.ts';
import s from './model-pickers.module.css';

interface ModelOption extends Option {
  /**
   * Keeps the model visible with its note, but its button can't be pressed.
   */
  disabled?: boolean;
}

interface Gpt25Capability {
  available: boolean;
  /**
   * Stands as the model's note while it isn't available.
   */
  message: string;
}

type ImageModelSelectorProps = {
  page: string;
  value: string;
  onChange: (model: string) => void;
  /**
   * Left out, the model doesn't appear at all, which differs from available being false.
   */
  gpt25Capability?: Gpt25Capability;
};

export function ImageModelSelector({ page, value, onChange, gpt25Capability }: ImageModelSelectorProps) {
  if (!['product', 'detail', 'poster'].includes(page)) return null;
  const models = imageModelsFor(page, gpt25Capability);
  return <ModelPicker title="模型选择" tag="本次生成" models={models} value={value} onChange={onChange} />;
}

/**
 * Builds the list in display order: the shared options first, then the additions for the page. A
 * poster with a capability gets all three additions, detail only the last, product only the first
 * two.
 */
function imageModelsFor(page: string, capability: Gpt25Capability | undefined): ModelOption[] {
  const isProduct = page === 'product';
  // A copy, because the pushes below would otherwise add to the shared option list on every
  // render.
  const models: ModelOption[] = [...(isProduct ? productImageModelOptions : baseImageModelOptions)];
  if (page !== 'detail') {
    // The product page is priced per 母图, the poster page per picture.
    const unit = isProduct ? '张母图' : '张';
    models.push(
      { value: 'image_nanoBanana2_1', label: 'Ombrix2.1', note: '清晰度可选；实际扣点以服务端为准' },
      { value: 'image_ombrix2_5', label: 'Ombrix2.5', note: `预计 1.00 点/${unit}；实扣以服务端为准` },
    );
  }
  // The product page never gets this model, whatever the capability says.
  if (capability && !isProduct) {
    const { available, message } = capability;
    const note = available ? '1.50 点/张' : message;
    models.push({ value: 'image_gpt_2_5', label: 'Ombrix3.5', note, disabled: !available });
  }
  return models;
}

type VideoModelSelectorProps = { page: string; value: string; onChange: (model: string) => void };

export function VideoModelSelector({ page, value, onChange }: VideoModelSelectorProps) {
  if (page !== 'video') return null;
  return (
    <>
      <ModelPicker title="视频模型" tag="Fast 默认8秒" models={videoModelOptions} value={value} onChange={onChange} />
      <p className="hint">仅开放极速规格，普通/Pro 规格不显示</p>
    </>
  );
}

type ModelPickerProps = Omit<VideoModelSelectorProps, 'page'> & {
  title: string;
  tag: string;
  models: readonly ModelOption[];
};

/**
 * Marks the model whose value equals the chosen one; when none matches, no button is pressed.
 * Pressing the chosen one calls onChange again.
 */
function ModelPicker({ title, tag, models, value, onChange }: ModelPickerProps) {
  return (
    <section className={s.picker}>
      <SectionHead title={title} end={<Tag>{tag}</Tag>} />
      {models.map((model) => (
        <button
          key={model.value}
          type="button"
          aria-pressed={model.value === value}
          disabled={model.disabled}
          onClick={() => onChange(model.value)}
        >
          <b>{model.label}</b>
          <span className="hint">{model.note}</span>
        </button>
      ))}
    </section>
  );
}
