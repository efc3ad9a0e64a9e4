/*
 * Holds one subscription to the document for all followers and compares each followed card by
 * identity with the one in the last known map. A listener runs when the object under its id was
 * replaced, added or removed. The first follower starts the subscription, and the last to leave
 * ends it.
 */
import type { CanvasNode } from '../document/canvas-records.ts';
import type { CanvasWorkspace } from '../workspace/workspace.ts';

/** Tells each follower of its own card only: while one is dragged, hundreds of others need not be asked. */
export function createNodeWatch(document: CanvasWorkspace['document']) {
  const followers = new Map<string, Set<() => void>>();
  let known: ReadonlyMap<string, CanvasNode> = new Map();
  let stop: (() => void) | undefined;

  function announce(nodeById: ReadonlyMap<string, CanvasNode>): void {
    if (nodeById === known) return;
    const before = known;
    known = nodeById;
    for (const [id, listeners] of followers) {
      if (before.get(id) !== nodeById.get(id)) for (const listener of listeners) listener();
    }
  }

  return function follow(id: string, listener: () => void): () => void {
    if (!stop) {
      // Taken anew at each start, because the map isn't kept up to date while nobody follows.
      known = document.getState().nodeById;
      stop = document.subscribe(({ nodeById }) => announce(nodeById));
    }
    const listeners = followers.get(id) ?? new Set();
    followers.set(id, listeners.add(listener));
    return () => {
      listeners.delete(listener);
      // Comparing the set as well keeps a second call of an old stop function from removing a
      // newer set under the same id.
      if (listeners.size === 0 && followers.get(id) === listeners) followers.delete(id);
      if (followers.size > 0) return;
      stop?.();
      stop = undefined;
    };
  };
}

export type FollowNode = ReturnType<typeof createNodeWatch>;
