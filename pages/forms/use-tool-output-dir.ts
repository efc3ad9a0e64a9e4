import { useEffect, useState } from 'react';
import type { BusinessMode } from '../core/base/business-mode.ts';
import { defaultOutputRootChangeEvent } from '../core/base/storage-keys.ts';
import { initialOutputDir, rememberOutputDir } from '../core/tasks/output-folders.ts';

/** The folder into which a page saves, and its setter, which remembers the choice unless told not to. */
export function useToolOutputDir(
  page: string,
  businessMode: BusinessMode,
): [folder: string, choose: (folder: string, remember?: boolean) => void] {
  const [folder, setFolder] = useState(() => initialOutputDir(page, businessMode));

  useEffect(() => {
    const read = () => setFolder(initialOutputDir(page, businessMode));
    read();
    window.addEventListener(defaultOutputRootChangeEvent, read);
    return () => window.removeEventListener(defaultOutputRootChangeEvent, read);
  }, [page, businessMode]);

  const choose = (chosen: string, remember = true) => {
    setFolder(chosen);
    if (remember) rememberOutputDir(page, businessMode, chosen);
  };
  return [folder, choose];
}
