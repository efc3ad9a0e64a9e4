/*
 * Shows the outfit workspace: the fields at the side, the dock that submits, and the results of
 * earlier tasks. The workspace hook supplies both the actions (work) and the current state (view),
 * and the page derives from these whether submitting is possible and what the dock says. The
 * results part keeps one thing of its own, the id of the picked task. Saving and regenerating go
 * back through the same work object, so both halves act on one workspace.
 */
import { Shirt } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { imageModelDisplayName } from '../../core/contracts/image-models/catalogue.ts';
import { OwnCountLine } from '../../forms/own-things-line.tsx';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { TaskMediaWaterfall } from '../../tasks/cards/task-media-waterfall.tsx';
import { Button, useConfirm, WorkPage } from '../../ui/index.ts';
import { BatchDock } from '../workspace/batch-dock.tsx';
import { ResultsHead } from '../workspace/results-head.tsx';
import { sharedValues } from '../workspace/view-values.ts';
import { OutfitFields } from './outfit-fields.tsx';
import type { OutfitWorkspace } from './outfit-workspace.ts';
import { pairPrice } from './pair-price.ts';
import { allMade, submitButton } from './submit-button.ts';
import { useOutfitWorkspace } from './use-outfit-workspace.ts';

type OutfitBatchPageProps = Pick<WorkspacePageProps, 'title' | 'businessMode' | 'apiClient' | 'session'>;

/**
 * Keyed by the activity of the workspace. A locked form without a named activity shows the words
 * for batch.
 */
const busyWords = {
  poses: '正在识别姿势…',
  materials: '正在准备素材…',
  loading: '正在加载工作区…',
  batch: '正在提交…',
};

/** Photos of clothes and of models become each model in each piece, as many pictures as the seller wants. */
export function OutfitBatchPage({ title, businessMode, apiClient, session }: OutfitBatchPageProps) {
  const { work, view, outputDir } = useOutfitWorkspace({ apiClient, session, businessMode });
  const { form, activity, isBlocked, tasks, progress, message, hasFailed } = view;
  const { pending, isSending, isLocked } = sharedValues(view);
  // Asked for the model that is set now, so changing the model can block submitting. The message
  // gives the reason in the dock if the model is not available.
  const { available, message: reason, priceLabel } = work.capabilityOf(form.settings.model);
  const isReady = form.garments.length > 0 && form.models.length > 0;
  // The count also guards the dock: submitting needs 1 to 100 pictures, at least one garment and
  // one model, an available model and a form that is not blocked.
  const { count, label } = submitButton(form, pending, work.clock.now());
  // The label doubles as a state here: when it equals allMade, the hint points to a new allocation
  // in place of the note on points. Progress text takes precedence over either hint.
  const hint = label === allMade ? '如需再生成一批，请点重新分配。' : '实际扣点以最终结果为准';

  return (
    <WorkPage
      title={title}
      note={`${imageModelDisplayName(form.settings.model)} · 每组 1 张`}
      fields={<OutfitFields work={work} form={form} isLocked={isLocked} isBlocked={isBlocked} message={message} />}
      dock={
        <BatchDock
          pending={pending}
          isSending={isSending}
          underWay={(count) => `后台任务 ${count} 个`}
          onCancel={work.cancelUnsubmitted}
          folder={outputDir}
          owner={work.draftRevision()}
          onFolder={work.chooseOutputDir}
          message={isBlocked ? '' : message}
          hasFailed={hasFailed}
          busy={isLocked && busyWords[activity ?? 'batch']}
          disabled={isBlocked || !isReady || !available || count < 1 || count > 100}
          onSubmit={() => work.submit()}
          line={<OwnCountLine count={work.countOwnOfPress()} unit="张" />}
          note={progress || (available ? hint : reason || '正在检查可用能力…')}
        >
          {label}
        </BatchDock>
      }
    >
      <Results
        work={work}
        tasks={tasks}
        businessMode={businessMode}
        isLocked={isLocked}
        price={pairPrice(form.settings, priceLabel, tasks)}
      />
    </WorkPage>
  );
}

/**
 * Asked before a pair is regenerated whose earlier result is still being checked, since going on
 * costs points a second time.
 */
const lostQuestion = { title: '上次提交的结果仍在核对', body: '再次生成会重新扣点。', action: '仍然生成' };

type ResultsProps = Pick<WorkspacePageProps, 'businessMode'> & {
  work: OutfitWorkspace;
  tasks: readonly StoredGenerationTask[];
  isLocked: boolean;
  /** The points of one more picture. */
  price: string;
};

function Results({ work, tasks, businessMode, isLocked, price }: ResultsProps) {
  const confirm = useConfirm();
  // Keeps the id and not the task, because the task itself may be replaced in the list while it
  // runs.
  const [pickedId, pickId] = useState('');
  // Looked up anew on each render, so results that arrive later show at once. A task that has left
  // the list is no longer picked, and its button goes with it.
  const picked = tasks.find(({ id }) => id === pickedId);
  // The handlers stay the same functions between renders until work or confirm changes.
  const handlers = useMemo(
    () => ({
      onRestore: ({ id }: StoredGenerationTask) => pickId(id),
      async onRegenerate({ details }: StoredGenerationTask) {
        const pairId = details?.outfitPairId ?? '';
        // A pair that is not lost goes ahead without a question. For a lost one the answer
        // decides, and declining leaves everything as it was.
        if (!work.isLost(pairId) || (await confirm(lostQuestion))) await work.regenerate(pairId);
      },
    }),
    [work, confirm],
  );
  // Either list is enough: saving is possible once the task has at least one result picture or one
  // original.
  const hasResults = Boolean(picked?.resultImages?.length || picked?.generationOriginalResultImages?.length);
  return (
    <>
      <ResultsHead tasks={tasks} note="按组合记录">
        {picked && (
          <>
            {picked.title}{' '}
            <Button size="xs" disabled={isLocked || !hasResults} onClick={() => work.saveTask(picked)}>
              保存结果
            </Button>
          </>
        )}
      </ResultsHead>
      <TaskMediaWaterfall
        apiClient={work.apiClient}
        businessMode={businessMode}
        page="outfit_batch"
        limit={100}
        emptyIcon={Shirt}
        emptyTitle="添加衣服和模特后开始生成"
        emptyDescription="每件衣服按填写的数量生成，结果会保存在这里。"
        onRestore={handlers.onRestore}
        onResave={work.saveTask}
        onRegenerate={handlers.onRegenerate}
        isRegenerateLocked={isLocked}
        regeneratePrice={price}
      />
    </>
  );
}
