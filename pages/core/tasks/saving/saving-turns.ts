import { driveOf } from '../../../../bridge/drive-name.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { isAt } from '../../base/task-states.ts';
import { makesFilms } from '../page-facts.ts';
import { whileClaimed } from '../poll-claims.ts';

/** Over a slow line a film takes up to half an hour if it comes alone, and never arrives beside others. */
const mostAtOnce = { film: 1, picture: 3 };

interface Turn {
  taskId: string;
  drive: string;
  kind: keyof typeof mostAtOnce;
  begin?: () => void;
}

export const runningSaves = new Set<Turn>();
const waiting: Turn[] = [];

function start(turn: Turn): void {
  runningSaves.add(turn);
  turn.begin?.();
}

const hasRoom = ({ drive, kind }: Turn) =>
  [...runningSaves].filter((turn) => turn.drive === drive && turn.kind === kind).length < mostAtOnce[kind];

function startFirst(isMeant: (turn: Turn) => boolean): void {
  const place = waiting.findIndex(isMeant);
  for (const turn of place < 0 ? [] : waiting.splice(place, 1)) start(turn);
}

/**
 * What is saved by itself takes turns, over all pages: each task has only so long for its downloads, and on a slow line
 * none would arrive in time if all came at once. Pictures wait for no film. Whatever runs out is asked for in here, such as
 * an address. A drive that doesn't answer holds up only what is saved there.
 */
export async function inSavingTurn<Result>(
  task: Partial<Pick<StoredGenerationTask, 'taskId' | 'outputDir' | 'page' | 'workspace'>>,
  save: () => Promise<Result>,
): Promise<Result> {
  const { taskId = '', outputDir = '' } = task;
  const turn: Turn = { taskId, drive: driveOf(outputDir), kind: makesFilms(task) ? 'film' : 'picture' };
  if (hasRoom(turn)) start(turn);
  else await new Promise<void>((begin) => waiting.push(Object.assign(turn, { begin })));
  try {
    return await save();
  } finally {
    runningSaves.delete(turn);
    startFirst(hasRoom);
  }
}

const isOf = (taskId: string) => (turn: Turn) => taskId !== '' && turn.taskId === taskId;

/** The seller has pressed for it: a task that waits for its turn is saved now. */
export function saveNow(taskId: string): void {
  startFirst(isOf(taskId));
}

/** On a drive that has gone, that may never end. */
export const isBeingSaved = (taskId: string): boolean => [...runningSaves].some(isOf(taskId));

/** For a press: it waits for whoever follows the task, but not while that one is saving. */
export function whilePressed<Result>(taskId: string, work: () => Promise<Result>): Promise<Result> {
  saveNow(taskId);
  return isBeingSaved(taskId) ? work() : whileClaimed(taskId, work);
}

/** While a press waited for its turn, others have saved what it was for. One more save would make a copy. */
export const hasComeSince = (pressed: StoredGenerationTask, now: StoredGenerationTask): boolean =>
  !isAt(pressed, 'saved', 'partly') && isAt(now, 'saved', 'partly');
