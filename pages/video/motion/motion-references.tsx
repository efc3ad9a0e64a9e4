import { Trash2 } from 'lucide-react';
import { IconButton, NumberField, SectionHead } from '../../ui/index.ts';
import { materialsOf } from '../materials/material.ts';
import { MaterialDrop } from '../materials/material-drop.tsx';
import { MaterialThumb } from '../materials/material-thumb.tsx';
import s from './motion.module.css';
import type { MotionReference } from './motion-form.ts';

type MotionReferencesProps = {
  most: number;
  references: readonly MotionReference[];
  onChange: (references: readonly MotionReference[]) => void;
};

/** Each picture with the second from which it applies. The first one begins the film. */
export function MotionReferences({ most, references, onChange }: MotionReferencesProps) {
  const startOfNext = () => Math.floor(references.at(-1)?.startSeconds ?? -1) + 1;
  const add = (files: File[]) => {
    const added = materialsOf(files, 'image').map((material, index) => ({
      material,
      startSeconds: startOfNext() + index,
    }));
    onChange([...references, ...added].slice(0, most));
  };
  return (
    <>
      <SectionHead title="参考图" end={`${references.length}/${most}`} />
      {references.length > 0 && (
        <ul className={s.references}>
          {references.map(({ material, startSeconds }, index) => (
            <li key={material.id}>
              <MaterialThumb material={material} label={`图${index + 1}`} />
              <NumberField
                label="开始时间"
                unit="秒"
                min={0}
                step={0.5}
                value={startSeconds}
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
      {references.length < most && <MaterialDrop kind="image" tile title="添加参考图" onFiles={add} />}
    </>
  );
}
