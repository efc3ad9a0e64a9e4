import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import type { LocalAssetFilter } from '../../../bridge/assets.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { newestOnly } from '../../core/base/newest-only.ts';
import { taskStoreChangeEvent } from '../../core/tasks/store/task-store.ts';
import { useConfirm, useLayerActive } from '../../ui/index.ts';
import { useWhenShown } from '../use-when-shown.ts';
import { dedupeAssets, filterAssets } from './asset-list.ts';
import { generatedAssetsFromTasks, type LibraryAsset } from './library-asset.ts';
import { deleteLibraryAsset, importAssetsToLibrary, listLibraryAssets } from './library-bridge.ts';

export type AssetLibrary = ReturnType<typeof useAssetLibrary>;

/** More than fit on a screen. */
const firstCards = 100;

const nothing: Awaited<ReturnType<typeof listLibraryAssets>> = { items: [], root: '' };

/**
 * The files of the local library together with the results of the account's tasks, for the account that opened it. Read anew
 * whenever it shows: other pages save files there.
 */
export function useAssetLibrary() {
  const [account] = useState(currentAccountScope);
  const [library, setLibrary] = useState(nothing);
  const [results, setResults] = useState<readonly LibraryAsset[]>([]);
  const [query, setQuery] = useState('');
  const [kind, setKind] = useState('all');
  const [source, setSource] = useState('all');
  /** Of what the seller did last. It stays when the library is read by itself. */
  const [error, setError] = useState('');
  const [readFailure, setReadFailure] = useState('');
  const [loading, setLoading] = useState(() => isAccountScopeCurrent(account));
  const [importing, setImporting] = useState(false);
  const confirm = useConfirm();
  const isMounted = useRef(false);
  const [beginLoad] = useState(newestOnly);

  const isCurrent = () => isMounted.current && isAccountScopeCurrent(account);

  async function read() {
    if (!isCurrent()) return;
    const isNewest = beginLoad();
    const isWanted = () => isNewest() && isCurrent();
    setLoading(true);
    setReadFailure('');
    setResults(generatedAssetsFromTasks());
    // A library of years takes a second to arrive.
    const filters: LocalAssetFilter[] = library.root ? [{}] : [{ limit: firstCards }, {}];
    try {
      for (const filter of filters) {
        const listed = await listLibraryAssets(filter);
        if (!isWanted()) return;
        setLibrary(listed);
      }
    } catch (failure) {
      if (isWanted()) setReadFailure(messageForSeller(failure, '读取本地资产库失败'));
    }
    if (isWanted()) setLoading(false);
  }

  async function importAssets() {
    if (!isCurrent()) return;
    setImporting(true);
    setError('');
    try {
      const { ok, canceled, errors } = await importAssetsToLibrary({ type: '' });
      // What was just imported shows, whatever was looked for before. What is looked for since then stays.
      if (ok) {
        setQuery((now) => (now === query ? '' : now));
        setKind((now) => (now === kind ? 'all' : now));
        setSource((now) => (now === source ? 'all' : now));
      }
      if (!canceled) await read();
      if (isCurrent() && errors.length > 0) setError(errors.join('；'));
    } catch (failure) {
      if (isCurrent()) setError(messageForSeller(failure, '导入资产失败'));
    }
    setImporting(false);
  }

  async function removeAsset({ id, name, filePath }: LibraryAsset) {
    if (!isCurrent()) return;
    if (!filePath) {
      setError('生成任务快照暂不能删除，请在对应任务中管理结果。');
      return;
    }
    const question = { title: `确定从资产库删除「${name}」吗？`, body: '这只会删除资产库内的副本。' };
    if (!(await confirm({ ...question, action: '确认删除', danger: true })) || !isCurrent()) return;
    setError('');
    try {
      const reply = await deleteLibraryAsset(id);
      if (!reply.ok) throw new Error(reply.error);
      await read();
    } catch (failure) {
      if (isCurrent()) setError(messageForSeller(failure, '删除资产失败'));
    }
  }

  const showResults = useEffectEvent(() => {
    if (isCurrent()) setResults((shown) => inPlace(dedupeAssets(generatedAssetsFromTasks(), []), shown));
  });
  useEffect(() => {
    isMounted.current = true;
    const follow = () => showResults();
    window.addEventListener(taskStoreChangeEvent, follow);
    return () => {
      isMounted.current = false;
      window.removeEventListener(taskStoreChangeEvent, follow);
    };
  }, []);

  useWhenShown(useLayerActive(), read);

  const all = useMemo(() => dedupeAssets(library.items, results), [library, results]);
  const shown = useMemo(() => filterAssets(all, { query, kind, source }), [all, query, kind, source]);

  return {
    assets: isAccountScopeCurrent(account) ? shown : nothing.items,
    query,
    setQuery,
    kind,
    setKind,
    source,
    setSource,
    root: library.root,
    error: error || readFailure,
    loading,
    importing,
    importAssets,
    removeAsset,
    refresh() {
      setError('');
      return read();
    },
  };
}

/**
 * New ones come first, but those of a task that shows already, as when its picture was cut, where that stands. The others stay
 * where they were: the store moves a task to its front whenever that says something new.
 */
function inPlace(results: readonly LibraryAsset[], shown: readonly LibraryAsset[]): readonly LibraryAsset[] {
  const places = new Map(shown.map(({ id }, place) => [id, place]));
  const placesOfTasks = new Map(shown.map(({ taskId }, place) => [taskId, place]));
  const placeOf = ({ id, taskId }: LibraryAsset) => places.get(id) ?? placesOfTasks.get(taskId) ?? -1;
  return results.toSorted((one, other) => placeOf(one) - placeOf(other));
}
