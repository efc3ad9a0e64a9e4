/*
 * Lists one text field per model in a fold, where its pose group can be read and corrected by
 * hand. Groups come from the parent by model id, and each edit goes back up with that id. The only
 * state here is the text being typed, which a field holds until it loses focus.
 */
import { useState } from 'react';
import { Fold, TextField } from '../../ui/index.ts';
import type { OutfitPoseGroup, OutfitPoseGroups } from '../allocate-pairs.ts';
import type { OutfitMaterial } from './outfit-form.ts';

const stateTexts: Record<OutfitPoseGroup['status'], string> = {
  unrecognized: '未识别，可手动填写',
  manual: '已手动校正',
  detected: '自动识别，可校正',
};

type PoseGroupFieldsProps = {
  models: readonly OutfitMaterial[];
  groups: OutfitPoseGroups;
  disabled: boolean;
  onChange: (modelId: string, text: string) => void;
};

/** Which models stand alike, as far as the program could tell. */
export function PoseGroupFields({ models, groups, disabled, onChange }: PoseGroupFieldsProps) {
  // A model without an entry in groups counts in neither number.
  const known = models.filter(({ id }) => groups[id]?.group).length;
  const unknown = models.filter(({ id }) => groups[id]?.status === 'unrecognized').length;
  // A count of 0 gives false and drops out: 3 known and 0 unknown make "3 张已识别".
  const summary = [known > 0 && `${known} 张已识别`, unknown > 0 && `${unknown} 张未识别`].filter(Boolean).join('，');
  return (
    <Fold title="姿势组校正" summary={summary || '分配时自动识别'} lazy>
      <p className="hint">默认自动识别。同组视为同姿势，可手动校正。</p>
      {models.map(({ id, name }, place) => (
        <GroupField
          key={id}
          place={place}
          name={name}
          group={groups[id]}
          disabled={disabled}
          onChange={(text) => onChange(id, text)}
        />
      ))}
    </Fold>
  );
}

type GroupFieldProps = {
  /** Its number among the thumbs. */
  place: number;
  name: string;
  group: OutfitPoseGroup | undefined;
  disabled: boolean;
  onChange: (text: string) => void;
};

/** Keeps its own text while somebody writes in it: what is stored has no blanks at its ends. */
function GroupField({ place, name, group, disabled, onChange }: GroupFieldProps) {
  // Undefined lets the stored group show; '' is a field just emptied, and ?? keeps it empty.
  const [typed, setTyped] = useState<string>();
  return (
    <TextField
      label={`${String(place + 1).padStart(2, '0')} ${name}`}
      aria-label={`模特 ${name} 的姿势组`}
      note={<span title={group?.message}>{group ? stateTexts[group.status] : '也可手动填写'}</span>}
      placeholder="分配时自动识别"
      value={typed ?? group?.group ?? ''}
      disabled={disabled}
      onChange={(text) => {
        setTyped(text);
        // Every change goes up at once, so onBlur can drop the typed text without saving it.
        onChange(text);
      }}
      onBlur={() => setTyped(undefined)}
    />
  );
}
