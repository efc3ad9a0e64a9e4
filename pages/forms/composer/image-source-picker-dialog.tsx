import { MaterialSourceDialog } from '../assets/material-source-dialog.tsx';

type ImageSourcePickerDialogProps = {
  /** In lower case. */
  acceptedTypes: ReadonlySet<string>;
  /** Opens the file dialog of the computer. */
  onComputer: () => void;
  onFile: (file: File) => void;
  onClose: () => void;
};

/** Asks where the next image comes from. One of the asset library comes as a file, like any other. */
export function ImageSourcePickerDialog({ acceptedTypes, onFile, ...rest }: ImageSourcePickerDialogProps) {
  return (
    <MaterialSourceDialog
      {...rest}
      listsAll
      accept={[...acceptedTypes].join()}
      uploadHint="图片先在本地预览，点击生成后才会上传。"
      onFiles={(files) => files.forEach(onFile)}
    />
  );
}
