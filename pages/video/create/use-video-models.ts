import { useEffect, useState } from 'react';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { readVideoModels } from '../models/read-models.ts';
import type { VideoModel } from '../models/video-model.ts';

interface VideoModels {
  models: readonly VideoModel[];
  /** Why there are none; '' while they are read. */
  failure: string;
}

/** The models that can be used now. They are read again when the page is shown and had none. */
export function useVideoModels({
  apiClient,
  session,
  active,
}: Pick<WorkspacePageProps, 'apiClient' | 'session' | 'active'>): VideoModels & { reload: () => void } {
  const [{ models, failure }, setModels] = useState<VideoModels>({ models: [], failure: '' });
  const [round, setRound] = useState(0);
  const isNeeded = active && Boolean(session?.access_token) && models.length === 0;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another round is another try
  useEffect(() => {
    if (!isNeeded) return undefined;
    let isWanted = true;
    const tell = (found: VideoModels) => {
      if (isWanted) setModels(found);
    };
    setModels({ models: [], failure: '' });
    readVideoModels(apiClient).then(
      (found) => tell({ models: found, failure: found.length > 0 ? '' : '服务端当前没有开放视频模型，请稍后再试' }),
      (error) => tell({ models: [], failure: messageForSeller(error, '无法读取视频模型状态，请稍后重试') }),
    );
    return () => {
      isWanted = false;
    };
  }, [apiClient, isNeeded, round]);

  return { models, failure, reload: () => setRound(round + 1) };
}
