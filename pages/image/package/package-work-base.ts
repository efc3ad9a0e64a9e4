import { createStore } from 'zustand/vanilla';
import type { DesktopBridge } from '../../../bridge/desktop-bridge.ts';
import { accountScopeOf, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import {
  type ImageWorkflowView,
  initialWorkflowView,
  type WorkflowParts,
} from '../../core/tasks/image-requests/workflow-run.ts';
import { createNotice, type NoticeSubject } from '../../core/tasks/notice.ts';
import type { rememberOutputDir } from '../../core/tasks/output-folders.ts';
import type { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import type { WorkSetup } from '../../forms/workspace-page.ts';
import type { PackageFormState } from './package-form.ts';
import { byStep, type PackageStep, packageStepOrder } from './package-steps.ts';

export const pageId = 'product_package';

/** One product in the table of progress. */
export interface PackageRow {
  id: string;
  name: string;
  fileName: string;
  /** '' until it is known. */
  outputDir: string;
  statuses: Readonly<Record<PackageStep, string>>;
  details: Readonly<Partial<Record<PackageStep, string>>>;
}

/** What the work stands on. Tests hand in their own. */
export interface PackageWorkParts extends WorkflowParts {
  upload: typeof uploadFiles;
  host: Partial<Pick<DesktopBridge, 'productPackagePrepareDirectory' | 'productPackageWriteFiles'>>;
  rememberFolder: typeof rememberOutputDir;
}

export interface PackageWorkSetup extends WorkSetup<PackageWorkParts> {
  /** As it is now: the page gives a new one with every rendering. */
  session: () => LoginSession | null;
}

type PackageField = keyof PackageFormState | 'outputRoot';

/** What the page shows of its work. */
export interface PackageWorkView {
  /** A package of the older models is being made. */
  isRunning: boolean;
  /** A package on the newer road is being prepared and sent. */
  isPreparing: boolean;
  /** The products of the older models' last package. */
  rows: readonly PackageRow[];
  /** The newest line first. */
  log: readonly string[];
  message: string;
  /** The message tells of a failure. */
  hasFailed: boolean;
  /** Below it lies the last package. */
  lastRoot: string;
  /** The requests on the newer road. */
  workflows: Readonly<Record<PackageStep, ImageWorkflowView>>;
}

export const pendingRequests = ({ workflows }: Pick<PackageWorkView, 'workflows'>) =>
  packageStepOrder.flatMap((step) => workflows[step].pending);

const longestLog = 80;
/** Hundreds of requests report every three seconds. */
const progressPauseMs = 10_000;

/** What both roads of a package share: whose work it is, and what the page sees of it. */
export function createPackageWorkBase({ account, apiClient, businessMode, parts, session }: PackageWorkSetup) {
  const view = createStore<PackageWorkView>(() => ({
    isRunning: false,
    isPreparing: false,
    rows: [],
    log: [],
    message: '',
    hasFailed: false,
    lastRoot: '',
    workflows: byStep(() => initialWorkflowView),
  }));
  const isWanted = () => isAccountScopeCurrent(account) && accountScopeOf(session()) === account.accountScope;
  const notice = createNotice<PackageField>(parts.tasks);
  notice.said.subscribe(({ message, hasFailed }) => view.setState({ message, hasFailed }));
  let lastProgressAt = 0;

  function log(text: string): void {
    const line = `${new Date(parts.clock.now()).toLocaleTimeString('zh-CN')}  ${text}`;
    view.setState((before) => ({ log: [line, ...before.log].slice(0, longestLog) }));
  }

  /** The page says it beside its button, too. */
  function appendPackageLog(text: string, hasFailed = false, subject?: NoticeSubject<PackageField>): void {
    log(text);
    notice.tell(text, hasFailed, subject);
  }

  return {
    ...parts,
    account,
    apiClient,
    businessMode,
    session,
    view,
    notice,
    show: notice.tell,
    isWanted,

    /** Of the account, also those that the list has dropped: what was made stays so. */
    records: () => [...parts.tasks.loadGenerationTasks(), ...parts.tasks.droppedGenerationTasks()],

    log,
    appendPackageLog,

    /** One request speaks for all, or nothing else could be read. */
    logProgress(text: string): void {
      const now = parts.clock.now();
      if (now - lastProgressAt < progressPauseMs) return;
      lastProgressAt = now;
      appendPackageLog(text);
    },

    changeRow(id: string, change: (row: PackageRow) => PackageRow): void {
      view.setState(({ rows }) => ({ rows: rows.map((row) => (row.id === id ? change(row) : row)) }));
    },
  };
}

export type PackageWorkBase = ReturnType<typeof createPackageWorkBase>;
