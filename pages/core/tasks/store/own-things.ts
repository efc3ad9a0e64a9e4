import { accountScopedKey } from '../../base/account-scope.ts';
import type { BusinessMode } from '../../base/business-mode.ts';
import { digest } from '../../base/digest.ts';
import type { PageId } from '../../base/page-id.ts';
import { readStoredJson, type TextStore, writeStoredJson } from '../../base/page-storage.ts';
import { accountKeys } from '../../base/storage-keys.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { isAt } from '../../base/task-states.ts';
import { mayHaveLeft } from '../image-requests/pending-request.ts';
import { batchStorageGroupId } from '../request-ids.ts';

type Tasks = readonly StoredGenerationTask[];

/**
 * The same for whatever gives the seller the same thing: what he has chosen, in these words and this ratio. Each record of
 * paid work carries it as `orderedThing`. Model and resolution stay out of it: whoever tries another model after a failure
 * would pay for all the others again unread.
 */
export const thingKey = (page: PageId, market: BusinessMode, thing: unknown, words = '', ratio = ''): string =>
  digest(JSON.stringify([page, market, thing, words.trim(), ratio]));

/** What a press makes: while something of the form is left unsent, that alone. Requests of earlier versions have no thing. */
export const thingsOfPress = (
  unsent: readonly Pick<StoredGenerationTask, 'details'>[],
  things: readonly string[],
): readonly string[] => (unsent.length > 0 ? unsent.flatMap(({ details }) => details?.orderedThing || []) : things);

/** What a request has brought, or will bring. */
export interface OwnThing {
  readonly thing: string;
  /** 0: it has failed, and may be ordered anew in the same pose. */
  readonly pictures: number;
  readonly pose?: string;
}

/** By thing. */
export type OwnThings = ReadonlyMap<string, readonly OwnThing[]>;

export function byThing(requests: Iterable<OwnThing>): OwnThings {
  const things = new Map<string, OwnThing[]>();
  for (const request of requests) {
    const alike = things.get(request.thing);
    if (alike) alike.push(request);
    else things.set(request.thing, [request]);
  }
  return things;
}

/**
 * How much the seller has already of what he orders, each thing as often as he wants it. Where the service draws anew from the
 * same words, no picture comes again: all that he has of them counts.
 */
export function countOwn(own: OwnThings, ordered: readonly string[], isDrawn = false): number {
  const wanted = new Map<string, number>();
  for (const thing of ordered) wanted.set(thing, (wanted.get(thing) ?? 0) + 1);
  return [...wanted].reduce((sum, [thing, count]) => {
    const has = (own.get(thing) ?? []).reduce((pictures, request) => pictures + request.pictures, 0);
    return sum + (isDrawn ? has : Math.min(has, count));
  }, 0);
}

/** Pictures that are cut out of one are ordered as one thing. */
export const countOrdered = ({ saveAs, outputCount }: StoredGenerationTask): number =>
  (!saveAs?.slice && Number(outputCount)) || 1;

function countPictures(task: StoredGenerationTask): number {
  const ordered = countOrdered(task);
  const came = Math.min(task.resultImages?.length ?? 0, ordered);
  if (isAt(task, 'open', 'lost')) return mayHaveLeft(task) ? ordered : 0;
  if (isAt(task, 'waiting', 'cancelled')) return 0;
  return isAt(task, 'failed') ? came : came || ordered;
}

/** Nothing where it doesn't count. */
function ownThingOf(task: StoredGenerationTask): OwnThing | undefined {
  const { orderedThing: thing, poseGenerationPoseKey: pose } = task.details ?? {};
  const pictures = countPictures(task);
  const isMissed = pose && isAt(task, 'failed') && !task.madeGoodBy;
  return thing && (pictures > 0 || isMissed) ? { thing, pictures, ...(pose && { pose }) } : undefined;
}

export const isOfThing = ({ details }: StoredGenerationTask): boolean => Boolean(details?.orderedThing);

/** Requests. */
const mostNoted = 5_000;

/**
 * What the account has ordered, also once the list of tasks has forgotten it: a closed card takes its record along, and after
 * a busy day or a weekend the list drops what is settled.
 */
export function createOwnThings(storage: TextStore) {
  let read = { text: '', noted: new Map<string, OwnThing>() };
  let known: { tasks: Tasks; noted: typeof read.noted; own: OwnThings } | undefined;

  /** By request. */
  function readNoted(): Map<string, OwnThing> {
    const key = accountScopedKey(accountKeys.ownThings);
    const text = storage.getItem(key) ?? '';
    if (text !== read.text) {
      const stored = readStoredJson(storage, key);
      read = { text, noted: new Map(Array.isArray(stored) ? stored : []) };
    }
    return read.noted;
  }

  return {
    readNoted,

    /** Asked with every letter that is typed, so it is worked out once for each change. */
    ownThings(tasks: Tasks): OwnThings {
      const noted = readNoted();
      if (known?.tasks !== tasks || known.noted !== noted) {
        const listed = new Set(tasks.filter(isOfThing).map(({ id }) => id));
        const others = [...noted].flatMap(([id, own]) => (listed.has(id) ? [] : own));
        known = { tasks, noted, own: byThing([...others, ...tasks.flatMap((task) => ownThingOf(task) ?? [])]) };
      }
      return known.own;
    },

    /** Writes down what is finished. What was `closed` is perhaps still being made. */
    note(tasks: Tasks, closed: Tasks = [], madeGood: Iterable<string> = []): void {
      const noted = new Map(readNoted());
      let isNew = false;
      const put = (id: string, own?: OwnThing) => {
        const before = noted.get(id);
        if (before?.thing === own?.thing && before?.pictures === own?.pictures) return;
        isNew = true;
        noted.delete(id);
        if (own) noted.set(id, own);
      };
      for (const id of madeGood) put(id);
      // A record that the history has written anew doesn't say what was ordered.
      for (const task of [...closed, ...tasks].filter(isOfThing)) {
        if (isAt(task, 'open', 'lost') && !closed.includes(task)) continue;
        // In the end each picture of a request has a record of its own.
        const request = batchStorageGroupId(task.id);
        if (request !== task.id) put(request);
        put(task.id, ownThingOf(task));
      }
      if (isNew) writeStoredJson(storage, accountScopedKey(accountKeys.ownThings), [...noted].slice(-mostNoted));
    },
  };
}
