import { useCallback, useEffect, useRef, useState } from 'react';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { PoseSubTask } from '../../core/api/pose/task-view.ts';
import { useLatest } from '../../forms/use-latest.ts';
import { type ResultReader, resolvePoseResultUrl } from './result-address.ts';
import { hasPoseResult } from './task-view.ts';

const retryMs = 20_000;
const outdated = '图片访问已失效，请重新打开任务刷新。';

interface Resolved {
  /** The result that it belongs to. */
  key: string;
  address?: string;
  error?: string;
}

/**
 * The address of a result, asked for while it is to be seen, until there is one. An address that can't be loaded may have
 * run out meanwhile: it is asked for once more.
 */
export function useResultAddress(client: ResultReader, mainTaskId: string, item: PoseSubTask, isSeen = true) {
  const { subTaskId, attemptCount, resultAccessPath, genericResultUrl } = item;
  const key = JSON.stringify([mainTaskId, subTaskId, attemptCount, resultAccessPath, genericResultUrl]);
  const [resolved, setResolved] = useState<Resolved>();
  const tries = useRef({ key, count: 0 });
  const latestItem = useLatest(item);
  const latestResolved = useLatest(resolved);

  const resolve = useCallback(
    async (before?: string) => {
      const isWanted = () => tries.current.key === key;
      try {
        const address = await resolvePoseResultUrl(client, mainTaskId, latestItem());
        if (isWanted()) setResolved(address === before ? { key, error: outdated } : { key, address });
      } catch (error) {
        if (!isWanted()) return;
        setResolved({ key, error: messageForSeller(error) });
        // The picture is paid for and there: the service may only be out of reach.
        setTimeout(() => isWanted() && resolve(), retryMs);
      }
    },
    [client, mainTaskId, key, latestItem],
  );

  useEffect(() => {
    if (!isSeen) return undefined;
    tries.current = { key, count: 0 };
    const known = latestResolved();
    const isThere = known?.key === key && known.address !== undefined;
    if (!isThere && hasPoseResult(latestItem())) void resolve();
    return () => {
      tries.current = { key: '', count: 0 };
    };
  }, [key, isSeen, resolve, latestItem, latestResolved]);

  const { address, error } = resolved?.key === key ? resolved : {};
  return {
    address,
    error,
    onLoadError(): void {
      tries.current.count += 1;
      if (tries.current.count > 1) setResolved({ key, error: outdated });
      else {
        setResolved({ key });
        void resolve(address);
      }
    },
  };
}
