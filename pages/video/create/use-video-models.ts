import { useEffect, useState } from 'react';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { readVideoModels } from '../models/read-models.ts';
import type { VideoModel } from '../models/video-model.ts';

interface VideoModels {
  models: readonly VideoModel[];
  /** Why there are none, or not all; '' while they are read. */
  failure: string;
}

/** What the service offers. Read again whenever the page is shown: a model may have been closed, or out of reach. */
export function useVideoModels({
  apiClient,
  session,
  active,
}: Pick<WorkspacePageProps, 'apiClient' | 'session' | 'active'>): VideoModels & { reload: () => void } {
  const [{ models, failure }, setModels] = useState<VideoModels>({ models: [], failure: '' });
  const [round, setRound] = useState(0);
  const isNeeded = active && Boolean(session?.access_token);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another round is another try
  useEffect(() => {
    if (!isNeeded) return undefined;
    let isWanted = true;
    const tell = (found: VideoModels) => {
      if (!isWanted) return;
      const isLeftOut = ({ id }: VideoModel) => !found.models.some((model) => model.id === id);
      // The one that the seller has chosen may stand in a document that could not be read this time.
      setModels((before) => ({ ...found, models: [...found.models, ...before.models.filter(isLeftOut)] }));
    };
    tell({ models: [], failure: '' });
    readVideoModels(apiClient).then(
      ({ models: found, isComplete }) => {
        const none = found.length === 0 && '服务端当前没有开放视频模型，请稍后再试';
        tell({ models: found, failure: none || (isComplete ? '' : '部分视频模型暂时无法读取') });
      },
      (error) => tell({ models: [], failure: messageForSeller(error, '无法读取视频模型状态，请稍后重试') }),
    );
    return () => {
      isWanted = false;
    };
  }, [apiClient, isNeeded, round]);

  return { models, failure, reload: () => setRound(round + 1) };
}
