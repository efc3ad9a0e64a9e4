import { useEffect, useEffectEvent, useState } from 'react';
import type { ApiClient } from '../../core/api/client/create-client.ts';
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
import { atPress } from '../models/at-press.ts';
import { capabilitiesOf } from '../models/read-models.ts';

export interface MotionCapability {
  capability: unknown;
  view: MotionTransferCapabilityView | null;
  /** Why it can't be used; '' when it can, and while it is read. */
  failure: string;
}

const unread: MotionCapability = { capability: null, view: null, failure: '' };

/** What the service offers for motion transfer. Read again when the page is shown and couldn't be used. */
export function useMotionCapability({
  apiClient,
  session,
  active,
}: Pick<WorkspacePageProps, 'apiClient' | 'session' | 'active'>) {
  const [found, setFound] = useState(unread);
  const [round, setRound] = useState(0);
  const isShown = active && Boolean(session?.access_token);
  const isUsable = useEffectEvent(() => found.view?.selectable);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another round is another try
  useEffect(() => {
    if (!isShown || isUsable()) return undefined;
    let isWanted = true;
    const tell = (next: MotionCapability) => {
      if (isWanted) setFound(next);
    };
    readCapability(apiClient).then(tell, (error) =>
      tell({ ...unread, failure: messageForSeller(error, '无法读取动作迁移能力，请稍后重试') }),
    );
    return () => {
      isWanted = false;
    };
  }, [apiClient, isShown, round]);

  /** For a press, since the page may have been open for days. What can't be read stays as the page knows it. */
  async function readAgain(): Promise<MotionCapability> {
    const next = await atPress(() => readCapability(apiClient)).catch(() => found);
    setFound(next);
    return next;
  }

  return { ...found, reload: () => setRound(round + 1), readAgain };
}

async function readCapability(apiClient: ApiClient): Promise<MotionCapability> {
  const [models, options] = await Promise.all([
    apiClient.fetchVideoCapabilities(),
    apiClient.fetchMotionTransferOptions(),
  ]);
  const capability = findMotionTransferCapability(mergeMotionTransferCapability(capabilitiesOf(models), options));
  const view = parseMotionTransferCapability(capability);
  return { capability, view, failure: view ? (view.disabledReason ?? '') : '服务端未提供动作迁移能力' };
}
