import { createStore } from 'zustand/vanilla';
import { Refusal } from '../base/refusal.ts';
import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import { isAt } from '../base/task-states.ts';
import { isTaskRunning } from './store/task-records.ts';
import * as pageTasks from './store/task-store.ts';

/** What a sentence speaks of. */
export interface NoticeSubject<Field extends string = string> {
  /** Ids of records: it ends once each of them has come to another end or is gone. */
  tasks?: readonly string[];
  /** Fields of the form, its photos among them: it ends as soon as one of them changes. */
  fields?: readonly Field[] | 'all';
  /** With this it ends with the first of them. Says what is still to be read then. */
  next?: () => void;
  /** Of what was said before: its place then. It replaces nothing newer. */
  place?: number;
}

export interface Said {
  message: string;
  hasFailed: boolean;
  /** Ids of the records that it speaks of. */
  about: readonly string[];
  fields: readonly string[] | 'all';
  /** Of the sentences of two voices the later one has the higher place. */
  place: number;
}

export const nothingSaid: Said = { message: '', hasFailed: false, about: [], fields: [], place: 0 };
let lastPlace = 0;

/** A failure that speaks of no request: no card tells of it. */
export const isToldHereAlone = ({ message, hasFailed, about }: Said): boolean =>
  message !== '' && hasFailed && about.length === 0;

/** The code of a refusal: the form was changed while its order was being prepared. */
export const formChanged = 'form_changed';

/** Whoever types on reads until the next press that nothing was ordered. */
export const subjectOfFailure = (error: unknown): NoticeSubject<never> =>
  error instanceof Refusal && error.code === formChanged ? { fields: [] } : {};

/**
 * Says one sentence at a time, and nobody has to clear it: it ends with what it speaks of, with the next sentence, or at
 * the next press. A failure without a subject speaks of the whole form.
 */
export function createVoice<Field extends string = string>(
  store: Pick<pageTasks.TaskStore, 'loadGenerationTasks' | 'watchGenerationTasks'> = pageTasks,
) {
  const said = createStore(() => nothingSaid);
  /** As it was when the sentence was first seen: it may be told in the same moment in which the form changes. */
  let formThen: Readonly<Record<Field, unknown>> | undefined;
  let stopWatching = () => {};
  let lastPress = 0;

  function say(sentence: Said, next?: () => void): void {
    stopWatching();
    stopWatching = sentence.about.length > 0 ? watch(sentence.about, next) : () => {};
    formThen = undefined;
    said.setState(sentence, true);
  }

  const end = () => say({ ...nothingSaid, place: lastPress });

  function watch(ids: readonly string[], next?: () => void): () => void {
    const read = () => new Map(store.loadGenerationTasks().map((task) => [task.id, task]));
    const then = read();
    // What the list had no room for can't leave it either.
    const open = [...then.values()].filter((task) => ids.includes(task.id) && !isAt(task, 'saved', 'partly'));
    if (open.length === 0) return () => {};
    return store.watchGenerationTasks(() => {
      const now = read();
      const isOver = (task: StoredGenerationTask) => hasGoneOn(task, now.get(task.id));
      if (!(next ? open.some(isOver) : open.every(isOver))) return;
      end();
      next?.();
    });
  }

  /** Gives what takes the sentence back, unless another one has followed. */
  function tell(message: string, hasFailed = false, subject: NoticeSubject<Field> = {}): () => void {
    const { tasks: about = [], fields = hasFailed && !subject.tasks ? 'all' : [], next, place = ++lastPlace } = subject;
    const now = said.getState();
    // Earlier requests have cards, and what they have made would read as the success of this press.
    if (about.length > 0 && isToldHereAlone(now)) return () => {};
    // That something has failed is read again until the next press, also once others have gone well.
    if (place < (hasFailed && !now.hasFailed ? lastPress : now.place)) return () => {};
    const sentence = { message, hasFailed, about, fields, place };
    say(sentence, next);
    return () => {
      if (said.getState() === sentence) end();
    };
  }

  return {
    said,
    tell,

    /** What was said before is over. Gives this press its voice, which is heard until the next press. */
    press(): typeof tell {
      const press = ++lastPlace;
      lastPress = press;
      end();
      return (...sentence) => (press === lastPress ? tell(...sentence) : () => {});
    },

    /** Gets the form whenever it may have changed. */
    follow(form: Readonly<Record<Field, unknown>>): void {
      formThen ??= form;
      const then = formThen;
      const { fields } = said.getState();
      const spokenOf = (fields === 'all' ? Object.keys(form) : fields) as readonly Field[];
      if (!spokenOf.every((field) => isSame(then[field], form[field]))) end();
    },
  };
}

/** The sentence above the main button of a page: its own, or that of its paid requests. */
export function createNotice<Field extends string = string>(...store: Parameters<typeof createVoice>) {
  const page = createVoice<Field>(...store);
  const requests = createVoice(...store);
  const said = createStore(() => nothingSaid);

  /** Whoever has just pressed or changed something reads of that. Else a failure comes first, and of two alike the later. */
  function hear(): void {
    const [own, news] = [page.said.getState(), requests.said.getState()];
    const isFirst = own.hasFailed === news.hasFailed ? own.place > news.place : own.hasFailed;
    const isHeard = own.message !== '' && (own.about.length === 0 || news.message === '' || isFirst);
    said.setState(isHeard ? own : news, true);
  }

  for (const voice of [page, requests]) voice.said.subscribe(hear);
  return {
    ...page,
    said,
    requests,
    press() {
      requests.press();
      return page.press();
    },
  };
}

export type Notice<Field extends string = string> = ReturnType<typeof createNotice<Field>>;

/** While it runs, a task says something else every few seconds. */
function hasGoneOn(then: StoredGenerationTask, now?: StoredGenerationTask): boolean {
  return now === undefined || (now.status !== then.status && !(isTaskRunning(then) && isTaskRunning(now)));
}

/** Lists are often made anew of the same photos. */
function isSame(one: unknown, other: unknown): boolean {
  if (!Array.isArray(one) || !Array.isArray(other)) return Object.is(one, other);
  return one.length === other.length && one.every((entry, place) => Object.is(entry, other[place]));
}
