/*
 * Draws the panel in which the settings, lasting instructions and materials of the current
 * conversation are changed. It keeps no state of its own: values come from the conversation, and
 * each change goes out through patch as the complete new value of one field, to return with the
 * next props. The settings part reports to the panel, which patches for it, while the materials
 * part calls patch itself. Without a current conversation only the header is drawn.
 */
import { X } from 'lucide-react';
import {
  allImageModelOptions,
  imageModelDisplayName,
  imageModelRatioOptions,
  imageModelResolutionOptions,
} from '../../core/contracts/image-models/catalogue.ts';
import { normalizeImageModelSelection } from '../../core/contracts/image-models/selection.ts';
import { fullTextNotice } from '../../forms/composer/prompt-text.ts';
import { canvasPicture } from '../../forms/workspace-page.ts';
import { Button, FieldGrid, IconButton, SectionHead, Select, TextArea } from '../../ui/index.ts';
import type { AgentConversation, AgentImageSettings } from '../conversation.ts';
import type { AgentWorkspaceState } from '../workspace-state.ts';
import s from './context-panel.module.css';
import { AgentMediaThumb } from './media-thumb.tsx';

/**
 * Serves both the field's limit and the notice about a full text, so the two can't drift apart.
 */
const longestWishes = 4000;

type ContextPanelProps = Pick<AgentWorkspaceState, 'current' | 'availableModels' | 'uploading' | 'patch'> & {
  onAddMaterial: () => void;
  onClose: () => void;
};

/** What holds for the whole conversation: settings of its pictures, lasting wishes, and its material. */
export function ContextPanel({ current, availableModels, onClose, ...materials }: ContextPanelProps) {
  // Read out but not removed from the rest props, because Materials needs patch as well.
  const { patch } = materials;
  return (
    <aside className={s.panel} aria-label="本次创作">
      <header>
        <b>本次创作</b>
        <IconButton kind="quiet" size="s" icon={X} label="关闭素材与设置" onClick={onClose} />
      </header>
      {current && (
        <div className={s.parts}>
          <ImageSettings
            settings={current.settings}
            availableModels={availableModels}
            onChange={(settings) => patch({ settings })}
          />
          <SectionHead title="始终保持的要求" end="随时可改" />
          <TextArea
            aria-label="始终保持的要求"
            rows={3}
            maxLength={longestWishes}
            placeholder="例如：人物不变、服装印花准确、自然摄影质感。"
            hint="这些要求会随每一轮对话一起带上。临时修改直接在对话里说。"
            error={fullTextNotice(current.instructions.length, longestWishes)}
            value={current.instructions}
            onChange={(instructions) => patch({ instructions })}
          />
          <Materials conversation={current} {...materials} />
        </div>
      )}
    </aside>
  );
}

interface ImageSettingsProps {
  settings: AgentImageSettings;
  availableModels: readonly string[];
  /**
   * Receives complete settings, not just the changed field, because they replace the old ones as a
   * whole.
   */
  onChange: (settings: AgentImageSettings) => void;
}

/**
 * A new model or resolution goes through normalizeImageModelSelection together with the other
 * settings. A new ratio is set directly, since its options are already those for the current model
 * and resolution.
 */
function ImageSettings({ settings, availableModels, onChange }: ImageSettingsProps) {
  // If resolution or ratio is empty, the selects show '1K' or '3:4'. That is display only and
  // writes nothing to the settings.
  const { model, resolution, ratio } = settings;
  // Keeps the catalogue's order and leaves out available models that the catalogue doesn't list.
  const models = allImageModelOptions.filter(({ value }) => availableModels.includes(value));
  const isOpen = availableModels.includes(model);
  // A conversation may still hold a model that is not available now. It is then put first as a
  // disabled option, so that the select has an entry for its value without offering it as a
  // choice.
  const closed = { value: model, label: `${imageModelDisplayName(model)}（暂未连接）`, disabled: true };
  return (
    <>
      <SectionHead title="生成参数" />
      <Select
        label="图片模型"
        value={model}
        options={isOpen ? models : [closed, ...models]}
        onChange={(chosen) => onChange(normalizeImageModelSelection(chosen, settings))}
      />
      <FieldGrid>
        <Select
          label="清晰度"
          value={resolution || '1K'}
          options={imageModelResolutionOptions(model)}
          onChange={(tier) => onChange(normalizeImageModelSelection(model, { ...settings, resolution: tier }))}
        />
        <Select
          label="比例"
          aria-label="图片比例"
          value={ratio || '3:4'}
          options={imageModelRatioOptions(model, resolution)}
          onChange={(chosen) => onChange({ ...settings, ratio: chosen })}
        />
      </FieldGrid>
    </>
  );
}

function Materials({
  conversation: { assets, selectedAssetIds },
  uploading,
  patch,
  onAddMaterial,
}: Pick<ContextPanelProps, 'uploading' | 'patch' | 'onAddMaterial'> & { conversation: AgentConversation }) {
  // The shorter list tells that the id was selected. With a and b selected, toggling a leaves [b],
  // which is shorter and is sent; toggling c leaves both, so c is added at the end. A new array is
  // made each time, and the conversation's own stays as it was.
  const toggle = (id: string) => {
    const others = selectedAssetIds.filter((selected) => selected !== id);
    patch({ selectedAssetIds: others.length < selectedAssetIds.length ? others : [...others, id] });
  };
  // A click on a thumb selects or deselects it rather than opening it. The button for adding
  // material stands only in the empty list; the canvas hint depends on the id prefix alone.
  return (
    <>
      <SectionHead title="对话素材" end={`${assets.length} 个`} />
      {assets.length > 0 ? (
        <div className={s.materials}>
          {assets.map((asset) => (
            <span key={asset.id} title={asset.name}>
              <AgentMediaThumb
                asset={asset}
                fill
                selected={selectedAssetIds.includes(asset.id)}
                onOpen={() => toggle(asset.id)}
              />
            </span>
          ))}
        </div>
      ) : (
        <div className={s.none}>
          <Button wide busy={uploading && '正在添加…'} onClick={onAddMaterial}>
            放入图片或视频
          </Button>
          <p className="hint">上传的素材会一直留在这里</p>
        </div>
      )}
      {assets.some(({ id }) => id.startsWith(canvasPicture)) && <p className="hint">已带入画布选中的素材</p>}
    </>
  );
}
