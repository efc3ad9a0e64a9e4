/*
 * Lays out the form from top to bottom: clothes with their counts, models with their pose groups,
 * the allocation, the wishes and the settings. The form itself comes in as a prop and is changed
 * through work, so these fields hold little state: which side photos are being added to, and what
 * was left out of the last files. Photos arrive either by a drop field or through the material
 * dialog, and both report to the same notices.
 */
import { useRef, useState } from 'react';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import {
  characterCount,
  clampPromptText,
  fullTextNotice,
  promptMaxCharacters,
} from '../../forms/composer/prompt-text.ts';
import { PictureDropTarget } from '../../forms/images/picture-drop-target.tsx';
import { Button, Check, Message, NumberField, SectionHead, TextArea } from '../../ui/index.ts';
import { BlockedMessage } from '../workspace/blocked-message.tsx';
import { GarmentRows } from '../workspace/garment-rows.tsx';
import { ParameterFields } from '../workspace/parameter-fields.tsx';
import { MaterialSource } from './material-source.tsx';
import { ModelStrip } from './model-strip.tsx';
import s from './outfit-fields.module.css';
import { type MaterialKind, type OutfitForm, totalOf } from './outfit-form.ts';
import type { OutfitWorkspace } from './outfit-workspace.ts';
import { PoseGroupFields } from './pose-group-fields.tsx';

type OutfitFieldsProps = {
  work: OutfitWorkspace;
  form: OutfitForm;
  isLocked: boolean;
  isBlocked: boolean;
  /** Why the form is blocked. */
  message: string;
};

/** Clothes, models and how they meet, then the settings. */
export function OutfitFields({ work, form, isLocked, isBlocked, message }: OutfitFieldsProps) {
  // Undefined while no dialog is wanted. A locked or blocked form hides the dialog without
  // clearing this, so it shows again once the form is free.
  const [source, setSource] = useState<MaterialKind>();
  /** What the last files that were brought left out, on either side. The field that took them may be gone by then. */
  const [leftOut, setLeftOut] = useState({ garment: '', model: '' });
  const { garments, models, quantities, settings, avoidDuplicatePoses } = form;
  const disabled = isLocked || isBlocked;
  // Allocating needs a total from 1 to 100 and at least one garment and one model.
  const total = totalOf(form);
  // One count serves both the note and the error, so the two cannot disagree.
  const length = characterCount(settings.requirements);
  const isReady = garments.length > 0 && models.length > 0;
  // Replaces the notice of one side and keeps that of the other.
  const noteLeftOut = (kind: MaterialKind, notice: string) => setLeftOut({ ...leftOut, [kind]: notice });
  function openSource(kind: MaterialKind) {
    // A new choice begins, so the notice on the previous files of this side goes away.
    noteLeftOut(kind, '');
    setSource(kind);
  }
  return (
    <>
      {isBlocked && <BlockedMessage text={message} onRead={work.reload} />}
      <SectionHead
        title="衣服"
        note={garments.length}
        end={
          garments.length > 0 && (
            <span className={s.end}>
              <NumberForAll work={work} quantities={quantities} disabled={disabled} />
              <Button size="xs" aria-label="添加衣服" disabled={disabled} onClick={() => openSource('garment')}>
                添加
              </Button>
            </span>
          )
        }
      />
      {garments.length > 0 ? (
        <GarmentRows
          noun="衣服"
          garments={garments}
          quantities={quantities}
          disabled={disabled}
          onQuantity={work.setQuantity}
          onRemove={work.removeMaterial}
        />
      ) : (
        <PictureDropTarget
          title="添加衣服图片"
          hint="本地上传 / 资产库"
          disabled={disabled}
          onPress={() => openSource('garment')}
          onFiles={(files) => work.addFiles('garment', files)}
          onNotice={(notice) => noteLeftOut('garment', notice)}
        />
      )}
      <Message bare tone="warning">
        {leftOut.garment}
      </Message>

      <SectionHead
        title="模特"
        note={models.length}
        end={
          models.length > 0 && (
            <Button size="xs" aria-label="添加模特" disabled={disabled} onClick={() => openSource('model')}>
              添加
            </Button>
          )
        }
      />
      <ModelStrip
        models={models}
        disabled={disabled}
        onAdd={() => openSource('model')}
        onFiles={(files) => work.addFiles('model', files)}
        onNotice={(notice) => noteLeftOut('model', notice)}
        onRemove={work.removeMaterial}
      />
      <Message bare tone="warning">
        {leftOut.model}
      </Message>
      {models.length > 0 && (
        <PoseGroupFields models={models} groups={form.poseGroups} disabled={disabled} onChange={work.setPoseGroup} />
      )}

      <section className={s.allocation} aria-label="每个颜色生成数量">
        <Check checked={avoidDuplicatePoses} disabled={disabled} onChange={work.setAvoidDuplicatePoses}>
          优先避开重复姿势
        </Check>
        <Button size="xs" disabled={disabled || !isReady || total < 1 || total > 100} onClick={work.allocatePairs}>
          重新分配
        </Button>
        {isReady && (
          <p className="hint">{`共 ${total} 张 · ${models.length} 位模特。${allocationNote(form, total)}`}</p>
        )}
      </section>

      <TextArea
        label="补充要求"
        aria-label="换装补充要求"
        note={`选填 · ${length}/${promptMaxCharacters}`}
        error={fullTextNotice(length, promptMaxCharacters)}
        rows={3}
        placeholder="例如：保留衣服印花、纽扣和面料质感"
        value={settings.requirements}
        disabled={disabled}
        onChange={(text) => work.changeSettings({ requirements: clampPromptText(text) })}
      />
      <ParameterFields
        area="换装"
        settings={settings}
        capabilityOf={work.capabilityOf}
        disabled={disabled}
        onChange={work.changeSettings}
      />
      <MaterialSource
        kind={disabled ? undefined : source}
        work={work}
        onNotice={noteLeftOut}
        onClose={() => setSource(undefined)}
      />
    </>
  );
}

