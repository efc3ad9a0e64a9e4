import { useEffect, useState } from 'react';
import { availableOmniModels } from '../../core/contracts/video/capability/omni-models.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';

interface OpenModels {
  models: readonly string[];
  /** Why none can be chosen; '' when one can. */
  status: string;
}

const closed = (status: string): OpenModels => ({ models: [], status });
const beingRead = closed('正在读取视频模型状态…');

/** How often the service is asked again while none is open, or while it can't be reached. */
const closedPauseMs = 30_000;

/** The video models that the service offers to batches now. They are read again whenever films are shown. */
export function useOpenModels({
  apiClient,
  session,
  active,
}: Pick<WorkspacePageProps, 'apiClient' | 'session' | 'active'>): OpenModels {
  const [open, setOpen] = useState(beingRead);
  const isSignedIn = Boolean(session?.access_token);
  const isNeeded = active && isSignedIn;

  useEffect(() => {
    if (!isNeeded) return undefined;
    let isWanted = true;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const tell = (found: OpenModels) => {
      if (!isWanted) return;
      setOpen(found);
      if (found.status) timer = setTimeout(read, closedPauseMs);
    };
    function read(): void {
      apiClient.fetchVideoCapabilities().then(
        (reply) => {
          const models = availableOmniModels(reply);
          const status = models.length > 0 ? '' : '服务端当前没有开放批量视频模型，请稍后再试。';
          tell({ models, status });
        },
        () => tell(closed('无法读取视频模型状态，请稍后重试。')),
      );
    }
    // What was open is most likely so still.
    setOpen((before) => (before.models.length > 0 ? before : beingRead));
    read();
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [apiClient, isNeeded]);

  return isSignedIn ? open : closed('请先登录后选择视频模型。');
}
