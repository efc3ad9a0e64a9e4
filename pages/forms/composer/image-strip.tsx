import { Upload } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button, DropTarget, SectionHead, Strip } from '../../ui/index.ts';
import { usePastedPictures } from '../images/pasted-files.ts';
import s from './image-strip.module.css';

type ImageStripProps = {
  /** Thumbs; none while there are no images. */
  children: ReactNode[];
  isFull: boolean;
  disabled: boolean;
  /** What the file dialog offers. */
  accept: string;
  uploadLabel: string;
  uploadNote: string;
  onFiles: (files: File[]) => void;
};

/** The images in a row, with the way to add some at its end. */
export function ImageStrip({ children, isFull, disabled, uploadLabel, uploadNote, ...rest }: ImageStripProps) {
  return (
    <Strip>
      {children}
      <DropTarget
        tile
        className={s.tile}
        title={isFull ? '已达上限' : uploadLabel}
        accept={rest.accept}
        disabled={isFull || disabled}
        onFiles={rest.onFiles}
      />
      {children.length === 0 && (
        <p className={s.empty}>
          {uploadLabel}
          <small>{uploadNote}</small>
        </p>
      )}
    </Strip>
  );
}

type UploadCardProps = Pick<ImageStripProps, 'children' | 'isFull' | 'disabled' | 'uploadNote' | 'onFiles'> & {
  title: string;
  count: string;
  /** Asks where the next image comes from. */
  onChooseSource: () => void;
};

/** The images on a card of their own, from the computer or from elsewhere. */
export function UploadCard(props: UploadCardProps) {
  const { children, isFull, disabled, title, count, uploadNote, onFiles, onChooseSource } = props;
  usePastedPictures(onFiles);
  return (
    <fieldset aria-label={title} className={s.card}>
      <SectionHead title={title} end={count} />
      <Strip>
        {children}
        <Button
          className={s.add}
          icon={Upload}
          aria-label="上传，选择图片来源"
          disabled={isFull || disabled}
          onClick={onChooseSource}
        >
          上传
        </Button>
        {children.length === 0 && <p className={s.empty}>/ 或拖拽至此 / 粘贴</p>}
      </Strip>
      <p className="hint">{uploadNote}</p>
    </fieldset>
  );
}
