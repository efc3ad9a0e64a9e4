/*
 * Lets the seller choose, replace or take out one photo. The file itself belongs to the parent and
 * comes back to it through `onChange`; only the notice from the drop target is kept here, to be
 * shown as the field's error.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import { FilePreviewImage } from '../../forms/file-preview-image.tsx';
import { PictureDropTarget } from '../../forms/images/picture-drop-target.tsx';
import { classes, Field, IconButton } from '../../ui/index.ts';
import s from './buyer-show-page.module.css';

type BuyerShowImagePickerProps = {
  /**
   * Also part of the button names: "商品图" gives "上传商品图", "替换商品图" and "移除商品图", by which tests find
   * them.
   */
  label: string;
  isRequired?: boolean;
  file: File | undefined;
  /** Undefined: the photo is taken out. */
  onChange: (file: File | undefined) => void;
};

/** One of the two photos that a buyer show starts from. */
export function BuyerShowImagePicker({ label, isRequired = false, file, onChange }: BuyerShowImagePickerProps) {
  const [notice, setNotice] = useState('');
  return (
    <Field label={label} note={isRequired ? '必填' : '可选'} error={notice}>
      <span className={s.photo}>
        <PictureDropTarget
          className={classes(s.target, file && s.filled)}
          title={`${file ? '替换' : '上传'}${label}`}
          multiple={false}
          onFiles={([chosen]) => onChange(chosen)}
          onNotice={setNotice}
        >
          {file && <FilePreviewImage file={file} alt={`${label}预览`} />}
        </PictureDropTarget>
        {file && <IconButton icon={X} size="xs" label={`移除${label}`} onClick={() => onChange(undefined)} />}
      </span>
    </Field>
  );
}
