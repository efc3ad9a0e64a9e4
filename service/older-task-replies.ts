/*
 * Words the replies about a task for the older routes: one when it is accepted, one for each later
 * look-up. Both carry the same identity, with the path to ask at next. A look-up isn't just
 * reading: `progressOf` refunds a task once it has failed.
 */
import type { ServiceContext } from './app.ts';
import { progressOf, resultAddresses } from './generation-tasks.ts';
import { points } from './points.ts';
import type { GenerationTask } from './records.ts';

/**
 * Routes without an entry share the general path.
 */
const taskPaths: Partial<Record<GenerationTask['route'], string>> = {
  motion: '/client/generation/video-runninghub-motion/tasks',
};

export const olderQueryPath = ({ route, id }: GenerationTask) =>
  `${taskPaths[route] ?? '/client/generation/tasks'}/${id}`;

const identityOf = (task: GenerationTask) => ({
  task_id: task.id,
  client_request_id: task.clientRequestId,
  model_id: task.model,
  query_path: olderQueryPath(task),
});

export const acceptedReply = (task: GenerationTask) => ({
  code: 0,
  allowed: true,
  ...identityOf(task),
  charged_points: points(task.points),
  status: 'submitted',
});

export const taskReply = (context: ServiceContext, task: GenerationTask) => ({
  code: 0,
  ...identityOf(task),
  data: stateOf(context, task),
});

function stateOf(context: ServiceContext, task: GenerationTask) {
  const progress = progressOf(context, task);
  const charged = { charged_points: points(task.points) };
  if (progress === 'failed') {
    // Says 0 because `progressOf` has just given the points back.
    return { status: 3, charged_points: 0, message: '内容安全审核未通过，请调整素材或描述后重试' };
  }
  if (progress === 'needs_review') return { status: 'needs_review', ...charged };
  // Unfinished tasks answer 0 or 1, finished ones 2 and failed ones 3; only a review answers in
  // words.
  if (progress !== 'completed') return { status: progress === 'submitted' ? 0 : 1, ...charged };
  // A partial task with 3 outputs gives 2 addresses and still status 2.
  const urls = resultAddresses(context, task).filter((address) => address !== undefined);
  if (!task.film) return { status: 2, result_urls: urls, ...charged };
  // Films come with the pictures that they were made from.
  return { status: 2, video_urls: urls, image_urls: task.body.image_urls ?? [], ...charged };
}
