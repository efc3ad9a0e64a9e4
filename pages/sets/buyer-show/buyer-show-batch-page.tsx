/*
 * Turns a list of products into photo orders and decides at each moment what may be changed,
 * started or stopped. `useBuyerBatch` supplies the rows, the run and the order workflow, while the
 * choices, the bulk fields and the folder come from this component's own state and hooks. These
 * are packed into one `order`, which both the start and the lines about things already owned read.
 * Changes to rows, choices or folder go through `editing`, which refuses them under a lock and
 * drops the quote before it applies them. Notices of the batch and of the workflow meet above the
 * product table.
 */
import { Plus } from 'lucide-react';
import { useCallback, useRef, useState } from 'react';
import { publicText } from '../../core/api/error-texts/customer-message.ts';
import { unsentOfDraft } from '../../core/tasks/image-requests/pending-request.ts';
import { OutputFolderRow } from '../../forms/fields/output-folder-row.tsx';
import { PictureDropTarget } from '../../forms/images/picture-drop-target.tsx';
import { OwnThingsLine } from '../../forms/own-things-line.tsx';
import { PendingRequests } from '../../forms/pending-requests.tsx';
import { PriceText } from '../../forms/price-text.tsx';
import { useNotice } from '../../forms/use-notice.ts';
import { useToolOutputDir } from '../../forms/use-tool-output-dir.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { BatchPage, Button, SectionHead, Tag, useConfirm, WorkMessage } from '../../ui/index.ts';
import s from './batch-page.module.css';
import { missingTypeText } from './batch-requests.ts';
import { isWritten, lacksType } from './batch-rows.ts';
import { BatchSettings } from './batch-settings.tsx';
import { BuyerShowResultWall } from './result-wall.tsx';
import { RowTable } from './row-table.tsx';
import type { SaveOriginal } from './save-show-again.ts';
import { firstChoices } from './show-choices.ts';
import { useBuyerBatch } from './use-buyer-batch.ts';

type BuyerShowBatchPageProps = Pick<WorkspacePageProps, 'title' | 'businessMode' | 'apiClient' | 'session'>;

