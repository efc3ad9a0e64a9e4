import type { StoredGenerationTask } from '../core/base/stored-generation-task.ts';
import { createLastOrders, ordersOfTasks } from '../core/tasks/last-orders.ts';
import type { OrderStanding } from '../core/tasks/repeated-order.ts';
import { videoToolJobPending } from './job-states.ts';
import { serverTimeMs } from './server-time.ts';
import type { VideoToolJob } from './tool-jobs.ts';
import type { ToolRequest } from './tool-journal.ts';

type ToolOrder = Pick<ToolRequest, 'fileName' | 'bytes' | 'tool' | 'resolution'>;

/** Jobs of earlier starts tell no time of their film, and one that is chosen again has a new id. */
export const orderSignature = ({ fileName, bytes = 0, tool, resolution }: ToolOrder): string =>
  JSON.stringify([fileName, bytes, tool, resolution]);

/** How the jobs stand that were ordered of the same film. `requests`: by job, what this page has ordered them with. */
export function earlierJobs(
  jobs: readonly VideoToolJob[],
  requests: ReadonlyMap<string, ToolRequest>,
  order: ToolOrder,
): OrderStanding {
  const orders = new Map(
    jobs.map(({ id, metadata, tool, resolution }) => [id, requests.get(id) ?? { ...metadata, tool, resolution }]),
  );
  const signatureOf = ({ id }: StoredGenerationTask) => {
    const known = orders.get(id);
    return known && orderSignature(known);
  };
  const known = ordersOfTasks(jobs.map(asListed), signatureOf);
  return createLastOrders(undefined, known).standing({ things: [orderSignature(order)], wishes: '' });
}

/** As the list of tasks would have it, where none of these stands. */
function asListed(job: VideoToolJob): StoredGenerationTask {
  const createdAt = new Date(serverTimeMs(job.createdAt)).toISOString();
  const listed = { id: job.id, businessMode: 'domestic', workspace: '', createdAt } as const;
  if (job.id === job.requestId) return { ...listed, status: '等待恢复' };
  if (job.status === 'failed') return { ...listed, status: '生成失败' };
  return { ...listed, taskId: job.id, status: videoToolJobPending(job) ? '生成中' : '已完成' };
}
