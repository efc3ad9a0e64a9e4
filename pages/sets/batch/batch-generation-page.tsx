/*
 * Puts the batch page together for detail pages and for films. Task type, settings, materials,
 * templates and already ordered pictures are gathered into one order, and the lines, table rows,
 * notices and start buttons are derived from it on every render. A detail batch splits once more
 * by image model, into ordinary lines or sheets, and sheets have their own start button, fault and
 * messages. Edits pass through the small handlers here, which tell the sheets and, where lines
 * would change, clear the table before the form is updated.
 */
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { estimatedVideoPoints } from '../../core/tasks/cost-labels.ts';
import { thingsOfPress } from '../../core/tasks/store/own-things.ts';
import { useNotice } from '../../forms/use-notice.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { BatchPage, Message, Points } from '../../ui/index.ts';
import { type BatchMaterials, type BatchTaskType, batchLabel, withProducts } from './batch-lines.ts';
import { BatchModeTabs } from './batch-mode-tabs.tsx';
import s from './batch-page.module.css';
import { type BatchSettings, detailCount } from './batch-settings.ts';
import { BatchTaskTable } from './batch-task-table.tsx';
import { BatchUploadStrip } from './batch-upload-strip.tsx';
import { BatchVideoScriptPanel } from './batch-video-script-panel.tsx';
import { sheetSize } from './collage-requests.ts';
import { BatchCompletionDialog } from './completion-dialog.tsx';
import { ModelSelect, SheetSelects, TemplateTicks } from './detail-settings.tsx';
import { batchRows } from './line-rows.ts';
import { MaterialFields } from './material-fields.tsx';
import { linesOf, thingOfLine } from './ordered-lines.ts';
import { RunBar, RunMessages, StartLines, StartSheets } from './run-bar.tsx';
import { startBatchRun } from './start-batch-run.ts';
import { useBatchForm } from './use-batch-form.ts';
import { useBatchWork } from './use-batch-work.ts';
import { useOpenModels } from './use-open-models.ts';
import { useSheets } from './use-sheets.ts';
import { useTickedTemplates } from './use-ticked-templates.ts';
import { batchVideoSize, withScript } from './video-lines.ts';
import { VideoSettings } from './video-settings.tsx';

/**
 * `fixedTaskType` has no question mark, so a caller has to state it even when it is undefined.
 */
type BatchGenerationPageProps = Pick<
  WorkspacePageProps,
  'title' | 'businessMode' | 'apiClient' | 'session' | 'active'
> & {
  /** The page makes films alone. */
  fixedTaskType: 'video' | undefined;
};

