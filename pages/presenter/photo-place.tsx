import type { ReactNode } from 'react';
import { usePictureDrops } from '../forms/composer/use-picture-drops.ts';
import s from './presenter.module.css';
import type { StepProps } from './step-props.ts';

interface PhotoPlaceProps extends Pick<StepProps, 'view'> {
  onFiles: (files: readonly File[]) => void;
  children: ReactNode;
}

/** Where the seller's photo is, another one can be dropped, and pasted after a press there. */
export function PhotoPlace({ view, onFiles, children }: PhotoPlaceProps) {
  const drops = usePictureDrops(onFiles);
  return (
    <div {...(view.busy === undefined && drops)} tabIndex={-1} className={s.photo}>
      {children}
    </div>
  );
}
