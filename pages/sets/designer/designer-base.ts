import { createStore } from 'zustand/vanilla';
import { isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import type { TextStore } from '../../core/base/page-storage.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { hasEnded } from '../../core/base/task-states.ts';
import type { EcommerceSetPendingTask } from '../../core/contracts/ecommerce-set/pending-request.ts';
import type { WorkflowParts } from '../../core/tasks/image-requests/workflow-run.ts';
import { createNotice } from '../../core/tasks/notice.ts';
import { initialOutputDir } from '../../core/tasks/output-folders.ts';
import { pageTasks } from '../../core/tasks/store/page-tasks.ts';
import type { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import type { WorkSetup } from '../../forms/workspace-page.ts';
import { type DesignerState, firstState, type SetPageStatus } from './designer-state.ts';
import { createParkedTasks } from './parked-tasks.ts';
import { createPendingTasks } from './pending-task.ts';
import { imageOf } from './set-slots.ts';

type Field = keyof DesignerState;

const chosenFields: readonly Field[] = ['mode', 'count', 'model', 'ratio', 'resolution', 'materials', 'rows'];

export const pageId = 'ecommerce_set_designer';

/** What the work stands on. Tests hand in their own. */
export interface DesignerParts extends WorkflowParts {
  storage: TextStore;
  upload: typeof uploadFiles;
  /** Throws when records would be lost. */
  refuseFullDisk: () => Promise<void>;
  /** Tells a page that was opened since that an answer to its record has come. */
  announceLateAnswer: () => void;
}

export interface DesignerSetup extends WorkSetup<DesignerParts> {
  /** As they are now: the page gives new ones with every rendering. */
  page: () => { session: LoginSession | null; outputDir: string };
}

/** What all parts of the page's work share: whose work it is, its records, and what the page sees of it. */
export function createDesignerBase({ account, apiClient, businessMode, parts, page }: DesignerSetup) {
  const view = createStore<DesignerState>(() => firstState);
  const ownerKey = account.accountScope.replace('actor-', '');
  const pendingTasks = createPendingTasks(parts.storage);
  let isOpen = false;

  /** Its sentences end once what they speak of changes: unless given, anything that the seller chooses. */
  function noticeBeside(always: readonly Field[] = []) {
    const notice = createNotice<Field>(parts.tasks);
    view.subscribe((state) => notice.follow(state));
    return {
      said: notice.said,
      tell(message: string, fields: readonly Field[] = chosenFields): void {
        notice.tell(message, false, { fields: [...always, ...fields] });
        notice.follow(view.getState());
      },
    };
  }
  const setDesignerTasks = () => pageTasks(pageId, businessMode, parts.tasks.loadGenerationTasks());
  /** The page goes on showing what the list has dropped. Of its pictures a set that has ended speaks itself while it is listed. */
  function knownTasks(): StoredGenerationTask[] {
    const listed = setDesignerTasks();
    const ended = new Set(listed.filter(hasEnded).map(({ id }) => id));
    const isTold = (task: StoredGenerationTask) =>
      ended.has(task.generationBatchId ?? '') && imageOf(task) !== undefined;
    const dropped = pageTasks(pageId, businessMode, parts.tasks.droppedGenerationTasks());
    return [...listed, ...dropped.filter((task) => !isTold(task))];
  }
  const remark = noticeBeside(['status', 'message']);
  const ofPhotos = noticeBeside();
  const ofOtherFiles = noticeBeside();

  return {
    ...parts,
    ...pendingTasks,
    ...createParkedTasks(parts.storage, parts.clock.now),
    account,
    apiClient,
    businessMode,
    ownerKey,
    view,
    state: view.getState,
    set: view.setState,
    session: () => page().session,
    outputDir: () => page().outputDir || initialOutputDir(pageId, businessMode),

    open(): void {
      isOpen = true;
    },
    close(): void {
      isOpen = false;
    },
    /** A page lasts as long as the sign-in that has opened it. */
    isWanted: () => isOpen && isAccountScopeCurrent(account),

    showStatus: (status: SetPageStatus, message: string) => view.setState({ status, message }),
    /** Said beside the state of the work, until that says something new. */
    remark: remark.tell,
    remarked: remark.said,
    /** Said beside the photos; on its own, what became of the chosen files that are none. */
    sayOfPhotos(message: string, leftOut = ''): void {
      ofPhotos.tell(message, ['materials']);
      ofOtherFiles.tell(leftOut, ['materials']);
    },
    saidOfPhotos: ofPhotos.said,
    saidOfOtherFiles: ofOtherFiles.said,

    setDesignerTasks,
    knownTasks,
    storedTask: (id: string) => parts.tasks.loadGenerationTasks().find((task) => task.id === id),

    /** Writes the record that the page waits for, and waits for it. */
    updatePendingRecord(pending: EcommerceSetPendingTask): void {
      pendingTasks.writePendingSetTask(pending);
      view.setState({ pending });
    },
  };
}

export type DesignerBase = ReturnType<typeof createDesignerBase>;