/** Many products at once: each gets four photos of its own, in a folder of its own. */
export function BuyerShowBatchPage({ title, ...page }: BuyerShowBatchPageProps) {
  const { businessMode, session } = page;
  const { batch, workflow, rows, view } = useBuyerBatch(page);
  const [choices, setChoices] = useState(firstChoices);
  const [bulk, setBulk] = useState({ category: '', scene: '' });
  const [outputDir, chooseOutputDir] = useToolOutputDir('buyer_show_batch', page);
  const list = useRef<HTMLDivElement>(null);
  const confirm = useConfirm();

  const { capability, pending, busy } = workflow;
  const { isRunning } = view;
  // Either one is enough to lock. Choices, folder, rows and clearing hang on this value, so a new
  // control that edits the order needs it too.
  const locked = isRunning || busy;
  // Compares with the status texts exactly as the rows hold them; a status renamed there would
  // count as 0 here and leave the buttons disabled.
  const count = (status: string) => rows.filter((row) => row.status === status).length;
  const waitingCount = count('待生成');
  const failedCount = count('失败');
  // Under a lock nothing counts as unsent, so the main button doesn't turn to "继续生成" while the
  // requests of a run are still being sent.
  const unsent = locked ? [] : unsentOfDraft(pending);
  const isUnfinished = unsent.length > 0;
  /** Left by an earlier start of the program, or by a list that was cleared since. */
  const isOfEarlierList = unsent.some(({ id }) => !rows.some(({ requestId }) => requestId === id));
  // One unsent request without a row is enough for the longer label, and its number covers them
  // all: 3 unsent, of which 1 has no row, reads "继续生成上次的 3 个任务".
  const goOn = isOfEarlierList ? `继续生成上次的 ${unsent.length} 个任务` : '继续生成';
  const canStart = !locked && capability.available;
  const spokenOf = { choices, bulk, outputDir, rowCount: rows.length, lacksType: rows.some(lacksType) };
  const { tell, message, hasFailed } = useNotice(spokenOf, batch.notice);
  // Known by the text itself: the type fields are marked only while the notice on show equals this
  // constant, so the refusal has to be reported word for word.
  const wantsTypes = message === missingTypeText;
  // The bulk category is left out on purpose of this object, as it reaches the rows through
  // `batch.add` and `batch.fillTypes` instead.
  const order = { session, choices, scene: bulk.scene, outputDir };

  /** Nothing changes under a run, and what was prepared for the rows as they were isn't sent. */
  const editing =
    <Values extends unknown[]>(edit: (...values: Values) => void) =>
    (...values: Values) => {
      if (locked) return;
      // Comes before the edit, so that no quote made for the old rows outlives the change.
      workflow.invalidateQuote();
      edit(...values);
    };

  // Takes the order as of this render. The buttons call it through a small function of their own,
  // since a click event passed straight in would count as a truthy `isRetry`. The search for the
  // marked field waits one frame, because `aria-invalid` is there only after the refusal has been
  // drawn; without such a field nothing is focused.
  function start(isRetry = false) {
    void batch.startBuyerShowBatch(workflow, order, isRetry);
    // A start that is refused for a missing type marks its field.
    requestAnimationFrame(() => list.current?.querySelector<HTMLElement>('[aria-invalid]')?.focus());
  }
  // Taken out of the workflow so that the callback below depends on these two functions and not on
  // the whole object.
  const { selectTask, saveSelected } = workflow;
  const saveOriginal = useCallback<SaveOriginal>(
    async (task, images) => {
      // An earlier notice is emptied first. The selection has to come before the save, as
      // `saveSelected` takes no arguments and works on what is selected.
      tell('');
      selectTask(task, images);
      await saveSelected();
    },
    [tell, selectTask, saveSelected],
  );
  const clearRows = editing(batch.clear);
  async function clear() {
    // Only rows with something written in them are worth a question: with 5 rows of which 2 are
    // written, the dialog speaks of 2, and with none written the list is cleared at once.
    const count = rows.filter(isWritten).length;
    const body = `已填写的 ${count} 个商品信息会一起清除。`;
    if (count === 0 || (await confirm({ title: '清空列表？', body, action: '清空', danger: true }))) clearRows();
  }
  function fillTypes() {
    // Spaces alone count as empty and leave the rows as they are; any other text is handed on
    // untrimmed.
    if (bulk.category.trim()) batch.fillTypes(bulk.category);
    else tell('请先填写批量商品类型', true);
  }

  // The main button needs either unsent requests or waiting rows, so it also works with 0 waiting
  // when something is left to send. During a run it isn't disabled but shows its busy text.
  // Retrying failed rows is held back until nothing is unsent. The workflow's message gives way to
  // the batch's own notice unless it tells of a failure.
  return (
    <BatchPage
      title={title}
      status={<Tag>Ombrix3.5</Tag>}
      products={
        <>
          <PictureDropTarget
            title="上传商品图"
            hint="可一次选择多张"
            icon={Plus}
            disabled={locked}
            onFiles={editing((files) => batch.add(files, bulk.category, bulk.scene))}
          />
          <BatchSettings
            capability={capability}
            choices={choices}
            onChoose={editing((changes) => setChoices({ ...choices, ...changes }))}
            bulk={bulk}
            onBulk={editing((changes) => setBulk({ ...bulk, ...changes }))}
            onFill={editing(fillTypes)}
            locked={locked}
          />
        </>
      }
    >
      <div className={s.run}>
        <div>
          <OutputFolderRow
            folder={outputDir}
            label="输出目录"
            chooseLabel="选择输出目录"
            disabled={locked}
            onChoose={editing(chooseOutputDir)}
          />
          <p className="hint">
            {capability.available ? (
              <PriceText>{capability.priceLabel || '消耗以服务端报价为准'}</PriceText>
            ) : (
              capability.message
            )}
          </p>
        </div>
        {isRunning ? (
          <Button onClick={() => batch.stopBuyerShowBatch(workflow)}>停止后续任务</Button>
        ) : (
          <Button kind="quiet" danger disabled={locked || rows.length === 0} onClick={clear}>
            清空列表
          </Button>
        )}
        <Button
          kind="spend"
          size="l"
          busy={isRunning && '正在批量生成…'}
          disabled={!isRunning && !(canStart && (isUnfinished || waitingCount > 0))}
          onClick={() => start()}
        >
          {isUnfinished ? goOn : `开始生成${waitingCount > 0 ? ` ${waitingCount} 个任务` : ''}`}
        </Button>
      </div>
      <OwnThingsLine things={batch.thingsOfStart(workflow, order)} unit="个商品" />
      <div ref={list} className={s.scroll}>
        {message && <WorkMessage message={publicText(message)} hasFailed={hasFailed} busy={isRunning} />}
        {workflow.message && (workflow.hasFailed || !message) && (
          <WorkMessage message={publicText(workflow.message)} hasFailed={workflow.hasFailed} />
        )}
        {!locked && <PendingRequests requests={pending} busy={busy} onCancel={() => void workflow.cancelPending()} />}
        {!isUnfinished && <OwnThingsLine things={batch.thingsOfStart(workflow, order, true)} unit="个商品" />}
        <SectionHead
          title="商品"
          note={`完成 ${count('已完成')} / ${rows.length}${failedCount > 0 ? ` · 失败 ${failedCount}` : ''}`}
          end={
            <Button
              paid
              size="xs"
              disabled={!canStart || isUnfinished || failedCount === 0}
              onClick={() => start(true)}
            >
              重试生成失败
            </Button>
          }
        />
        {rows.length > 0 ? (
          <RowTable
            rows={rows}
            locked={locked}
            wantsTypes={wantsTypes}
            onChange={editing(batch.change)}
            onRemove={editing(batch.remove)}
          />
        ) : (
          <p className="hint">点击左侧“上传商品图”开始。</p>
        )}
        <BuyerShowResultWall
          apiClient={page.apiClient}
          businessMode={businessMode}
          page="buyer_show_batch"
          busy={locked}
          onSaveOriginal={saveOriginal}
        />
      </div>
    </BatchPage>
  );
}
