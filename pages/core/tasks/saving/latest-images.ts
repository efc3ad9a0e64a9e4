import type { ApiClient } from '../../api/client/create-client.ts';
import { payloadHasResultUrls } from '../../base/result-addresses.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import type { Clock } from '../clock.ts';
import type { ResultImages } from '../slicing/result-images.ts';
import { queryStoredTask } from '../task-route.ts';
import { imagesOfReply } from './reply-images.ts';
import type { ImageSource } from './save-task-results.ts';

/** The addresses of a reply may run out after that. */
const addressesHoldMs = 300_000;

/** For results that wait for their turn to be saved: those of the last reply, and after a long wait those of a newer one. */
export function latestImages(
  client: Pick<ApiClient, 'queryTask'>,
  task: StoredGenerationTask,
  reply: unknown,
  clock: Clock,
  imagesOf: (task: StoredGenerationTask, reply: unknown) => ResultImages | Promise<ResultImages> = imagesOfReply,
): ImageSource {
  const repliedAt = clock.now();

  async function latestReply(): Promise<unknown> {
    if (clock.now() - repliedAt < addressesHoldMs) return reply;
    try {
      const newer = await queryStoredTask(client, task);
      return payloadHasResultUrls(newer) ? newer : reply;
    } catch {
      return reply;
    }
  }

  return async () => imagesOf(task, await latestReply());
}
