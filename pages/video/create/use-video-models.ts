import { useEffect, useState } from 'react';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { atPress } from '../models/at-press.ts';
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
}: Pick<WorkspacePageProps, 'apiClient' | 'session' | 'active'>) {
  const [{ models, failure }, setModels] = useState<VideoModels>({ models: [], failure: '' });
  const [round, setRound] = useState(0);
  const isNeeded = active && Boolean(session?.access_token);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another round is another try
  useEffect(() => {
    if (!isNeeded) return undefined;
    let isWanted = true;
    const tell = (text: string, found?: Reading) => {
      if (!isWanted) return;
      setModels((before) => ({ failure: text, models: found ? withEarlier(found, before.models) : before.models }));
    };
    tell('');
    readVideoModels(apiClient).then(
      (found) => {
        const none = found.models.length === 0 && '服务端当前没有开放视频模型，请稍后再试';
        tell(none || (found.isComplete ? '' : '部分视频模型暂时无法读取'), found);
      },
      (error) => tell(messageForSeller(error, '无法读取视频模型状态，请稍后重试')),
    );
    return () => {
      isWanted = false;
    };
  }, [apiClient, isNeeded, round]);

  /** For a press, since the page may have been open for days. Gives the model as it is offered now, if that can be read. */
  async function readAgain(model: VideoModel): Promise<VideoModel> {
    const found = await readVideoModels({
      fetchVideoCapabilities: () => atPress(() => apiClient.fetchVideoCapabilities()),
      getGenerationV2Capabilities: (wish) => atPress(() => apiClient.getGenerationV2Capabilities(wish)),
    }).catch(() => undefined);
    if (!found) return model;
    setModels((before) => ({
      failure: found.isComplete ? '' : before.failure,
      models: withEarlier(found, before.models),
    }));
    return withEarlier(found, [model]).find(({ id }) => id === model.id) ?? model;
  }

  return { models, failure, reload: () => setRound(round + 1), readAgain };
}

type Reading = Awaited<ReturnType<typeof readVideoModels>>;

/**
 * The one that the seller has chosen may stand in a document that could not be read this time. What all of them lack is no
 * longer offered.
 */
function withEarlier({ models, isComplete }: Reading, earlier: readonly VideoModel[]): VideoModel[] {
  const others = earlier.filter(({ id }) => !models.some((model) => model.id === id));
  const closed = (model: VideoModel) => ({
    ...model,
    disabledReason: model.disabledReason || `${model.label} 暂不可用`,
  });
  return [...models, ...(isComplete ? others.map(closed) : others)];
}
