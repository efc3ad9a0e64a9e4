import type { ApiClient } from '../../api/client/create-client.ts';
import { payloadHasResultUrls } from '../../base/result-addresses.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import type { Clock } from '../clock.ts';
import { queryStoredTask } from '../task-route.ts';
import { imagesOfReply } from './reply-images.ts';
import type { ImageSource } from './save-task-results.ts';

/** The addresses of a reply may run out after that. */
const addressesHoldMs = 300_000;

type Client = Pick<ApiClient, 'queryTask'>;

/** For results that wait for their turn to be saved: the reply that has come, and after a long wait a newer one. */
export function latestReply(client: Client, task: StoredGenerationTask, reply: unknown, clock: Clock) {
  const repliedAt = clock.now();
  return async (): Promise<unknown> => {
    if (clock.now() - repliedAt < addressesHoldMs) return reply;
    try {
      const newer = await queryStoredTask(client, task);
      return payloadHasResultUrls(newer) ? newer : reply;
    } catch {
      return reply;
    }
  };
}

/** The same for those that the record makes of the reply. */
export function latestImages(...about: Parameters<typeof latestReply>): ImageSource {
  const latest = latestReply(...about);
  const [, task] = about;
  return async () => imagesOfReply(task, await latest());
}
