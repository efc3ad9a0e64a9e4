/*
 * Draws the pictures and failure lines of the shown set and offers them for download. Both are
 * worked out anew on each render from the slots in the designer state. A click hands its results
 * to the work, and the running flag that comes back through the same state locks the download
 * buttons meanwhile. Only the choice of the enlarged picture is kept here.
 */
import { useState } from 'react';
import { smallPreviewAddress } from '../../../bridge/small-previews.ts';
import { ResultPreviewDialog } from '../../tasks/cards/result-preview-dialog.tsx';
import { Button, Picture } from '../../ui/index.ts';
import type { DesignerWork } from './designer-work.ts';
import { errorLines, resultsOf } from './image-results.ts';
import { setModeLabel } from './set-choices.ts';
import s from './set-results.module.css';
import { useDesigner } from './use-designer-work.ts';

/** The pictures of the shown set, two in a row. */
export function SetResults({ work }: { work: DesignerWork }) {
  const slots = useDesigner(work, (state) => state.slots);
  const spec = useDesigner(work, (state) => state.spec);
  // Without a saved entry this is false, so a set that nobody has saved yet has its buttons open.
  const isSaving = useDesigner(work, ({ saved }) => saved?.isRunning === true);
  // A place in the results, not the number of the image: if only images 2 and 3 are there, image 2
  // opens as 0. That is why the dialog is tested against undefined below; a plain truth test would
  // never open the first picture.
  const [opened, setOpened] = useState<number>();
  const results = resultsOf(slots);
  return (
    <>
      <div className={s.head}>
        {spec && (
          <span className="hint">{`原任务：${spec.resolution} · ${spec.count} 张 · ${setModeLabel(spec.mode)}`}</span>
        )}
        {results.length > 0 && (
          <Button size="xs" disabled={isSaving} onClick={() => work.saveChosenSlots(results)}>
            批量下载
          </Button>
        )}
      </div>
      {results.length === 0 && <p className="muted">暂无生成结果</p>}
      <ul className={s.results}>
        {results.map((result, place) => (
          <li key={result.index}>
            <Picture
              src={smallPreviewAddress(result.url)}
              alt={`生成结果 ${result.index}`}
              onOpen={() => setOpened(place)}
            />
            <Button
              size="xs"
              aria-label={`下载第 ${result.index} 张`}
              disabled={isSaving}
              onClick={() => work.saveChosenSlots([result])}
            >
              下载单张
            </Button>
          </li>
        ))}
      </ul>
      {errorLines(slots).map((line) => (
        <p key={line} className={s.failure}>
          {line}
        </p>
      ))}
      {opened !== undefined && (
        <ResultPreviewDialog
          title="商品套图"
          images={results.map(({ url }) => url)}
          index={opened}
          onClose={() => setOpened(undefined)}
        />
      )}
    </>
  );
}
