/*
 * Takes one film from the seller, shows it, and finds out how long it is. A chosen file goes into
 * the draft at once, with its length unknown; the length follows when it has been read, or an
 * error appears at the field. The draft belongs to the caller and changes through `onChange`,
 * while the field keeps just the error and the file chosen last.
 */
import { type ComponentProps, useRef, useState } from 'react';
import { readVideoDuration } from '../../core/tasks/uploads/read-video-duration.ts';
import { filmLength } from '../../tasks/cards/film.tsx';
import { Field, LinkButton, Picture } from '../../ui/index.ts';
import s from '../create/create.module.css';
import { type Material, materialsOf } from '../materials/material.ts';
import { MaterialDrop, MaterialPlace } from '../materials/material-drop.tsx';
import { MaterialViewer, useMaterialAddress } from '../materials/material-thumb.tsx';
import type { MotionDraft } from './motion-form.ts';

type MotionVideoFieldProps = {
  draft: MotionDraft;
  tell: ComponentProps<typeof MaterialDrop>['tell'];
  onChange: (changes: Partial<MotionDraft>) => void;
};

/** The film whose movement is copied. Its length decides the price. */
export function MotionVideoField({ draft: { video, seconds }, tell, onChange }: MotionVideoFieldProps) {
  const latest = useRef<File>(undefined);
  const [error, setError] = useState('');

  async function choose([file]: File[]) {
    latest.current = file;
    setError('');
    // NaN stands for a length that isn't known yet. It is falsy, so the label shows no length
    // until a number arrives. The remove button passes `[]`, which leaves `file` undefined and
    // clears the film in the same step.
    onChange({ video: file && materialsOf([file], 'video')[0], seconds: Number.NaN });
    if (!file) return;
    const length = await readVideoDuration(file).catch(() => Number.NaN);
    // If A is chosen and then B while A is still being read, A's answer ends here, so neither its
    // length nor its error lands on B.
    if (latest.current !== file) return;
    if (Number.isNaN(length)) setError('无法读取视频时长，请更换视频');
    else onChange({ seconds: length });
  }

  return (
    <Field
      label={seconds ? `动作视频 ${filmLength(seconds)}` : '动作视频'}
      note={video && <LinkButton onClick={() => choose([])}>移除</LinkButton>}
      error={error}
    >
      {video ? (
        <MaterialPlace kind="video" tell={tell} onFiles={choose}>
          <MotionPreview video={video} />
        </MaterialPlace>
      ) : (
        <MaterialDrop
          kind="video"
          className={s.frame}
          room={1}
          tell={tell}
          title="上传动作视频"
          hint="参考图中的商品或人物会照着它动"
          onFiles={choose}
        />
      )}
    </Field>
  );
}

function MotionPreview({ video }: { video: Material }) {
  const [isOpen, setOpen] = useState(false);
  const address = useMaterialAddress(video, 0);
  return (
    <>
      <Picture className={s.frame} alt={`动作视频 ${video.name}`} onOpen={() => setOpen(true)}>
        {address && <video src={address} muted preload="metadata" />}
      </Picture>
      {isOpen && <MaterialViewer material={video} label="动作视频" onClose={() => setOpen(false)} />}
    </>
  );
}
