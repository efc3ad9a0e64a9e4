import type { ApiClient } from '../api/client/create-client.ts';
import { Refusal } from '../base/refusal.ts';
import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import { type GenerationV2Model, isGenerationV2Model } from '../contracts/generation-v2/models.ts';
import { GENERATION_V2_QUERY_PATH_TEMPLATE } from '../contracts/generation-v2/paths.ts';
import { motionTaskPath } from '../contracts/video/motion-transfer/model-list.ts';

interface RoutedTask {
  generationRoute?: unknown;
  generationQueryPath?: unknown;
  /** The name that the service's own records use. */
  query_path?: unknown;
}

interface ModelledTask {
  selectedClientModel?: unknown;
  regenerateRequest?: { payload?: { model?: unknown; model_id?: unknown } };
  model_id?: unknown;
  model?: unknown;
}

/** The model of the v2 route that a task used; undefined for a task of the older one. */
export function taskModelFromRecord(task: ModelledTask): GenerationV2Model | undefined {
  const payload = task.regenerateRequest?.payload;
  const named = [task.selectedClientModel, payload?.model, payload?.model_id, task.model_id, task.model];
  const [model, other] = new Set(named.filter(isGenerationV2Model));
  if (other) throw new Refusal('任务模型记录不一致，请刷新历史记录后重试');
  return model;
}

/**
 * The route by which a task must be queried; undefined for the older one. A record that contradicts itself is refused:
 * on the wrong route a paid task would look lost.
 */
export function taskQueryRouteFromRecord(taskId: string, task: RoutedTask): 'v2' | 'motion' | undefined {
  const { generationRoute, generationQueryPath, query_path } = task;
  if (generationRoute && generationRoute !== 'v2') throw new Refusal('任务查询地址不受支持，请刷新历史记录后重试');
  if (query_path && generationQueryPath && query_path !== generationQueryPath) {
    throw new Refusal('任务查询地址不一致，请刷新历史记录后重试');
  }
  const route = generationRoute ? 'v2' : undefined;
  const path = query_path || generationQueryPath;
  if (!path) return route;
  const id = encodeURIComponent(taskId);
  if (path === GENERATION_V2_QUERY_PATH_TEMPLATE.replace('{task_id}', id)) return 'v2';
  if (path === `/client/generation/tasks/${id}` && !route) return undefined;
  if (path === motionTaskPath(taskId) && !route) return 'motion';
  throw new Refusal('任务查询地址不匹配，请刷新历史记录后重试');
}

/** Asks the service about a task on the route and for the model that its record names. */
export function queryStoredTask(
  apiClient: Pick<ApiClient, 'queryTask'>,
  task: Pick<StoredGenerationTask, 'taskId'> & RoutedTask & ModelledTask,
): Promise<unknown> {
  const { taskId = '' } = task;
  const route = taskQueryRouteFromRecord(taskId, task);
  return apiClient.queryTask(taskId, route, route && taskModelFromRecord(task));
}
