import { useEffect, useState } from 'react';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import {
  type MotionTransferCapabilityView,
  parseMotionTransferCapability,
} from '../../core/contracts/video/motion-transfer/capability.ts';
import {
  findMotionTransferCapability,
  mergeMotionTransferCapability,
} from '../../core/contracts/video/motion-transfer/model-list.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { capabilitiesOf } from '../models/read-models.ts';

interface MotionCapability {
  capability: unknown;
  view: MotionTransferCapabilityView | null;
  /** Why it can't be used; '' when it can, and while it is read. */
  failure: string;
}

const unread: MotionCapability = { capability: null, view: null, failure: '' };

/** What the service offers for motion transfer. Read again when the page is shown and couldn't be used. */
export function useMotionCapability(
  inputs: Pick<WorkspacePageProps, 'apiClient' | 'session' | 'active'>,
): MotionCapability & { reload: () => void } {
  const { apiClient, session, active } = inputs;
  const [found, setFound] = useState(unread);
  const [round, setRound] = useState(0);
  const isNeeded = active && Boolean(session?.access_token) && !found.view?.selectable;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another round is another try
  useEffect(() => {
    if (!isNeeded) return undefined;
    let isWanted = true;
    const tell = (next: MotionCapability) => {
      if (isWanted) setFound(next);
    };
    Promise.all([apiClient.fetchVideoCapabilities(), apiClient.fetchMotionTransferOptions()]).then(
      ([models, options]) => {
        const merged = mergeMotionTransferCapability(capabilitiesOf(models), options);
        const capability = findMotionTransferCapability(merged);
        const view = parseMotionTransferCapability(capability);
        tell({ capability, view, failure: view ? (view.disabledReason ?? '') : '服务端未提供动作迁移能力' });
      },
      (error) => tell({ ...unread, failure: messageForSeller(error, '无法读取动作迁移能力，请稍后重试') }),
    );
    return () => {
      isWanted = false;
    };
  }, [apiClient, isNeeded, round]);

  return { ...found, reload: () => setRound(round + 1) };
}