/** Many products at once: each becomes detail pages, or a film after a script. */
export function BatchGenerationPage({ title, active, fixedTaskType, ...page }: BatchGenerationPageProps) {
  const { businessMode } = page;
  const form = useBatchForm(page, fixedTaskType);
  const { taskType, settings, materials } = form;
  const isVideo = taskType === 'video';
  // Films are ruled out first, because their settings hold an image model too. Wherever `isSheets`
  // is true below, the batch is one of detail pages.
  const isSheets = !isVideo && isOnNewerRoad(settings.imageModel);
  const templates = useTickedTemplates(businessMode, taskType);
  // The hook counts as active only while this page is active and shows films, since detail batches
  // don't use these models.
  const openModels = useOpenModels({ ...page, active: active && isVideo });
  // Chosen product pictures are enough for this; nothing has to be started yet.
  const isPreparing = materials.productFiles.length > 0;
  const { work, view, tasks, dropped, notice } = useBatchWork({ ...page, taskType, isPreparing });
  // The ordered pictures go back into the order below, so what earlier work has kept takes part in
  // working out the present lines.
  const { started, orderedPictures } = view;
  // Sheets ignore ticks that are still set. `detailLines` makes a line for each template, so 4
  // products with 3 ticks give 12 lines, but with an empty list 4.
  const order = { taskType, settings, materials, templates: isSheets ? [] : templates.ticked, orderedPictures };
  const said = useNotice(order, work.notice);
  // On the page with both tabs this stays enabled while films are shown. That is why the handlers
  // below check `isVideo` before they tell the sheets of a change.
  const sheets = useSheets({ ...page, work, order, enabled: !fixedTaskType });

  // A run of the other task type lends no lines to this table, and before a start there are none
  // at all.
  const lines = started?.taskType === taskType ? started.lines : [];
  const rows = batchRows(businessMode, order, lines, tasks, dropped);
  // One thing for each line, in the same order, so the length also serves as the number of lines
  // shown at the upload and in the price.
  const things = linesOf(order).map((line) => thingOfLine(businessMode, order, line));
  const lineCount = things.length;

  function change(changes: Partial<BatchSettings>) {
    if (!isVideo) sheets.formChanged();
    form.change(changes);
  }
  // The table goes before the new materials come in, as its lines belong to the old pictures.
  // Removing all pictures takes this way too, with an empty list.
  function changeMaterials(changed: BatchMaterials) {
    if (!isVideo) sheets.formChanged();
    work.clearTable();
    form.setMaterials(changed);
  }
  /** The lines of the table would be others. */
  function changeLines(changes: Partial<BatchSettings>) {
    work.clearTable();
    // `change` tells the sheets, so it isn't done here a second time.
    change(changes);
  }
  function chooseModel(imageModel: string) {
    // A model on the newer road sets ratio and resolution to 3:4 and 1K, whatever was chosen
    // before. For another model the spread is of `false`, which adds nothing, and both values
    // stay.
    changeLines({ imageModel, ...(isOnNewerRoad(imageModel) && { imageRatio: '3:4', imageResolution: '1K' }) });
  }
  // One element for two places: beside the sheet selects when the model makes sheets, otherwise in
  // the run bar.
  const modelSelect = <ModelSelect value={settings.imageModel} capability={sheets.capability} onChange={chooseModel} />;
  const runBar = {
    folder: settings.outputDir,
    // Another folder changes no line, so the table stays; only the sheets hear of it.
    onFolder(folder: string) {
      if (!isVideo) sheets.formChanged();
      form.chooseFolder(folder);
    },
  };
  // Films can't be started while the list of open models is empty, whatever the reason. Detail
  // batches aren't held back by this.
  const isClosed = isVideo && openModels.models.length === 0;
  // Shared by the run bars for films and for ordinary detail lines; sheets start through
  // `StartSheets`.
  const startLines = (
    <StartLines isUploading={view.isUploading} disabled={isClosed} onStart={() => startBatchRun(work, order)} />
  );
  /** Sheets that were never sent go first and alone. */
  const rest = isSheets ? sheets.unsent : [];

  return (
    <BatchPage
      title={title}
      note={noteOf(taskType, fixedTaskType)}
      actions={
        !fixedTaskType && (
          <BatchModeTabs
            value={taskType}
            isCross={businessMode === 'crossBorder'}
            onChange={(chosen) => {
              // Cleared before the switch, so the lines of one task type don't stand under the
              // other.
              work.clearTable();
              form.chooseTaskType(chosen);
            }}
          />
        )
      }
      products={
        <>
          <BatchUploadStrip
            taskType={taskType}
            files={materials.productFiles}
            lineCount={lineCount}
            onFiles={(files) => changeMaterials(withProducts(materials, files))}
          />
          <div className={s.materials}>
            {isVideo ? (
              <BatchVideoScriptPanel
                count={settings.videoTaskCount}
                scripts={settings.videoScripts}
                onCountChange={(videoTaskCount) => change({ videoTaskCount })}
                onScriptChange={(place, script) =>
                  change({ videoScripts: withScript(settings.videoScripts, place, script) })
                }
              />
            ) : (
              <MaterialFields
                materials={materials}
                matchMode={settings.matchMode}
                onMatchMode={(matchMode) => changeLines({ matchMode })}
                onChange={changeMaterials}
              />
            )}
          </div>
        </>
      }
    >
      {isVideo ? (
        <>
          <VideoSettings
            settings={settings}
            openModels={openModels.models}
            status={openModels.status}
            onChange={change}
          />
          <RunBar
            {...runBar}
            note={`提交尺寸：${batchVideoSize(settings.videoResolution, settings.videoRatio)}。实际扣点以服务端返回为准。`}
            price={
              <Points>
                预估扣点 {estimatedVideoPoints('video_google_omni', settings.videoDuration)} 点
                {lineCount > 1 && ` × ${lineCount}`}
              </Points>
            }
            start={startLines}
          />
        </>
      ) : (
        <>
          <TemplateTicks {...templates} isUsed={!isSheets} />
          {isSheets && (
            <div className={s.four}>
              {modelSelect}
              <SheetSelects
                settings={settings}
                capability={sheets.capability}
                disabled={sheets.busy}
                onChange={change}
              />
            </div>
          )}
          <RunBar
            {...runBar}
            fields={!isSheets && modelSelect}
            note={
              isSheets
                ? `${sheetSize(sheets.capability, settings) || '待选择有效比例'} 母图，3 × 3 等分保存；最终扣点以服务端报价和回执为准。`
                : `${detailCount} 张详情页方案 · 扣点以实际结算为准`
            }
            start={isSheets ? <StartSheets sheets={sheets} /> : startLines}
          />
          {isSheets && sheets.fault && (
            <Message bare tone="danger">
              {sheets.fault}
            </Message>
          )}
        </>
      )}
      <RunMessages said={said} things={thingsOfPress(rest, things)} sheets={isVideo ? undefined : sheets} />
      <BatchTaskTable
        rows={rows}
        taskLabel={batchLabel(taskType, businessMode)}
        outputCount={isVideo ? 1 : detailCount}
        onRefresh={() => void work.follower.lookAfter({ businessMode, taskType })}
      />
      {notice && (
        <BatchCompletionDialog
          message={notice.message}
          outputDir={notice.outputDir}
          onClose={() => work.follower.close(notice.key)}
        />
      )}
    </BatchPage>
  );
}

/**
 * Detail batches leave early. The sentence about several scripts is added only on the page that
 * makes films alone; elsewhere an empty string takes its place.
 */
function noteOf(taskType: BatchTaskType, fixedTaskType: 'video' | undefined): string {
  if (taskType === 'detail') return '每个商品对应一组任务。';
  return `每张参考图对应一组视频任务。${fixedTaskType ? '按多个视频脚本文案创建多个视频任务。' : ''}`;
}
