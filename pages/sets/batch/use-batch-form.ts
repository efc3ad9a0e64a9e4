/*
 * Holds the state of the batch form: kind, settings and materials. Settings are written at each
 * change under business mode and kind, and read back when another kind is chosen, while materials
 * live in state alone. A window event brings in a new default output root from outside the form.
 */
import { useEffect, useState } from 'react';
import { defaultOutputRootChangeEvent } from '../../core/base/storage-keys.ts';
import { initialOutputDir } from '../../core/tasks/output-folders.ts';
import { chooseOutputDir } from '../../core/tasks/saving/move-to-folder.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { type BatchMaterials, type BatchTaskType, noBatchMaterials } from './batch-lines.ts';
import {
  type BatchSettings,
  pageId,
  readBatchSettings,
  writeBatchFolder,
  writeBatchSettings,
} from './batch-settings.ts';

/** The settings outlive the page; pictures don't outlive a change of the kind of batch. */
export function useBatchForm(
  { apiClient, businessMode }: Pick<WorkspacePageProps, 'apiClient' | 'businessMode'>,
  fixedTaskType: 'video' | undefined,
) {
  const [taskType, setTaskType] = useState<BatchTaskType>(fixedTaskType ?? 'detail');
  const [settings, setSettings] = useState(() => readBatchSettings(businessMode, taskType));
  const [materials, setMaterials] = useState<BatchMaterials>(noBatchMaterials);

  function change(changes: Partial<BatchSettings>) {
    // Builds on the settings of the current render, so values that belong together go into one
    // call.
    const changed = { ...settings, ...changes };
    setSettings(changed);
    writeBatchSettings(businessMode, taskType, changed);
  }

  useEffect(() => {
    // The new folder is for every page and every kind, also where another one was chosen before.
    const followRoot = () => {
      const outputDir = initialOutputDir(pageId, businessMode);
      // The listener outlives many renders, so it works from the state at hand and not from the
      // settings it was created with.
      setSettings((before) => ({ ...before, outputDir }));
      writeBatchFolder(businessMode, outputDir);
    };
    window.addEventListener(defaultOutputRootChangeEvent, followRoot);
    return () => window.removeEventListener(defaultOutputRootChangeEvent, followRoot);
  }, [businessMode]);

  return {
    taskType,
    settings,
    materials,
    setMaterials,
    change,
    chooseFolder(outputDir: string) {
      chooseOutputDir(pageId, outputDir, { apiClient, businessMode });
      change({ outputDir });
    },
    chooseTaskType(chosen: BatchTaskType) {
      setTaskType(chosen);
      // Uses the chosen kind directly, as taskType still has the old value until the next render.
      setSettings(readBatchSettings(businessMode, chosen));
      setMaterials(noBatchMaterials);
    },
  };
}
