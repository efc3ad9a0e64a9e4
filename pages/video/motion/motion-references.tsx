/*
 * Shows the reference pictures with their start times, and a place to drop more while there is
 * room. It keeps no state: each edit builds a new list and hands it to `onChange`, and the owner
 * of the draft passes it back in. The times shown come from `startsOf`, so an edit to one picture
 * can move others whose time wasn't typed.
 */
import { Trash2 } from 'lucide-react';
import type { ComponentProps } from 'react';
import { IconButton, NumberField, SectionHead } from '../../ui/index.ts';
import { MaterialDrop } from '../materials/material-drop.tsx';
import { MaterialThumb } from '../materials/material-thumb.tsx';
import s from './motion.module.css';
import { type MotionDraft, type MotionReference, referencesOf, startsOf } from './motion-form.ts';

type MotionReferencesProps = {
  /**
   * Once this many pictures are there, the place for dropping more is gone.
   */
  most: number;
  draft: MotionDraft;
  tell: ComponentProps<typeof MaterialDrop>['tell'];
  onChange: (references: readonly MotionReference[]) => void;
};

/** Each picture with the second from which it applies. The first one begins the film. */
export function MotionReferences({ most, draft, tell, onChange }: MotionReferencesProps) {
  const { references } = draft;
  // Needs the whole draft, as the length of the film counts too. With three pictures, none typed,
  // and a film of 4 seconds it gives 0, 1, 2; typing 2.5 for the second gives 0, 2.5, 3.
  const starts = startsOf(draft);
  return (
    <>
      <SectionHead title="参考图" end={`${references.length}/${most}`} />
      {references.length > 0 && (
        <ul className={s.references}>
          {references.map(({ material }, index) => (
            <li key={material.id}>
              <MaterialThumb material={material} label={`图${index + 1}`} />
              <NumberField
                label="开始时间"
                unit="秒"
                min={0}
                step={0.5}
                value={starts[index] ?? 0}
                onChange={(start) => onChange(references.with(index, { material, startSeconds: start }))}
              />
              <IconButton
                icon={Trash2}
                label={`删除图${index + 1}`}
                onClick={() => onChange(references.toSpliced(index, 1))}
              />
            </li>
          ))}
        </ul>
      )}
      {references.length < most && (
        <MaterialDrop
          kind="image"
          tile
          title="添加参考图"
          room={most - references.length}
          tell={tell}
          onFiles={(files) => onChange([...references, ...referencesOf(files)])}
        />
      )}
    </>
  );
}
