/*
 * Takes the pictures of a batch and shows them as thumbnails. It keeps no files itself: dropping
 * and deleting both call `onFiles` with the whole new list, and the parent passes that back in as
 * `files`.
 */
import { PictureDropTarget } from '../../forms/images/picture-drop-target.tsx';
import { Button, SectionHead, Strip } from '../../ui/index.ts';
import { type BatchTaskType, materialWord, productKey } from './batch-lines.ts';
import s from './batch-page.module.css';
import { FileThumbnail } from './file-thumbnail.tsx';

type BatchUploadStripProps = {
  taskType: BatchTaskType;
  files: readonly File[];
  /** How many requests a press would make of them. */
  lineCount: number;
  onFiles: (files: readonly File[]) => void;
};

/** The pictures that become lines. What is chosen replaces what was there. */
export function BatchUploadStrip({ taskType, files, lineCount, onFiles }: BatchUploadStripProps) {
  const isEmpty = files.length === 0;
  // Without files this is `false`, which React renders as nothing. The button empties the list
  // through the same callback as an upload, so the parent needs no separate way to delete.
  const remove = !isEmpty && (
    <Button kind="quiet" size="xs" onClick={() => onFiles([])}>
      删除
    </Button>
  );
  const invitation = `上传多少个${materialWord(taskType)}就创建多少条线路`;
  return (
    <>
      <SectionHead title={taskType === 'video' ? '上传参考图' : '上传商品图'} end={remove} />
      <PictureDropTarget
        title={isEmpty ? invitation : `已选择 ${files.length} 个文件`}
        hint={`已上传 ${files.length} · 线路 ${lineCount} · 并发 3`}
        onFiles={onFiles}
      />
      {!isEmpty && (
        <div className={s.chosen}>
          <Strip>
            {files.map((file, index) => (
              <FileThumbnail key={productKey(file, index)} file={file} />
            ))}
          </Strip>
        </div>
      )}
    </>
  );
}
