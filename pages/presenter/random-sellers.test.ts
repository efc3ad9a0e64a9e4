/*
 * Plays a hundred sellers who each do fifty random things on the presenter page, against a service
 * that refuses orders and loses replies. `sell` opens a fresh page, draws a deed, waits until
 * things are quiet and checks that no listed text has vanished. `press` holds the stricter checks
 * on what is paid for. The story collected on the way is the message of a failed check, and its
 * seed tells which seller to play again.
 */
import { expect, test } from 'vitest';
import { numbersOf } from '../core/tasks/numbers.fixture.ts';
import { countOwn } from '../core/tasks/store/own-things.ts';
import { lostReply, presenterPage, refusal, settled } from './presenter-page.fixture.ts';
import { isReadyAudio, spokenTextOf } from './tasks/task-record.ts';

/**
 * Its controller is never aborted, so a search for lost orders isn't cut short.
 */
const never = new AbortController().signal;

/** Does fifty things in any order. Gives how many texts were voiced again. */
async function sell(seed: number): Promise<number> {
  const random = numbersOf(seed);
  // Gives undefined for an empty list, which is why the callers have fallbacks.
  const oneOf = <Item>(list: readonly Item[]) => list[Math.floor(random() * list.length)];
  const page = presenterPage();
  const work = await page.open();
  const view = () => work.view.getState();
  const listed = () => [...new Set(view().drafts.map(({ text }) => text))];
  const story = [`seller ${seed}`];
  let voicedAgain = 0;

  // A refusal comes before the fixture makes a task, so the body counts as sent but there is
  // nothing to recover.
  page.answers.refuse = () => {
    if (random() < 0.1) throw refusal(402);
    return undefined;
  };
  // Here the task already exists and only the reply is lost, which is the case that recovery is
  // for.
  page.answers.reply = async () => {
    if (random() < 0.15) throw lostReply();
  };
  page.answers.query = async () => {
    page.answers.status = random() < 0.5 ? 'running' : 'succeeded';
  };

  async function press(): Promise<void> {
    // All of this is read before the press, because the batch changes the audios and the texts
    // that are due.
    const had = view().audios.map(spokenTextOf);
    const due = work.audiosDue().map(({ text }) => text);
    const { things, own } = work.ownAudios();
    const read = countOwn(own, things);
    // While some voiced text has no task id yet, the number shown to the seller may be higher than
    // what the audios prove, so only its lower bound is checked.
    const isSure = work.voiced().every(({ taskId }) => taskId);
    const before = page.sent.length;
    await work.submitAudioBatch();
    const paid = page.sentTexts().slice(before).map(String);
    story.push(`of ${listed()} due ${due}, of which he has ${read}, paid ${paid}: ${view().notice?.text}`);
    // A batch may stop early, but what it paid for must be the beginning of what was due: of a, b,
    // c it may send a, b but not a, c.
    expect(paid, story.join('\n')).toEqual(due.slice(0, paid.length));
    const again = due.filter((text) => had.includes(text)).length;
    expect(read, story.join('\n')).toBeGreaterThanOrEqual(again);
    if (isSure) expect(read, story.join('\n')).toBe(again);
    voicedAgain += paid.filter((text) => had.includes(text)).length;
  }

  const deeds: Record<string, () => unknown> = {
    'presses 生成音频': press,
    'presses it in another voice': () => {
      work.change({ voiceId: oneOf(['v1', 'v2']) ?? '' });
      return press();
    },
    'has texts written': () => {
      work.change({ productName: '杯子', sellingPoints: '轻', scriptCount: oneOf([1, 2, 8]) ?? 1, script: '' });
      return work.generatePresenterScripts();
    },
    'adds a text': () => {
      // The story grows with every deed, so its length makes a text that wasn't used before.
      work.change({ script: `${story.length}` });
      work.addCurrentScriptToDrafts();
    },
    waits: () => work.queryUnfinished(),
    'waits for lost orders': () => work.recoverDigitalHumanPending(never),
    'deletes an audio': () => work.hideAudioRecord(oneOf(view().audios) ?? {}),
  };
  for (let count = 0; count < 50; count++) {
    const [name = '', act] = oneOf(Object.entries(deeds)) ?? [];
    const before = listed();
    story.push(name);
    await act?.();
    await settled();
    // A text may leave the drafts only if a ready audio speaks it.
    const kept = [...listed(), ...view().audios.filter(isReadyAudio).map(spokenTextOf)];
    if (name !== 'deletes an audio') expect(kept, story.join('\n')).toEqual(expect.arrayContaining(before));
  }
  return voicedAgain;
}

test('sellers with random hands pay again for what they have only where they read it, and lose no text unheard', async () => {
  let voicedAgain = 0;
  for (let seed = 0; seed < 100; seed++) voicedAgain += await sell(seed);
  // Guards against an empty proof: if hardly anything were voiced again, the checks in `press`
  // would pass without testing much.
  expect(voicedAgain).toBeGreaterThan(100);
});
