import { useState } from 'react';
import { useFileAddress } from '../../forms/file-preview-image.tsx';
import { PictureDropTarget } from '../../forms/images/picture-drop-target.tsx';
import { SectionHead, Strip, Thumb } from '../../ui/index.ts';

/** Larger than a thumb on any screen. */
const thumbSide = 160;

/** Pictures that the seller wants to have in view while describing the product. They never leave the page. */
export function ProductPictures() {
  const [files, setFiles] = useState<readonly File[]>([]);
  return (
    <>
      <SectionHead title="商品图片" end="图片仅作参考，不参与文案生成" />
      <Strip>
        {files.map((file, index) => (
          <PickedThumb
            // biome-ignore lint/suspicious/noArrayIndexKey: the same file may have been picked twice
            key={`${index}:${file.name}`}
            file={file}
            label={`图片${index + 1}`}
            onRemove={() => setFiles(files.toSpliced(index, 1))}
          />
        ))}
        <PictureDropTarget tile title="添加商品图片" onFiles={(added) => setFiles([...files, ...added])} />
      </Strip>
    </>
  );
}

function PickedThumb({ file, label, onRemove }: { file: File; label: string; onRemove: () => void }) {
  return <Thumb src={useFileAddress(file, thumbSide)} label={label} onRemove={onRemove} />;
}
