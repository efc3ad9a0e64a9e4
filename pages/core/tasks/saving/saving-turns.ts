import { whileClaimed } from '../poll-claims.ts';

const mostAtOnce = 3;

interface Turn {
  taskId: string;
  begin?: () => void;
}

export const runningSaves = new Set<Turn>();
const waiting: Turn[] = [];

function start(turn: Turn): void {
  runningSaves.add(turn);
  turn.begin?.();
}

/**
 * What is saved by itself takes turns, over all pages: each task has only so long for its downloads, and on a slow line
 * none would arrive in time if all came at once. Whatever runs out is asked for in here, such as an address.
 */
export async function inSavingTurn<Result>(taskId: string, save: () => Promise<Result>): Promise<Result> {
  const turn: Turn = { taskId };
  if (runningSaves.size < mostAtOnce) start(turn);
  else await new Promise<void>((begin) => waiting.push(Object.assign(turn, { begin })));
  try {
    return await save();
  } finally {
    runningSaves.delete(turn);
    const next = runningSaves.size < mostAtOnce && waiting.shift();
    if (next) start(next);
  }
}

/** The seller has pressed for it: a task that waits for its turn is saved now. */
export function saveNow(taskId: string): void {
  const place = waiting.findIndex((turn) => taskId !== '' && turn.taskId === taskId);
  for (const turn of place < 0 ? [] : waiting.splice(place, 1)) start(turn);
}

/** For a press: it waits for whoever follows the task, and that one no longer for its turn. */
export function whilePressed<Result>(taskId: string, work: () => Promise<Result>): Promise<Result> {
  saveNow(taskId);
  return whileClaimed(taskId, work);
}
