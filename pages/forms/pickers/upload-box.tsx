/*
 * Shows a drop target together with the current selection and the means to undo it. The files
 * belong to the parent: choosing, taking one out and deleting all go through onFilesSelected, and
 * the box redraws from the list it gets back. Only the notice that the drop target reports is kept
 * here.
 */
import { Upload } from 'lucide-react';
import { useState } from 'react';
import { Button, classes, Icon, Message, Strip } from '../../ui/index.ts';
import { PickedThumbs } from '../images/picked-thumbs.tsx';
import { PictureDropTarget } from '../images/picture-drop-target.tsx';
import s from './upload-box.module.css';

type UploadBoxProps = {
  label: string;
  multiple?: boolean;
  note?: string;
  files: readonly File[];
  onFilesSelected: (files: File[]) => void;
};

/** Picks the pictures of a batch. What is chosen replaces what was there; single ones can be taken out again. */
export function UploadBox({
  label,
  multiple = false,
  note = '支持 JPG / PNG / WEBP',
  files,
  onFilesSelected,
}: UploadBoxProps) {
  const [notice, setNotice] = useState('');
  // Undefined for an empty list, so it also decides whether the note shows or the count, the name,
  // the delete button and the thumbs do.
  const [first] = files;
  return (
    <div className={s.box}>
      <PictureDropTarget title={label} multiple={multiple} onFiles={onFilesSelected} onNotice={setNotice}>
        <Icon of={Upload} />
        <b>{label}</b>
        <span className="hint">{first ? `已选择 ${files.length} 个文件` : note}</span>
        {first && <span className={classes(s.name, 'hint cut')}>{first.name}</span>}
      </PictureDropTarget>
      {first && (
        <Button className={s.remove} kind="quiet" size="xs" danger onClick={() => onFilesSelected([])}>
          删除
        </Button>
      )}
      <Message bare tone="danger">
        {notice}
      </Message>
      {first && (
        <Strip>
          <PickedThumbs files={files} label="图片" onChange={onFilesSelected} />
        </Strip>
      )}
    </div>
  );
}
