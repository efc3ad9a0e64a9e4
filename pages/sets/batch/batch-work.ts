import { createStore } from 'zustand/vanilla';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import { createNotice } from '../../core/tasks/notice.ts';
import type { TaskParts } from '../../core/tasks/task-parts.ts';
import type { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import type { TemplateRecord } from '../../forms/templates/template-record.ts';
import type { BatchFollower } from './batch-follower.ts';
import type { BatchMaterials, BatchTaskType, ProductMaterials } from './batch-lines.ts';
import type { BatchSettings } from './batch-settings.ts';

/** What the seller has put together when he presses the button. */
export interface BatchOrder {
  taskType: BatchTaskType;
  settings: BatchSettings;
  materials: BatchMaterials;
  /** The ticked ones. */
  templates: readonly TemplateRecord[];
  /** By the name of the line that was ordered with it, since these pictures were chosen. */
  orderedPictures: ReadonlyMap<string, File>;
}

/** What the work stands on. Tests hand in their own. */
export interface BatchWorkParts extends TaskParts {
  upload: typeof uploadFiles;
}

interface BatchWorkSetup {
  apiClient: ApiClient;
  businessMode: BusinessMode;
  parts: BatchWorkParts;
  follower: BatchFollower;
  /** As it is now: the page gives a new one with every rendering. */
  session: () => LoginSession | null;
}

/** A line of the table. Its state stands in the record of the same id. */
export interface TableLine extends Partial<ProductMaterials> {
  id: string;
  name: string;
  ruleText: string;
  productFile?: File;
}

/** What a page shows of the batches that it has started. */
export interface BatchWorkView {
  /** Requests are still on their way to the service. */
  isUploading: boolean;
  /** The last one, until the seller prepares another. */
  started: { taskType: BatchTaskType; lines: readonly TableLine[] } | undefined;
  orderedPictures: BatchOrder['orderedPictures'];
}

const nothingOrdered = { started: undefined, orderedPictures: new Map<string, File>() };

/** What both roads of a batch share. */
export function createBatchWork(setup: BatchWorkSetup) {
  const { follower } = setup;
  const view = createStore<BatchWorkView>(() => ({ isUploading: false, ...nothingOrdered }));

  /** From now on the table is about these, and a notice will tell of their end. */
  function show(taskType: BatchTaskType, lines: readonly TableLine[]): void {
    follower.begin(lines.map(({ id }) => id));
    view.setState({ started: { taskType, lines } });
  }

  return {
    ...setup,
    view,
    notice: createNotice<keyof BatchOrder>(setup.parts.tasks),
    show,

    /** The lines of an order are about to leave. */
    begin(taskType: BatchTaskType, lines: readonly TableLine[]): void {
      const pictures = lines.flatMap(({ name, productFile }) => (productFile ? [[name, productFile] as const] : []));
      view.setState(({ orderedPictures }) => ({ orderedPictures: new Map([...orderedPictures, ...pictures]) }));
      show(taskType, lines);
    },

    /** The seller prepares another batch. */
    clearTable(): void {
      view.setState(nothingOrdered);
    },
  };
}

export type BatchWork = ReturnType<typeof createBatchWork>;
