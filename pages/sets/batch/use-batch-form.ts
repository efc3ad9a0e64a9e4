import { useEffect, useState } from 'react';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { defaultOutputRootChangeEvent } from '../../core/base/storage-keys.ts';
import { initialOutputDir, rememberOutputDir } from '../../core/tasks/output-folders.ts';
import { type BatchMaterials, type BatchTaskType, noBatchMaterials } from './batch-lines.ts';
import {
  type BatchSettings,
  pageId,
  readBatchSettings,
  writeBatchFolder,
  writeBatchSettings,
} from './batch-settings.ts';

/** The settings outlive the page; pictures don't outlive a change of the kind of batch. */
export function useBatchForm(businessMode: BusinessMode, fixedTaskType: 'video' | undefined) {
  const [taskType, setTaskType] = useState<BatchTaskType>(fixedTaskType ?? 'detail');
  const [settings, setSettings] = useState(() => readBatchSettings(businessMode, taskType));
  const [materials, setMaterials] = useState<BatchMaterials>(noBatchMaterials);

  function change(changes: Partial<BatchSettings>) {
    const changed = { ...settings, ...changes };
    setSettings(changed);
    writeBatchSettings(businessMode, taskType, changed);
  }

  useEffect(() => {
    // The new folder is for every page and every kind, also where another one was chosen before.
    const followRoot = () => {
      const outputDir = initialOutputDir(pageId, businessMode);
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
      rememberOutputDir(pageId, businessMode, outputDir);
      change({ outputDir });
    },
    chooseTaskType(chosen: BatchTaskType) {
      setTaskType(chosen);
      setSettings(readBatchSettings(businessMode, chosen));
      setMaterials(noBatchMaterials);
    },
  };
}
