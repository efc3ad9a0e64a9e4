import { MaterialSourceDialog } from '../../forms/assets/material-source-dialog.tsx';
import { useFileChooser } from '../workspace/file-chooser.tsx';
import type { MaterialKind } from './outfit-form.ts';
import type { OutfitWorkspace } from './outfit-workspace.ts';

const outfitImageAccept = 'image/jpeg,image/png,image/webp';

type MaterialSourceProps = {
  /** Undefined: nothing is being added. */
  kind: MaterialKind | undefined;
  work: Pick<OutfitWorkspace, 'addFiles' | 'addAssets'>;
  onClose: () => void;
};

/** Asks where the next photos come from: the computer, or the library of this program. */
export function MaterialSource({ kind, work, onClose }: MaterialSourceProps) {
  const options = { accept: outfitImageAccept, multiple: true };
  const garments = useFileChooser({
    ...options,
    name: '本地批量添加衣服',
    onFiles: (files) => void work.addFiles('garment', files),
  });
  const models = useFileChooser({
    ...options,
    name: '本地批量添加模特',
    onFiles: (files) => void work.addFiles('model', files),
  });
  return (
    <>
      {garments.input}
      {models.input}
      {kind && (
        <MaterialSourceDialog
          {...options}
          uploadHint="照片先存入本地资产库，提交生成时才会上传。"
          onComputer={kind === 'garment' ? garments.open : models.open}
          onFiles={(files) => void work.addFiles(kind, files)}
          onAssets={(assets) => void work.addAssets(kind, assets)}
          onClose={onClose}
        />
      )}
    </>
  );
}
