import { MaterialSourceDialog } from '../../forms/assets/material-source-dialog.tsx';
import { pictureAccept } from '../../forms/images/picked-pictures.ts';
import { takeFiles } from '../../forms/images/take-files.ts';
import { useFileChooser } from '../workspace/file-chooser.tsx';
import type { MaterialKind } from './outfit-form.ts';
import type { OutfitWorkspace } from './outfit-workspace.ts';

type MaterialSourceProps = {
  /** Undefined: nothing is being added. */
  kind: MaterialKind | undefined;
  work: Pick<OutfitWorkspace, 'refusalOfMore' | 'addFiles' | 'addAssets'>;
  /** Takes what the seller is told about files that are left out. */
  onNotice: (kind: MaterialKind, notice: string) => void;
  onClose: () => void;
};

/** Asks where the next photos come from: the computer, or the library of this program. */
export function MaterialSource({ kind, work, onNotice, onClose }: MaterialSourceProps) {
  const options = { accept: pictureAccept, multiple: true };
  /** The dialog of the computer offers all files, too, and one that is no picture would hold up the whole batch. */
  const take = (side: MaterialKind) => (files: File[]) => {
    const { taken, leftOut } = takeFiles(files, pictureAccept);
    onNotice(side, leftOut);
    if (taken.length > 0) void work.addFiles(side, taken);
  };
  const garments = useFileChooser({ ...options, name: '本地批量添加衣服', onFiles: take('garment') });
  const models = useFileChooser({ ...options, name: '本地批量添加模特', onFiles: take('model') });
  return (
    <>
      {garments.input}
      {models.input}
      {kind && (
        <MaterialSourceDialog
          {...options}
          uploadHint="照片先存入本地资产库，提交生成时才会上传。"
          onComputer={kind === 'garment' ? garments.open : models.open}
          refusalOf={(count) => work.refusalOfMore(kind, count)}
          onFiles={take(kind)}
          onAssets={(assets) => void work.addAssets(kind, assets)}
          onClose={onClose}
        />
      )}
    </>
  );
}
