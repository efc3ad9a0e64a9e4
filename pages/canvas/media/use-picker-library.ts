import { useCallback, useEffect, useRef, useState } from 'react';
import { dedupeAssets } from '../../forms/assets/asset-list.ts';
import { generatedAssetsFromTasks, type LibraryAsset } from '../../forms/assets/library-asset.ts';
import { importAssetsToLibrary, listLibraryAssets } from '../../forms/assets/library-bridge.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';

/** While the picker is open: what 资产库 shows, files of the library and results of the account's tasks. */
export function usePickerLibrary() {
  const [assets, setAssets] = useState<readonly LibraryAsset[]>([]);
  const [isLoading, setLoading] = useState(true);
  const [isImporting, setImporting] = useState(false);
  const [error, setError] = useState('');
  const isOpen = useRef(true);

  const load = useCallback(async () => {
    setLoading(true);
    try {
      const { items } = await listLibraryAssets();
      if (isOpen.current) setAssets(dedupeAssets(items, generatedAssetsFromTasks()));
    } catch (failure) {
      if (isOpen.current) setError(canvasErrorText(failure, '读取本地资产库失败'));
    }
    if (isOpen.current) setLoading(false);
  }, []);

  useEffect(() => {
    isOpen.current = true;
    void load();
    return () => {
      isOpen.current = false;
    };
  }, [load]);

  /** The host asks for the files, and files each as what it is, whatever the card wants. */
  async function importFiles(): Promise<void> {
    setImporting(true);
    setError('');
    try {
      const { canceled, errors } = await importAssetsToLibrary({ type: '', source: 'imported', tags: ['创作画布'] });
      if (!isOpen.current) return;
      setError(errors.join('；'));
      if (!canceled) await load();
    } catch (failure) {
      if (isOpen.current) setError(canvasErrorText(failure, '导入失败'));
    }
    if (isOpen.current) setImporting(false);
  }

  return { assets, isLoading, isImporting, error, importFiles };
}
