import { useState } from 'react';
import { PickedThumbs } from '../../forms/images/picked-thumbs.tsx';
import { PictureDropTarget } from '../../forms/images/picture-drop-target.tsx';
import { SectionHead, Strip } from '../../ui/index.ts';

/** Pictures that the seller wants to have in view while describing the product. They never leave the page. */
export function ProductPictures() {
  const [files, setFiles] = useState<readonly File[]>([]);
  return (
    <>
      <SectionHead title="商品图片" end="图片仅作参考，不参与文案生成" />
      <Strip>
        <PickedThumbs files={files} label="图片" onChange={setFiles} />
        <PictureDropTarget tile title="添加商品图片" onFiles={(added) => setFiles([...files, ...added])} />
      </Strip>
    </>
  );
}
