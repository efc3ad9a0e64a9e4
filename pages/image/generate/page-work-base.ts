import { createStore } from 'zustand/vanilla';
import { accountScopeOf, isAccountScopeCurrent, taskAccountScope } from '../../core/base/account-scope.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { closedCapability } from '../../core/tasks/image-requests/workflow-capability.ts';
import {
  type ImageWorkflowView,
  initialWorkflowView,
  type WorkflowParts,
} from '../../core/tasks/image-requests/workflow-run.ts';
import { createNotice } from '../../core/tasks/notice.ts';
import { initialOutputDir } from '../../core/tasks/output-folders.ts';
import { isMadeGood } from '../../core/tasks/store/made-good.ts';
import { pageTasks } from '../../core/tasks/store/page-tasks.ts';
import { isUnsaved } from '../../core/tasks/store/task-records.ts';
import type { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import type { TierCapability } from '../../forms/fields/tier-and-ratio.ts';
import type { WorkSetup } from '../../forms/workspace-page.ts';

export const pageId = 'multi_image';

/** What the work stands on. Tests hand in their own. */
export interface PageWorkParts extends WorkflowParts {
  upload: typeof uploadFiles;
}

export interface PageWorkSetup extends WorkSetup<PageWorkParts> {
  /** As they are now: the page gives new ones with every rendering. */
  page: () => { session: LoginSession | null; outputDir: string };
}

/** What the page shows of its work. */
export interface PageWorkView {
  /** The task whose state, messages and results the page speaks of. */
  current: StoredGenerationTask | undefined;
  message: string;
  /** The message tells of a failure. */
  hasFailed: boolean;
  /** A request of the older road is being sent. */
  busy: boolean;
  /** The requests on the newer road. */
  workflow: ImageWorkflowView;
  /** What the service offers there, as it was known last. */
  capability: TierCapability;
  savingIds: readonly string[];
}

/** What both roads share: whose work it is, its tasks, and what the page sees of it. */
export function createPageWorkBase({ account, apiClient, businessMode, parts, page }: PageWorkSetup) {
  const { tasks } = parts;
  const view = createStore<PageWorkView>(() => ({
    current: undefined,
    message: '',
    hasFailed: false,
    busy: false,
    workflow: initialWorkflowView,
    capability: closedCapability('正在获取可用选项'),
    savingIds: [],
  }));

  const notice = createNotice(tasks);
  notice.said.subscribe(({ message, hasFailed }) => view.setState({ message, hasFailed }));

  const isWanted = () => isAccountScopeCurrent(account) && accountScopeOf(page().session) === account.accountScope;
  const storedTask = (id: string) => tasks.loadGenerationTasks().find((task) => task.id === id);

  const select = (current: StoredGenerationTask | undefined): void => view.setState({ current });

  const unsavedOfSubmission = (id: string): StoredGenerationTask[] =>
    tasks.loadGenerationTasks().filter((task) => isUnsaved(task) && submissionOf(task.id) === submissionOf(id));

  /** That images could not be saved is over once they are; any other failure may lie in the form. */
  function showMessageOf(taskId: string, message: string, hasFailed: boolean): void {
    const isMade = hasFailed && !isAt(storedTask(taskId) ?? {}, 'failed');
    const unsaved = isMade ? unsavedOfSubmission(taskId).map(({ id }) => id) : [];
    if (unsaved.length > 0) notice.tell(message, true, { tasks: unsaved });
    else notice.tell(message, hasFailed, { tasks: [taskId], fields: hasFailed ? 'all' : [] });
  }

  return {
    ...parts,
    account,
    apiClient,
    businessMode,
    view,
    notice,
    isWanted,
    show: notice.tell,
    storedTask,
    select,
    session: () => page().session,
    operator: () => page().session?.actor_user_name || '当前账号',
    outputDir: () => page().outputDir || initialOutputDir(pageId, businessMode),

    unsavedOfSubmission,
    showMessageOf,

    /** Says it only while the page speaks of that task. */
    showMessageFor(taskId: string, message: string, hasFailed = false): void {
      const { current } = view.getState();
      const said = notice.said.getState();
      if (!isWanted() || !current) return;
      if (current.id === taskId) showMessageOf(taskId, message, hasFailed);
      // The images of a submission come one after the other: what is said of the first speaks of this one, too.
      else if (hasFailed && said.hasFailed && said.about.includes(current.id))
        showMessageOf(current.id, said.message, true);
    },

    /** Puts records in front of the list, in place of those that `replaces` names. */
    putFirst(records: readonly StoredGenerationTask[], replaces: (id: string) => boolean = () => false): boolean {
      const ids = new Set(records.map(({ id }) => id));
      const others = tasks.loadGenerationTasks().filter(({ id }) => !ids.has(id) && !replaces(id));
      return tasks.writeGenerationTasks([...records, ...others]);
    },

    /** Only one submission at a time. The function that comes back lets the next one in. */
    beginSubmission(): () => void {
      let isOpen = true;
      view.setState({ busy: true });
      return () => {
        if (isOpen) view.setState({ busy: false });
        isOpen = false;
      };
    },

    /** Follows the current task through the store: a task of several images goes on as the first of them. */
    followTasks(): void {
      if (!isWanted()) return;
      const { current } = view.getState();
      // As on the wall: what was made good would read as a failure of what is there.
      const shown = tasks.loadGenerationTasks().filter((task) => !isMadeGood(task));
      const stored = pageTasks(pageId, businessMode, shown);
      const next = current
        ? (stored.find(({ id }) => id === current.id) ?? stored.find(({ id }) => id === `${current.id}-1`))
        : stored[0];
      const images = next?.id === current?.id ? current?.resultImages : undefined;
      select(next && { ...next, resultImages: next.resultImages?.length ? next.resultImages : images });
    },

    /** What the seller takes up again from its card. */
    restore(task: StoredGenerationTask, images: readonly string[]): void {
      if (!isWanted() || taskAccountScope(task) !== account.accountScope) return;
      select({ ...task, resultImages: [...images] });
      notice.tell(images.length > 0 ? `已恢复 ${images.length} 张图片` : (task.message ?? ''));
    },
  };
}

/** The tasks of a submission have its id in common, with the number of their image behind it. */
const submissionOf = (id: string): string => /^.*-\d{13}-[0-9a-f]{8}/.exec(id)?.[0] ?? id;

export type PageWorkBase = ReturnType<typeof createPageWorkBase>;