/**
 * The total is passed in, so that the note speaks of the same number as the line it ends. Being
 * over the limit comes first, because allocating is not possible then.
 */
function allocationNote({ garments, models, quantities, allocationWarnings }: OutfitForm, total: number): string {
  if (total > 100) return '单批最多 100 张，请调整数量。';
  // A piece that wants more pictures than there are models must meet some model twice: with 3
  // models, a count of 4 is enough. A piece without a count is taken as 0.
  const reuses = models.length > 0 && garments.some(({ id }) => (quantities[id] ?? 0) > models.length);
  // Warnings of the last allocation lead to the same note even when there are enough models, since
  // poses can run short as well.
  return reuses || allocationWarnings.length > 0 ? '模特或姿势不足时会轮换复用，生成数量保持不变。' : '';
}

type NumberForAllProps = Pick<OutfitFieldsProps, 'work'> & Pick<OutfitForm, 'quantities'> & { disabled: boolean };

/** One number for every piece. It says nothing about them: each keeps its own, also when no piece can have this one. */
function NumberForAll({ work, quantities, disabled }: NumberForAllProps) {
  // Null is the empty field. The number lives here and not in the form, so changing a single piece
  // later does not alter it.
  const [count, setCount] = useState<number | null>(null);
  // The counts to go back to. A ref is enough, as nothing on screen shows them.
  const before = useRef(quantities);
  return (
    <NumberField
      optional
      allowOutOfRange
      className={s.all}
      aria-label="统一张数"
      placeholder="统一"
      unit="张"
      min={0}
      max={100}
      disabled={disabled}
      value={count}
      onFocus={() => {
        // Taken on focus, because typing itself overwrites the counts: by the time an entry turns
        // out to be invalid, quantities may already hold the number typed before it.
        before.current = quantities;
      }}
      onChange={(typed) => {
        // The field lets numbers outside its range through, so the range is checked here. 0 is
        // valid and sets every piece to none.
        const isCount = isWholeNumber(typed, 0, 100);
        setCount(isCount ? typed : null);
        // With counts of 4 and 2, typing 3 sets both to 3; going on to an entry that is not valid,
        // such as 300, gives back 4 and 2, one piece at a time.
        if (isCount) work.setAllQuantities(typed);
        else for (const [id, own] of Object.entries(before.current)) work.setQuantity(id, own);
      }}
    />
  );
}
