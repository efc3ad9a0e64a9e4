/*
 * Draws the settings that hold for the whole batch and the texts for filling many rows at once. It
 * keeps no state of its own: fields show what the props say, and a change goes up as a partial
 * object for the owner to merge.
 */
import { tierOption } from '../../forms/fields/tier-and-ratio.ts';
import type { ImageGenerationWorkflow } from '../../forms/use-image-generation-workflow.ts';
import { Button, Check, FieldGrid, Fold, Segmented, Select, TextArea, TextField } from '../../ui/index.ts';
import s from './batch-page.module.css';
import {
  buyerShowStrengthLabels,
  buyerShowStrengthOptions,
  type ShowChoices,
  shownStyle,
  styleList,
} from './show-choices.ts';

/**
 * Offered at all times, but a tier can be picked only if its option says disabled is false; a tier
 * that the capability doesn't know stays greyed out.
 */
const tiers = ['1K', '2K', '4K'];
/**
 * Not narrowed by the chosen resolution; orderFault checks whether the two go together.
 */
const ratios = ['1:1', '3:4', '9:16'];

interface BulkTexts {
  category: string;
  scene: string;
}

type BatchSettingsProps = Pick<ImageGenerationWorkflow, 'capability'> & {
  choices: ShowChoices;
  onChoose: (changes: Partial<ShowChoices>) => void;
  /**
   * The type reaches existing rows through onFill, while the scene stands in for rows that leave
   * theirs blank.
   */
  bulk: BulkTexts;
  onBulk: (changes: Partial<BulkTexts>) => void;
  onFill: () => void;
  /**
   * Disables the fieldset, and with it the controls inside, so none of them needs its own check.
   */
  locked: boolean;
};

/** What all rows share. */
export function BatchSettings(props: BatchSettingsProps) {
  const { capability, choices, onChoose, bulk, onBulk, onFill, locked } = props;
  const { strength, requirePerson } = choices;
  // Takes shownStyle rather than the raw choice, since the style in effect can differ from the
  // stored one when no person is wanted. A false requirePerson is filtered out before joining,
  // which leaves '自然商品展示 · 中' without a trailing dot.
  const summary = [shownStyle(choices), buyerShowStrengthLabels[strength], requirePerson && '真人出镜'];
  return (
    <fieldset className={s.settings} disabled={locked}>
      <FieldGrid>
        <Select
          label="母图清晰度"
          value={choices.resolution}
          options={tiers.map((value) => ({
            value,
            label: value,
            disabled: tierOption(capability, value)?.disabled !== false,
          }))}
          onChange={(resolution) => onChoose({ resolution })}
        />
        <Select label="单图比例" value={choices.ratio} options={ratios} onChange={(ratio) => onChoose({ ratio })} />
      </FieldGrid>
      <Fold title="高级设置" summary={summary.filter(Boolean).join(' · ')}>
        <Segmented
          label="参考强度"
          value={strength}
          options={buyerShowStrengthOptions}
          onChange={(chosen) => onChoose({ strength: chosen })}
        />
        <Select label="画面风格" {...styleList(choices)} onChange={(style) => onChoose({ style })} />
        <Check checked={requirePerson} onChange={(chosen) => onChoose({ requirePerson: chosen })}>
          真人出镜
        </Check>
        <Check
          checked={choices.regenerateModel}
          title="每行的一组四张共用另一位模特"
          disabled={!requirePerson}
          onChange={(regenerateModel) => onChoose({ regenerateModel })}
        >
          换一位模特
        </Check>
      </Fold>
      <Fold title="批量填写" startsOpen>
        <TextField
          label="批量商品类型"
          placeholder="例如：连衣裙、马克杯"
          value={bulk.category}
          onChange={(category) => onBulk({ category })}
        />
        <Button size="s" onClick={onFill}>
          填入空白商品类型
        </Button>
        <TextArea
          label="批量场景说明"
          rows={3}
          placeholder="留空行使用此说明"
          value={bulk.scene}
          onChange={(scene) => onBulk({ scene })}
        />
      </Fold>
    </fieldset>
  );
}
