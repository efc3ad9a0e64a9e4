import { Image } from 'lucide-react';
import { Button, classes, DropTarget, Icon } from '../../ui/index.ts';
import { FilePreviewImage } from '../file-preview-image.tsx';
import s from './image-file-picker-card.module.css';

const acceptedTypes = ['image/jpeg', 'image/png', 'image/webp'];

type ImageFilePickerCardProps = {
  title: string;
  note: string;
  required?: boolean;
  /** The full width of the form; several files may be chosen. */
  wide?: boolean;
  /** A row with the picture on the left. */
  compact?: boolean;
  files?: readonly File[];
  onFilesSelected: (files: File[]) => void;
};

/** Picks the pictures of one kind. What is chosen replaces what was there. */
export function ImageFilePickerCard(props: ImageFilePickerCardProps) {
  const { title, note, required, wide, compact, files = [], onFilesSelected } = props;
  const [first] = files;
  return (
    <div className={s.card} data-wide={wide || undefined} data-compact={compact || undefined}>
      <DropTarget
        className={s.target}
        title={title}
        accept={acceptedTypes.join()}
        multiple={wide || title.includes('参考')}
        onFiles={(chosen) => {
          // Dropped files are of any type.
          const pictures = chosen.filter(({ type }) => acceptedTypes.includes(type));
          if (pictures.length > 0) onFilesSelected(pictures);
        }}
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
        </span>
      </DropTarget>
      {first && (
        <Button className={s.remove} kind="quiet" size="xs" danger onClick={() => onFilesSelected([])}>
          删除
        </Button>
      )}
    </div>
  );
}
