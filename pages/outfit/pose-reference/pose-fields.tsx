/*
 * Draws the form of the pose page: the model, the garments, the prompt, the bound poses, the way
 * of choosing them and the picture parameters. It keeps no values of its own. What is shown comes
 * from the form that the caller passes in, and changes go to methods of the workspace, whose next
 * form brings them back. Locked and blocked both disable the fields, but only a blocked form shows
 * its reason and a way to reload.
 */
import { Plus } from 'lucide-react';
import { smallPreviewAddress } from '../../../bridge/small-previews.ts';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { characterCount, clampPromptText, fullTextNotice } from '../../forms/composer/prompt-text.ts';
import { DropTarget, LinkButton, SectionHead, Segmented, TextArea, Thumb } from '../../ui/index.ts';
import { BlockedMessage } from '../workspace/blocked-message.tsx';
import { useFileChooser } from '../workspace/file-chooser.tsx';
import { GarmentRows } from '../workspace/garment-rows.tsx';
import { ParameterFields } from '../workspace/parameter-fields.tsx';
import { BoundPoses } from './bound-poses.tsx';
import s from './pose-fields.module.css';
import type { PoseForm } from './pose-form.ts';
import { poseGenerationPromptMaxCharacters } from './pose-task.ts';
import type { PoseWorkspace } from './pose-workspace.ts';
import { poseTotalOf } from './submit-button.ts';

/**
 * Shared by the model and the garments, for choosing files as well as dropping them.
 */
const accept = 'image/jpeg,image/png,image/webp,image/avif';

/**
 * The values are those that a stored draft may have as its mode; reading refuses others.
 */
const modes = [
  { value: 'random', label: '随机选取' },
  { value: 'sequence', label: '按顺序选取' },
] as const;

/**
 * The form comes beside the workspace because the caller subscribes to it; reading it from the
 * workspace here wouldn't draw the fields again.
 */
type PoseFieldsProps = {
  work: PoseWorkspace;
  apiClient: ApiClient;
  form: PoseForm;
  isLocked: boolean;
  isBlocked: boolean;
  /** Why the form is blocked. */
  message: string;
};

/** One model, its clothes, what the pictures should look like, and the poses for them. */
export function PoseFields({ work, apiClient, form, isLocked, isBlocked, message }: PoseFieldsProps) {
  const { model, garments, quantities, settings } = form;
  const disabled = isLocked || isBlocked;
  // The page works out its total with the same function, so the error above 100 appears when its
  // button is held back.
  const total = poseTotalOf(form);
  // One count feeds both the note and the notice. The text is clamped on each change, so pasting
  // too much fills the field up to the limit and brings the notice instead of being refused.
  const length = characterCount(settings.prompt);
  return (
    <>
      {isBlocked && <BlockedMessage text={message} onRead={work.reload} />}
      <ModelPicture work={work} model={model} disabled={disabled} />
      <Garments work={work} garments={garments} quantities={quantities} disabled={disabled} />
      <TextArea
        label="提示词"
        note={`${length}/${poseGenerationPromptMaxCharacters}`}
        error={fullTextNotice(length, poseGenerationPromptMaxCharacters)}
        rows={5}
        placeholder="描述想生成的场景、风格和画面要求，例如：自然光摄影，完整展示服装，背景干净。"
        value={settings.prompt}
        disabled={disabled}
        onChange={(text) => work.changeSettings({ prompt: clampPromptText(text, poseGenerationPromptMaxCharacters) })}
      />
      <BoundPoses work={work} apiClient={apiClient} pool={form.pool} disabled={disabled} />
      <Segmented
        label="选取方式"
        note={`本批生成 ${total} 张`}
        value={settings.mode}
        options={modes}
        disabled={disabled}
        hint={drawingNote(form)}
        error={total > 100 && '单批最多生成 100 张，请调整各图片的数量。'}
        onChange={(mode) => work.changeSettings({ mode })}
      />
      <ParameterFields
        settings={settings}
        capabilityOf={work.capabilityOf}
        disabled={disabled}
        onChange={work.changeSettings}
      />
    </>
  );
}

/**
 * Tells how the poses will be shared out. The note on rotation goes before those on the mode,
 * since it holds for both.
 */
function drawingNote({ garments, quantities, pool, settings }: PoseForm): string {
  // One garment with more pictures than there are poses is enough: with 3 poses, a quantity of 4
  // rotates and 3 doesn't. An empty pool has nothing to rotate, so it falls through to the note
  // for the mode.
  const rotates = pool.length > 0 && garments.some(({ id }) => (quantities[id] ?? 0) > pool.length);
  if (rotates) return '姿势数量不足时轮换使用，生成张数保持不变。';
  return settings.mode === 'random' ? '每套服装优先分配不同姿势。' : '每套服装按姿势库顺序依次分配。';
}

type PartProps = { work: PoseWorkspace; disabled: boolean };

/**
 * Shows the chosen model with ways to replace or remove it, or a place to drop one. Choosing and
 * dropping both end in setModelFile, so a new picture takes the same path as the first.
 */
function ModelPicture({ work, model, disabled }: PartProps & Pick<PoseForm, 'model'>) {
  // The hook stands above the branch because hooks must run in the same order at each drawing,
  // with or without a model.
  const chooser = useFileChooser({ name: '替换模特图', accept, onFiles: work.setModelFile });
  return (
    <>
      <SectionHead
        title="模特图"
        note="固定人物长相与身材"
        end={
          model && (
            <LinkButton disabled={disabled} onClick={chooser.open}>
              替换模特图
            </LinkButton>
          )
        }
      />
      {chooser.input}
      {model ? (
        <div className={s.model}>
          <Thumb
            src={smallPreviewAddress(model.asset.thumbnailUrl)}
            label="模特"
            action={`模特图：${model.name}`}
            hint={model.name}
            onRemove={disabled ? undefined : work.clearModel}
            removeLabel="移除模特图"
          />
          <span className="cut" title={model.name}>
            {model.name}
          </span>
        </div>
      ) : (
        <DropTarget
          title="上传模特图"
          hint="一张模特图，用于全部服装"
          accept={accept}
          multiple={false}
          disabled={disabled}
          onFiles={work.setModelFile}
        />
      )}
    </>
  );
}

/**
 * Lists the garments with their quantities. The drop target stays below the rows in a smaller
 * form, so more can be added without removing any.
 */
function Garments({ work, garments, quantities, disabled }: PartProps & Pick<PoseForm, 'garments' | 'quantities'>) {
  // Both drop targets share these, so the first garments and later ones are accepted and added
  // alike.
  const target = { accept, disabled, onFiles: work.addGarmentFiles };
  return (
    <>
      <SectionHead title="服装图" note={`${garments.length} · 每套单独设置生成数量`} />
      {garments.length > 0 ? (
        <>
          <GarmentRows
            noun="服装图"
            garments={garments}
            quantities={quantities}
            disabled={disabled}
            onQuantity={work.setGarmentCount}
            onRemove={work.removeGarment}
          />
          <DropTarget {...target} className={s.more} icon={Plus} title="添加服装图" />
        </>
      ) : (
        <DropTarget {...target} title="上传服装图" hint="支持批量上传，每套可生成多张不同姿势" />
      )}
    </>
  );
}
