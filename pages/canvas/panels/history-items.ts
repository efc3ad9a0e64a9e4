/*
 * Turns assets into the sorted list of one kind, and cuts such a list into days. The cut keeps the
 * order it is given, so sorting comes first. Both read the same time, and assets without one share
 * a day at the end.
 */
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';

export type HistoryOrder = 'newest' | 'oldest';

export interface HistoryDay {
  day: string;
  items: readonly LibraryAsset[];
}

/** NaN when nobody knows it. */
const timeOf = ({ createdAt, updatedAt }: LibraryAsset) => Date.parse(createdAt || updatedAt);

const byId = (one: LibraryAsset, other: LibraryAsset) => (one.id < other.id ? -1 : 1);

/** Pictures or videos, each once. Those without a time come last in both orders. */
export function historyItems(assets: readonly LibraryAsset[], kind: string, order: HistoryOrder): LibraryAsset[] {
  const known = new Set<string>();
  // The kind is tested first, so an asset of another kind doesn't use up an id. `add` returns the
  // set, which is truthy, so the first asset with an id stays.
  const items = assets.filter((asset) => asset.kind === kind && !known.has(asset.id) && known.add(asset.id));
  const timed = new Map(items.map((asset) => [asset, timeOf(asset)]));
  const sign = order === 'newest' ? -1 : 1;
  return items.sort((one, other) => {
    const [early = Number.NaN, late = Number.NaN] = [timed.get(one), timed.get(other)];
    if (Number.isNaN(early) || Number.isNaN(late)) {
      // Only `one` unknown gives 1 - 0 = 1, which puts it behind; both unknown give 0, and the id
      // decides.
      return Number(Number.isNaN(early)) - Number(Number.isNaN(late)) || byId(one, other);
    }
    return sign * (early - late) || byId(one, other);
  });
}

const shanghaiAheadMs = 8 * 3_600_000;

/** The seller's shops live by the time of Shanghai, wherever the computer stands. */
function dayOf(asset: LibraryAsset): string {
  const time = timeOf(asset);
  // 17:00 UTC plus 8 hours is 01:00 of the next day, so `toISOString`, which writes UTC, yields
  // the Shanghai date.
  return Number.isNaN(time) ? '未知日期' : new Date(time + shanghaiAheadMs).toISOString().slice(0, 10);
}

export function historyDays(items: readonly LibraryAsset[]): HistoryDay[] {
  const days = new Map<string, LibraryAsset[]>();
  for (const item of items) {
    const day = dayOf(item);
    const known = days.get(day);
    if (known) known.push(item);
    else days.set(day, [item]);
  }
  return [...days].map(([day, list]) => ({ day, items: list }));
}
