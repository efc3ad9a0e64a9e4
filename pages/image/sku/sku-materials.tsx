/*
 * Takes in the product picture and the style references and passes them up through onChange. The
 * files live in the parent's form, and only the notice is kept here.
 */
import { useState } from 'react';
import { ImageFilePickerCard } from '../../forms/images/image-file-picker-card.tsx';
import { PickedThumbs } from '../../forms/images/picked-thumbs.tsx';
import { PictureDropTarget } from '../../forms/images/picture-drop-target.tsx';
import { Message, SectionHead, Strip } from '../../ui/index.ts';
import { mostSkuReferences } from './sku-choices.ts';
import type { SkuForm } from './sku-orders.ts';

type SkuMaterialsProps = Pick<SkuForm, 'product' | 'references'> & {
  onChange: (changes: Partial<SkuForm>) => void;
};

/** The product, which has to be there, and up to three pictures whose style is followed. */
export function SkuMaterials({ product, references, onChange }: SkuMaterialsProps) {
  // Filled from two sides: by the drop target through onNotice, and by addReferences when there
  // are too many pictures.
  const [notice, setNotice] = useState('');

  // Pictures over the limit are cut off and the rest is kept. With two references and two new
  // files, all has four: the notice appears, the first new file is added and the second is
  // dropped.
  function addReferences(files: File[]) {
    const all = [...references, ...files];
    const limit = `参考风格图仅支持 JPG、PNG 或 WEBP，最多 ${mostSkuReferences} 张`;
    if (all.length > mostSkuReferences) setNotice(limit);
    // Older references stand first in the list, so the cut falls on the newest files.
    onChange({ references: all.slice(0, mostSkuReferences) });
  }

  return (
    <>
      <SectionHead title="上传素材" />
      <ImageFilePickerCard
        compact
        required
        title={product ? '商品图' : '上传商品图'}
        note="必填，用于生成不同数量的 SKU 组合图。"
        files={product ? [product] : []}
        removeLabel="删除并重新上传"
        onFilesSelected={([file]) => onChange({ product: file })}
      />
      <SectionHead title="风格参考图" end={`${references.length}/${mostSkuReferences}`} />
      <Strip>
        <PickedThumbs files={references} label="参考图" onChange={(files) => onChange({ references: files })} />
        {references.length < mostSkuReferences && (
          <PictureDropTarget tile title="添加风格参考图" onNotice={setNotice} onFiles={addReferences} />
        )}
      </Strip>
      <p className="hint">可选，最多 3 张，只参考背景、光影、构图或整体风格。</p>
      <Message bare tone="danger">
        {notice}
      </Message>
    </>
  );
}
