/*
 * Supplies the two tools above the asset wall: controlled filter fields, whose values and setters
 * come from the library hook, and a line that reports the state of the library. Both only render
 * what they are given.
 */
import { assetKindLabels, assetSourceLabels } from '../../forms/assets/asset-list.ts';
import type { AssetLibrary } from '../../forms/assets/use-asset-library.ts';
import { Message, Path, SearchField, Select } from '../../ui/index.ts';
import s from './asset-tools.module.css';

/**
 * Options keep the order in which the label table lists its names: { a: 'A', b: 'B' } gives a
 * first, then b.
 */
const choices = (labels: Readonly<Record<string, string>>) =>
  Object.entries(labels).map(([value, label]) => ({ value, label }));

type FiltersProps = Pick<AssetLibrary, 'query' | 'setQuery' | 'kind' | 'setKind' | 'source' | 'setSource'>;

export function AssetFilters({ query, setQuery, kind, setKind, source, setSource }: FiltersProps) {
  return (
    <>
      <SearchField placeholder="搜索名称、任务 ID、标签" value={query} onChange={setQuery} />
      <Select aria-label="类型" value={kind} options={choices(assetKindLabels)} onChange={setKind} />
      <Select aria-label="来源" value={source} options={choices(assetSourceLabels)} onChange={setSource} />
    </>
  );
}

/** One line beside the filters: what went wrong, else where the files lie. */
export function LibraryState({ error, root, loading }: { error: string; root: string; loading: boolean }) {
  // The error is tested before loading, so it stays readable even if both are set.
  if (error) {
    return (
      <Message tone="danger" bare>
        {error}
      </Message>
    );
  }
  if (loading) {
    return (
      <Message busy bare>
        正在读取本地资产
      </Message>
    );
  }
  // Without this, a library with no known folder would show the label with nothing behind it.
  if (!root) return null;
  return (
    <p className={s.folder}>
      本地资产目录：<Path>{root}</Path>
    </p>
  );
}
