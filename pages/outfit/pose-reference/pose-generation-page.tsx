/*
 * Puts the pose page together: the fields, the dock with the submit button, and the results. The
 * hook supplies the workspace and a view of its state. From these the page derives whether a press
 * is possible, what the button says and which note stands beside it, and hands the workspace's
 * actions to the parts. It holds no state itself, so a change shows once the hook gives a new
 * view.
 */
import { Accessibility } from 'lucide-react';
import { OwnCountLine } from '../../forms/own-things-line.tsx';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { TaskMediaWaterfall } from '../../tasks/cards/task-media-waterfall.tsx';
import { Button, WorkPage } from '../../ui/index.ts';
import { BatchDock } from '../workspace/batch-dock.tsx';
import { ResultsHead } from '../workspace/results-head.tsx';
import { sharedValues } from '../workspace/view-values.ts';
import { PoseFields } from './pose-fields.tsx';
import type { PoseForm } from './pose-form.ts';
import { poseTotalOf, submitButton } from './submit-button.ts';
import { usePoseGenerationWorkspace } from './use-pose-workspace.ts';

type PoseGenerationPageProps = Pick<WorkspacePageProps, 'title' | 'businessMode' | 'apiClient' | 'session'>;

/**
 * By activity, what the dock says while the page is locked. A lock without a named activity uses
 * the words for a batch.
 */
const busyWords = {
  materials: '正在准备素材…',
  loading: '正在加载…',
  batch: '正在提交…',
  poses: '正在提交…',
};

/** One model wears several pieces of clothing, in poses out of a library. */
export function PoseGenerationPage({ title, businessMode, apiClient, session }: PoseGenerationPageProps) {
  const { work, view, outputDir } = usePoseGenerationWorkspace({ apiClient, session, businessMode });
  const { form, activity, isBlocked, tasks, progress, message, hasFailed } = view;
  // Derived from the view in one place, so the fields and the dock are locked together.
  const { pending, isSending, isLocked } = sharedValues(view);
  // While the model isn't available, its reason takes the place of the note on what is missing,
  // and a general line on checking stands in if there is no reason. Progress goes before both.
  const { available, message: reason } = work.capabilityOf(form.settings.model);
  const { model, pool, settings } = form;
  const total = poseTotalOf(form);
  // The requests left pending count too, so the label and the number of pictures already owned can
  // differ for the same form.
  const { label, ownCount } = submitButton(form, pending, businessMode, work.tasks.ownThings());
  // A prompt of nothing but spaces counts as empty. Totals of 1 and 100 are allowed, 0 and 101 are
  // not. The dock also asks that the form isn't blocked and the model is available.
  const isReady = model !== null && pool.length > 0 && settings.prompt.trim() !== '' && total >= 1 && total <= 100;
  // The older road is that of the other page, and speaks of its clothes.
  const ownMessage = message.replaceAll('换装', '图片');

  return (
    <WorkPage
      title={title}
      note="模特 + 服装 + 姿势参考"
      fields={
        <PoseFields
          work={work}
          apiClient={apiClient}
          form={form}
          isLocked={isLocked}
          isBlocked={isBlocked}
          message={ownMessage}
        />
      }
      dock={
        <BatchDock
          pending={pending}
          isSending={isSending}
          underWay={(count) => `${count} 个任务正在处理`}
          pendingActions={
            <Button kind="quiet" size="xs" disabled={isLocked} onClick={() => work.recover()}>
              恢复任务
            </Button>
          }
          onCancel={work.cancelUnsubmitted}
          folder={outputDir}
          owner={work.draftRevision()}
          onFolder={work.chooseOutputDir}
          message={isBlocked ? '' : ownMessage}
          hasFailed={hasFailed}
          busy={isLocked && busyWords[activity ?? 'batch']}
          disabled={isBlocked || !isReady || !available}
          onSubmit={work.generate}
          line={<OwnCountLine count={ownCount} drawn="图片" />}
          note={progress || (available ? whatIsMissing(form) : reason || '正在检查生成能力…')}
        >
          {label}
        </BatchDock>
      }
    >
      <ResultsHead tasks={tasks} note="每张对应一个参考姿势" />
      <TaskMediaWaterfall
        apiClient={apiClient}
        businessMode={businessMode}
        page="pose_generation"
        limit={100}
        emptyIcon={Accessibility}
        emptyTitle="同一模特，多套服装与姿势"
        emptyDescription="上传模特和服装图，填写每套数量，再输入提示词、绑定姿势库。"
        onResave={work.saveTask}
      />
    </WorkPage>
  );
}

/** Why the button can't be pressed, once it no longer says so itself. */
function whatIsMissing({ model, garments, pool, settings }: PoseForm): string {
  // Without a model or garments the note stays empty. After that the prompt comes before the
  // poses, so a seller who lacks both is told of one at a time. A total above 100 isn't named
  // here, as the fields show it beside the mode.
  if (!model || garments.length === 0) return '';
  if (!settings.prompt.trim()) return '请填写提示词';
  return pool.length > 0 ? '' : '请先绑定至少一个姿势参考';
}
