/*
 * Shows the photos of the set with their roles and lets the seller add, replace and remove them,
 * and choose the number of pictures. Photos come in by a drop target, by the file chooser or from
 * the library dialog, and all of these end in the shared work object. The panel draws what that
 * object's stores say, so an upload begun in the dialog also locks the ways to add photos here.
 */
import { FolderOpen, Trash2, Upload } from 'lucide-react';
import { useState } from 'react';
import { useStore } from 'zustand';
import { useFileAddress } from '../../forms/file-preview-image.tsx';
import { chooseFiles } from '../../forms/images/choose-files.ts';
import { pictureAccept } from '../../forms/images/picked-pictures.ts';
import { Button, classes, DropTarget, IconButton, Message, SectionHead, Select, Thumb } from '../../ui/index.ts';
import { isBusy } from './designer-state.ts';
import type { DesignerWork } from './designer-work.ts';
import { LibraryDialog } from './library-dialog.tsx';
import { materialRoles, mostMaterials, productsOf, type SetMaterial } from './materials.ts';
import s from './materials-panel.module.css';
import { useDesigner } from './use-designer-work.ts';

/**
 * The values are the numbers 1 to 12 themselves, so the choice goes to changeSetCount without
 * conversion.
 */
const counts = Array.from({ length: 12 }, (_, index) => ({ value: index + 1, label: `${index + 1} 张` }));

/** The photos that the set is made of, and how many pictures it has. */
export function MaterialsPanel({ work }: { work: DesignerWork }) {
  const materials = useDesigner(work, (state) => state.materials);
  const count = useDesigner(work, (state) => state.count);
  const isUploading = useDesigner(work, (state) => state.isUploading);
  // Words about the photos and words about files that were left out come from two stores. Both can
  // be seen at once, and the second is shown as a warning.
  const { message } = useStore(work.saidOfPhotos);
  const { message: leftOut } = useStore(work.saidOfOtherFiles);
  const busy = useDesigner(work, isBusy);
  // The dialog is mounted only while this is true, so it starts with an empty search each time.
  const [isLibraryOpen, setLibraryOpen] = useState(false);
  // Also true during an upload, whatever the number of photos. Otherwise more could be added
  // before those under way are counted.
  const isFull = materials.length >= mostMaterials || isUploading;
  // Takes the role first and gives back a handler for the files. The drop targets use it with
  // 'product' and the button for several files with 'reference'.
  const upload = (role: string) => (files: readonly File[]) => void work.uploadMaterials(files, role);
  // Shared by the tile at the end of the list and the wide target below it, so both take the same
  // files and are disabled together.
  const target = { title: '上传商品图', accept: pictureAccept, disabled: isFull, onFiles: upload('product') };
  return (
    <section className={s.panel} aria-label="素材">
      <div className={s.head}>
        <SectionHead title="素材" end={`${materials.length}/${mostMaterials}`} />
      </div>
      <ul className={s.list}>
        {materials.map((material) => (
          <MaterialCard
            key={material.id}
            material={material}
            work={work}
            isLocked={isUploading || busy}
            mayBeProduct={productsOf(materials).length === 0}
          />
        ))}
        <li className={s.narrow}>
          <DropTarget tile {...target} />
        </li>
      </ul>
      <DropTarget className={s.wide} hint={`JPG、PNG、WEBP，最多 ${mostMaterials} 张`} {...target} />
      <div className={s.ways}>
        <Button
          size="s"
          wide
          icon={Upload}
          disabled={isFull}
          onClick={() => chooseFiles(pictureAccept, upload('reference'), true)}
        >
          批量上传图片
        </Button>
        <Button size="s" wide icon={FolderOpen} disabled={isFull} onClick={() => setLibraryOpen(true)}>
          从资产库选择
        </Button>
      </div>
      <Select
        className={s.count}
        label="套图数量"
        value={count}
        options={counts}
        disabled={busy}
        onChange={work.changeSetCount}
      />
      {(isUploading || message) && (
        <Message bare busy={isUploading} className={s.message}>
          {isUploading ? '正在上传素材' : message}
        </Message>
      )}
      <Message bare tone="warning" className={s.message}>
        {leftOut}
      </Message>
      {materials.length === 0 && !isUploading && !message && (
        <p className={classes('hint', s.message)}>商品图必填，最多支持 5 张商品 / 参考图；提示词可手动填写。</p>
      )}
      {isLibraryOpen && <LibraryDialog work={work} onClose={() => setLibraryOpen(false)} />}
    </section>
  );
}

/** Once there is a product, nothing is missing. */
const rolesFor = (mayBeProduct: boolean) =>
  materialRoles.map(({ value, label }) => ({
    value,
    label: value === 'product' && mayBeProduct ? `${label}（必填）` : label,
  }));

interface MaterialCardProps {
  material: SetMaterial;
  work: DesignerWork;
  /**
   * True while photos are uploading or the set is busy.
   */
  isLocked: boolean;
  /** No photo is the product yet. */
  mayBeProduct: boolean;
}

/**
 * One photo with its preview, its role and its removal. While no photo is the product, every card
 * also offers to become it and marks that role as required; as soon as one is chosen, these hints
 * vanish from all cards.
 */
function MaterialCard({ material, work, isLocked, mayBeProduct }: MaterialCardProps) {
  const { id, token, role, file, fileName, thumbnailUrl, preview_url: preview } = material;
  // Called for photos without a file too, since hooks have to run in the same order at each
  // drawing. The address counts only if there is a file; otherwise the thumbnail is shown, or the
  // preview where the thumbnail is empty.
  const small = useFileAddress(file);
  // Hands over the material itself and not just its id, so work knows which photo the chosen files
  // are to replace.
  const replace = (files: readonly File[]) => void work.replaceMaterial(material, files);
  return (
    <li className={s.card}>
      <Thumb
        src={file ? small : thumbnailUrl || preview}
        label={token}
        action={`替换${token}`}
        hint={`${fileName} · 点击替换`}
        onOpen={() => chooseFiles(pictureAccept, replace)}
      />
      <Select
        size="s"
        aria-label={`${token}用途`}
        value={role}
        options={rolesFor(mayBeProduct)}
        onChange={(chosen) => work.changeMaterialRole(id, chosen)}
      />
      <IconButton icon={Trash2} size="s" label={`删除${token}`} onClick={() => work.removeMaterial(id)} />
      {mayBeProduct && (
        <Button
          size="xs"
          aria-label={`将${token}设为商品图`}
          disabled={isLocked}
          onClick={() => work.changeMaterialRole(id, 'product')}
        >
          设为商品图
        </Button>
      )}
    </li>
  );
}
