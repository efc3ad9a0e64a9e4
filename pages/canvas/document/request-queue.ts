import { finishBeforeClosing } from '../../core/base/window-closing.ts';

export type Turn = <Result>(request: () => Promise<Result>) => Promise<Result>;

const queues = new Map<string, Promise<unknown>>();

/**
 * The line of one canvas: its requests leave one at a time, in the order in which they were asked for. A canvas that is
 * opened again stands behind what was left waiting when it was closed. Never wait inside a turn for another one.
 */
export function requestQueue(canvasId: string): Turn {
  return (request) => {
    const result = (queues.get(canvasId) ?? Promise.resolve()).then(request);
    const end: Promise<void> = result
      .then(
        () => {},
        () => {},
      )
      .then(() => {
        if (queues.get(canvasId) === end) queues.delete(canvasId);
      });
    queues.set(canvasId, end);
    finishBeforeClosing(end);
    return result;
  };
}
