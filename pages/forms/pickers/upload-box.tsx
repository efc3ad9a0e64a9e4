import { Upload } from 'lucide-react';
import { useState } from 'react';
import { Button, classes, Icon } from '../../ui/index.ts';
import { PictureDropTarget } from '../images/picture-drop-target.tsx';
import s from './upload-box.module.css';

type UploadBoxProps = {
  label: string;
  multiple?: boolean;
  note?: string;
  onFilesSelected: (files: File[]) => void;
};

/** Picks pictures and remembers their names by itself, also when the page lets go of the files. */
export function UploadBox({
  label,
  multiple = false,
  note = '支持 JPG / PNG / WEBP',
  onFilesSelected,
}: UploadBoxProps) {
  const [names, setNames] = useState<string[]>([]);
  const [first] = names;

  function select(files: File[]) {
    setNames(files.map(({ name }) => name));
    onFilesSelected(files);
  }

  return (
    <div className={s.box}>
      <PictureDropTarget title={label} multiple={multiple} onFiles={select}>
        <Icon of={Upload} />
        <b>{label}</b>
        <span className="hint">{first === undefined ? note : `已选择 ${names.length} 个文件`}</span>
        {first !== undefined && <span className={classes(s.name, 'hint cut')}>{first}</span>}
      </PictureDropTarget>
      {first !== undefined && (
        <Button className={s.remove} kind="quiet" size="xs" danger onClick={() => select([])}>
          删除
        </Button>
      )}
    </div>
  );
}
