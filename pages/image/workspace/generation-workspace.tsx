/*
 * Draws the page on which product photos become main pictures, and joins its form to the paid
 * work. The component itself keeps the chosen model and the picked files; the running work sits in
 * an object that useMainPictures makes and holds on to. A submit hands form, model and files to
 * that object, which writes to its view store. useRuntime reads the store, finds the stored task
 * that it names, and derives the badge, the message and the lock on regenerating from both.
 * Nothing about a run is therefore kept in component state.
 */
import { useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import { publicText } from '../../core/api/error-texts/customer-message.ts';
import { createRuntime, runtimeStepLabel, type TaskRuntime } from '../../core/tasks/run-steps.ts';
import { runtimeFromStoredTask } from '../../core/tasks/stored-run-steps.ts';
import { MaterialUploadPanel } from '../../forms/pickers/material-upload-panel.tsx';
import { ImageModelSelector } from '../../forms/pickers/model-pickers.tsx';
import { defaultImageModelForPage, generationModelForPage } from '../../forms/prompts/model-choices.ts';
import { PromptFieldsPanel } from '../../forms/prompts/prompt-fields-panel.tsx';
import { RuleBox } from '../../forms/rule-box.tsx';
import { TemplateSelectorPanel } from '../../forms/templates/template-selector-panel.tsx';
import { TutorialVideoButton } from '../../forms/tutorial-video-button.tsx';
import { useLatest } from '../../forms/use-latest.ts';
import { useToolOutputDir } from '../../forms/use-tool-output-dir.ts';
import { workspaceDescription } from '../../forms/workspace-description.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { TaskMediaWaterfall } from '../../tasks/cards/task-media-waterfall.tsx';
import { useStoredTasks } from '../../tasks/cards/use-stored-tasks.ts';
import { Badge, SectionHead, WorkMessage, WorkPage } from '../../ui/index.ts';
import { createMainPictures, type MainPictures, page, type Uploads } from './main-picture-work.ts';

type GenerationWorkspaceProps = Pick<WorkspacePageProps, 'title' | 'businessMode' | 'apiClient' | 'session'>;

/** Photos of a product become four main pictures, which the service draws as one and the program cuts apart. */
export function GenerationWorkspace(props: GenerationWorkspaceProps) {
  const { title, businessMode, apiClient, session } = props;
  // Comes before useMainPictures, which needs both the folder and its setter.
  const [outputDir, chooseOutputDir] = useToolOutputDir(page, props);
  const work = useMainPictures({ ...props, outputDir, chooseOutputDir });
  const { runtime, message } = useRuntime(work, businessMode);
  const [chosenModel, setChosenModel] = useState<string>(() => defaultImageModelForPage(page));
  const [uploads, setUploads] = useState<Uploads>({ product: [], scene: [], model: [], reference: [] });
  // The selector, the prompt fields and the submit all take this value, not the raw choice, so the
  // model on show is the one that is sent.
  const model = generationModelForPage(page, chosenModel, '');

  return (
    <WorkPage
      title={title}
      note={workspaceDescription(page, businessMode)}
      status={<Badge state={badges[runtime.status] ?? 'run'}>{runtimeStepLabel(runtime.status)}</Badge>}
      actions={<TutorialVideoButton page={page} />}
      fields={
        <>
          <RuleBox page={page} />
          <MaterialUploadPanel
            page={page}
            uploads={uploads}
            onFilesChange={(role, files) => setUploads((known) => ({ ...known, [role]: files }))}
          />
          <ImageModelSelector page={page} value={model} onChange={setChosenModel} />
          <TemplateSelectorPanel page={page} businessMode={businessMode} apiClient={apiClient} />
          <SectionHead title="提示词与生成要求" />
          <PromptFieldsPanel
            apiClient={apiClient}
            loggedIn={Boolean(session?.access_token)}
            page={page}
            businessMode={businessMode}
            detailCount={9}
            imageModel={model}
            videoModel=""
            runtime={runtime}
            outputDir={outputDir}
            onOutputDirChange={chooseOutputDir}
            onSubmit={(form) => void work.submitWorkspaceRequest(form, model, uploads)}
          />
        </>
      }
      dock={message && <WorkMessage message={publicText(message)} hasFailed={runtime.status === 'failed'} />}
    >
      <TaskMediaWaterfall
        apiClient={apiClient}
        businessMode={businessMode}
        page={page}
        emptyTitle="暂无图片任务"
        emptyDescription="生成结果会显示在这里。"
        onRestore={work.restore}
        onRegenerate={work.regenerateWorkspaceTask}
        isRegenerateLocked={runtime.status === 'submitting'}
      />
    </WorkPage>
  );
}

/**
 * Statuses without an entry fall back to 'run' where the badge is drawn, so 'submitting' shows as
 * running.
 */
const badges: Partial<Record<TaskRuntime['status'], 'none' | 'done' | 'fail'>> = {
  idle: 'none',
  completed: 'done',
  failed: 'fail',
};

type WorkOptions = GenerationWorkspaceProps & {
  outputDir: string;
  chooseOutputDir: (folder: string, remember?: boolean) => void;
};

/** The page's paid work, for as long as the account and the market stay. */
function useMainPictures(options: WorkOptions): MainPictures {
  // The work reads title, session and folder through this at the moment it needs them. As
  // dependencies of the memo below they would make a new work, with an empty view, at every
  // change.
  const latest = useLatest(options);
  const { apiClient, businessMode, session } = options;
  const work = useMemo(
    () => createMainPictures({ apiClient, businessMode, page: latest }),
    [apiClient, businessMode, latest],
  );
  // A boolean and not the token itself: a token that is merely replaced by another leaves it true,
  // so the effect doesn't resume the task again.
  const isSignedIn = Boolean(session?.access_token);
  useEffect(() => {
    if (isSignedIn) void work.resumeWorkspaceTask();
  }, [work, isSignedIn]);
  return work;
}

/** The run that the page speaks of, as its record tells it. */
function useRuntime(work: MainPictures, businessMode: WorkOptions['businessMode']) {
  const { shownId, refusal, isSubmitting } = useStore(work.view);
  const task = useStoredTasks(page, businessMode).find(({ id }) => id === shownId);
  // Without a shown task, or when its record is not in the list, the page falls back to a fresh
  // runtime and has no message.
  const runtime: TaskRuntime = task ? runtimeFromStoredTask(task) : createRuntime();
  // Checked first, so a refusal wins over whatever the record or a pending submission would say.
  if (refusal) return { runtime: { ...runtime, status: 'failed' as const }, message: refusal };
  // Until the service has answered, 'submitting' covers the status of the record, and this locks
  // regenerating. The message still comes from the record.
  return { runtime: isSubmitting ? { ...runtime, status: 'submitting' as const } : runtime, message: task?.message };
}
