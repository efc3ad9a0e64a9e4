/*
 * Shows one kind of picture as a card that is a drop target with a preview, a text and, once
 * something is chosen, a remove button. The parent owns the files: a pick passes through
 * PictureDropTarget, which filters and counts it, and reaches the parent through onFilesSelected.
 * The card itself keeps only the notice about files left out.
 */
import { Image } from 'lucide-react';
import { useState } from 'react';
import { Button, classes, Icon } from '../../ui/index.ts';
import { FilePreviewImage } from '../file-preview-image.tsx';
import s from './image-file-picker-card.module.css';
import { PictureDropTarget } from './picture-drop-target.tsx';

type ImageFilePickerCardProps = {
  /**
   * Also decides how many files fit: a title containing 参考 allows several even without wide.
   */
  title: string;
  note: string;
  /**
   * Changes only the look of the note; an empty card blocks nothing here.
   */
  required?: boolean;
  /** The full width of the form; several files may be chosen. */
  wide?: boolean;
  /** A row with the picture on the left. */
  compact?: boolean;
  files?: readonly File[];
  removeLabel?: string;
  /**
   * Gets the complete new list, and an empty one on removal.
   */
  onFilesSelected: (files: File[]) => void;
};

/** Picks the pictures of one kind. What is chosen replaces what was there. */
export function ImageFilePickerCard(props: ImageFilePickerCardProps) {
  const { title, note, required, wide, compact, files = [], removeLabel = '删除', onFilesSelected } = props;
  const [notice, setNotice] = useState('');
  // Only the first file is previewed and named; the count covers the rest. Without one, the icon
  // and the note show instead.
  const [first] = files;
  return (
    <div className={s.card} data-wide={wide || undefined} data-compact={compact || undefined}>
      <PictureDropTarget
        className={s.target}
        title={title}
        multiple={wide || title.includes('参考')}
        onFiles={onFilesSelected}
        onNotice={setNotice}
      >
        <span className={s.picture}>
          {first ? <FilePreviewImage file={first} alt={first.name} fill /> : <Icon of={Image} size={20} />}
        </span>
        <span className={s.text}>
          <b>{title}</b>
          {first ? (
            <>
              <span className="hint cut">已选择 {files.length} 个</span>
              <span className="hint cut" title={first.name}>
                {first.name}
              </span>
            </>
          ) : (
            <span className={classes('hint', required ? s.required : undefined)}>{note}</span>
          )}
          {notice && (
            <span role="alert" className={classes('hint', s.notice)}>
              {notice}
            </span>
          )}
        </span>
      </PictureDropTarget>
      {first && (
        <Button className={s.remove} kind="quiet" size="xs" danger onClick={() => onFilesSelected([])}>
          {removeLabel}
        </Button>
      )}
    </div>
  );
}
