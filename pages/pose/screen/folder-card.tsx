/*
 * Shows the folder of model photos for a batch. A button opens a hidden folder input, the picked
 * files go to work.readModelFolder, and the photos that appear in the view are drawn as thumbnails
 * above the count of tasks. Only a ref to the input is kept here; photos, plan and reading state
 * come from the view.
 */
import { useRef } from 'react';
import { useFileAddress } from '../../forms/file-preview-image.tsx';
import { Button, LinkButton, SectionHead, Thumb } from '../../ui/index.ts';
import { poseImageTypes } from '../assets/own-picture.ts';
import type { ScannedPhoto } from '../folder/folder-photos.ts';
import { isFolderDone, runSources } from '../workspace/request-input.ts';
import s from './settings.module.css';
import type { PoseParts } from './task-cards.tsx';

const accept = ['.jpg', '.jpeg', '.png', '.avif', ...poseImageTypes].join();
/** React knows no name for it. */
const wholeFolder = { webkitdirectory: '' };

/** The folder whose photos all get the chosen poses. */
export function FolderCard({ work, view }: PoseParts) {
  const { folderPhotos, folderLeftOut, folderPlan, isFolderPlanDamaged, folderReading, busy } = view;
  const input = useRef<HTMLInputElement>(null);
  const photos = folderPhotos.length;
  // Multiplied by the photos in the hint below: 12 photos and 3 poses are announced as 36 tasks.
  const poses = runSources(view).length;
  // A damaged plan counts as a batch too, so 新建批次 is offered for it and the hint for a first use
  // is held back.
  const hasBatch = folderPlan !== undefined || isFolderPlanDamaged;
  return (
    <div className={s.folder}>
      <SectionHead
        title="模特图文件夹"
        note={folderReading ? '读取中' : photos > 0 && `${photos} 张`}
        end={
          <Button size="xs" disabled={busy} onClick={() => input.current?.click()}>
            选择文件夹
          </Button>
        }
      />
      <input
        ref={input}
        type="file"
        hidden
        multiple
        {...wholeFolder}
        aria-label="选择模特图文件夹"
        accept={accept}
        disabled={busy}
        onChange={({ currentTarget }) => {
          // Copied into an array before the next line, because the reset empties the selection of
          // the input.
          const files = Array.from(currentTarget.files ?? []);
          // Without the reset, picking the same folder again would leave the value as it was, and
          // the browser would fire no change event.
          currentTarget.value = '';
          void work.readModelFolder(files);
        }}
      />
      {photos > 0 && (
        <>
          <section aria-label="文件夹模特图预览" className={s.photos}>
            {folderPhotos.map((photo) => (
              <FolderPhoto key={photo.key} photo={photo} />
            ))}
          </section>
          {folderLeftOut && <p className="hint">{folderLeftOut}</p>}
          <p className="hint">{`${photos} 张模特图 × ${poses} 个姿势 = ${photos * poses} 个独立任务，最多 5 个并发`}</p>
        </>
      )}
      {photos === 0 && folderPlan && !isFolderDone(view) && (
        <p className="hint">请选择上次使用的文件夹以继续未提交的任务</p>
      )}
      {photos === 0 && !hasBatch && <p className="hint">文件夹里的每张模特图都会换成所选姿势</p>}
      {hasBatch && !busy && (
        <div>
          <LinkButton onClick={() => void work.startNewFolderBatch()}>新建批次</LinkButton>
        </div>
      )}
    </div>
  );
}

/**
 * A component of its own because useFileAddress is a hook: called inside the map, it would run a
 * different number of times whenever the number of photos changed.
 */
function FolderPhoto({ photo: { file, name } }: { photo: ScannedPhoto }) {
  return <Thumb src={useFileAddress(file)} label={name} />;
}
