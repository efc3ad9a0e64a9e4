import { path } from './path.ts';

const workspaceNames = new Map([
  ['product', 'product_main'],
  ['white', 'white_bg'],
  ['buyer_show', 'poster'],
]);

/** The workspace as the older route writes it. */
export function workspaceWireName(workspace: string): string {
  return workspaceNames.get(workspace) ?? workspace;
}

/** Neither a path segment with a meaning of its own, nor a reservation, nor a task of the v2 route. */
export function isLegacyTaskId(value: unknown): value is string {
  return typeof value === 'string' && /^(?!_reserve_|v2_)\w[\w.:-]{0,119}$/i.test(value);
}

export function legacyTaskPath(taskId: string): string {
  return path`/client/generation/tasks/${taskId}`;
}
