import { useMemo, useState } from 'react';
import type { Unsaved } from '../../ui/index.ts';
import { materialCount } from './accepted-material.ts';
import type { LibraryAsset } from './library-asset.ts';

/**
 * What he has ticked on a wall of the library, in that order. The list is made anew under the ticks, so they are kept by id;
 * what has gone from it isn't ticked any more.
 */
export function useTickedAssets(assets: readonly LibraryAsset[], word: string) {
  const [ids, setIds] = useState<readonly string[]>([]);
  const ticked = useMemo(() => {
    const byId = new Map(assets.map((asset) => [asset.id, asset]));
    return ids.flatMap((id) => byId.get(id) ?? []);
  }, [assets, ids]);
  const unsaved: Unsaved | false = ticked.length > 0 && {
    title: `勾选的 ${materialCount(ticked.length, word)}还没有添加`,
    body: '现在关闭，需要重新勾选。',
    stay: '继续选择',
  };
  return {
    ticked,
    unsaved,
    toggle: ({ id }: LibraryAsset) => setIds(ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]),
  };
}
