/*
 * Opens the presenter page over more tasks than one reading brings and checks that audios and
 * films grow together. The tests build days of tasks, press for older ones and let readings fail,
 * overlap with new orders or outlive their account. The rule behind most of them is that a listed
 * audio must not seem to have no film merely because its film hasn't been read yet.
 */
import { expect, test, vi } from 'vitest';
import { countOwn } from '../core/tasks/store/own-things.ts';
import { lostReply, presenterPage, settled } from './presenter-page.fixture.ts';
import type { PresenterWork } from './presenter-work.ts';
import { taskIdOf } from './tasks/task-record.ts';

/** A page after a restart. Each audio of earlier days has its films; the first of all was ordered on day 0. */
async function pageAfter(days: number, takes = ['']) {
  const page = presenterPage();
  // Audio and film of a day share text, voice and time. A take is a further film of the same
  // audio, such as dhv_40b beside dhv_40.
  const order = (kind: string, day: number, take = '') => ({
    ...{ task_id: `${kind}_${day}${take}`, script_text: `第 ${day} 天`, voice_id: 'v1', status: 'succeeded' },
    created_at: new Date(Date.UTC(2020, 0, day)).toISOString(),
    result: { audio_url: '/a', video_url: '/v' },
  });
  // Each day goes to the front, so the list runs from the newest day down to day 0, as the tests
  // on order expect.
  for (let day = 0; day < days; day++) {
    page.tasks.unshift(order('dhtts', day), ...takes.map((take) => order('dhv', day, take)));
  }
  const work = await page.open();
  await settled();
  const view = () => work.view.getState();
  // Counts different ids, so a task that was read twice doesn't raise the number.
  const count = () => [view().audios, view().videos, view().history].map((list) => new Set(list.map(taskIdOf)).size);
  return { page, work, view, count, order };
}

test('whoever ticks an older audio reads that it has a film', async () => {
  const { work, view, count } = await pageAfter(120);
  expect(count()).toEqual([50, 50, 50]);
  // Of 120 days the opening lists 50, the first press makes it 100 and the second brings the last
  // 20, after which nothing older is announced.
  for (const listed of [100, 120]) {
    expect(view().older).toMatchObject({ audios: true, videos: true });
    await work.loadOlder();
    expect(count()).toEqual([listed, listed, listed]);
  }
  expect(view().older).toMatchObject({ audios: false, videos: false });
  work.selectAudios(['dhtts_0']);
  const { things, own } = work.ownFilms();
  expect(countOwn(own, things)).toBe(1);
});

/**
 * Ticks each listed audio by itself and keeps those for which no film is counted. It changes the
 * selection of the page as it goes.
 */
const withoutFilm = (work: PresenterWork) =>
  work.view.getState().audios.filter((audio) => {
    work.selectAudios([taskIdOf(audio)]);
    const { things, own } = work.ownFilms();
    return countOwn(own, things) === 0;
  });

// A single failure has to be made good without a press; after two failures, one of the named
// actions must do it.
test.each([
  ['listDigitalHumanTtsTasks', 1, ''],
  ['listDigitalHumanHistory', 1, ''],
  ['listDigitalHumanTtsTasks', 2, 'refreshAudioHistory'],
  ['listDigitalHumanHistory', 2, 'refreshAudioHistory'],
  ['listDigitalHumanHistory', 2, 'reloadVideos'],
  ['listDigitalHumanTtsTasks', 2, 'readMissing'],
  ['listDigitalHumanHistory', 2, 'readMissing'],
] as const)('no audio seems to have no film once %s has failed, %i× at first; %s', async (list, times, press) => {
  // Three films a day make 150 films for 50 audios, so the newest 50 films reach back over fewer
  // than 17 days and the page has to read on.
  const { page, work: before } = await pageAfter(50, ['', 'b', 'c']);
  const reading = vi.spyOn(before.apiClient, list);
  for (let time = 0; time < times; time++) reading.mockRejectedValueOnce(lostReply());
  const work = await page.open();
  await settled();
  if (press) await work[press]();
  expect([work.view.getState().audios.length, withoutFilm(work)]).toEqual([50, []]);
  // Once nothing is missing, a further call must not ask the service again.
  reading.mockClear();
  await work.readMissing();
  expect(reading).not.toHaveBeenCalled();
});

test('with several films of each audio, no listed audio seems to have none', async () => {
  const { work, view } = await pageAfter(120, ['', 'b', 'c']);
  const { listDigitalHumanHistory } = work.apiClient;
  // The first reading of films passes, the second loses its reply, and later ones reach the real
  // method again.
  vi.spyOn(work.apiClient, 'listDigitalHumanHistory')
    .mockImplementationOnce(listDigitalHumanHistory)
    .mockRejectedValueOnce(lostReply());
  // 50 stands twice because the press that meets the lost reply adds no audios; the next one
  // brings 100.
  for (const listed of [50, 50, 100, 120]) {
    expect([view().audios.length, withoutFilm(work)]).toEqual([listed, []]);
    await work.loadOlder();
  }
});

test('no older audio comes without the films', async () => {
  const { work, view, count } = await pageAfter(60);
  vi.spyOn(work.apiClient, 'listDigitalHumanHistory').mockRejectedValueOnce(lostReply());
  await work.loadOlder();
  // The reading of audios didn't fail, yet they stay at 50 too: a press brings both lists or
  // neither. The next press that succeeds clears the failure.
  expect([count(), view().older]).toEqual([
    [50, 50, 50],
    { audios: true, videos: true, loading: false, hasFailed: true },
  ]);
  await work.loadOlder();
  expect([count(), view().older.hasFailed]).toEqual([[60, 60, 60], false]);
});

test('what is ordered or deleted while older ones are read leaves none out and brings none back', async () => {
  const { page, work, view, count, order } = await pageAfter(120);
  // New tasks at the front and a deletion in the middle shift the places of older tasks while they
  // are being read, so counting places alone would skip or repeat some.
  page.tasks.unshift(order('dhtts', 120), order('dhv', 120));
  const reading = work.loadOlder();
  await work.hideAudioRecord(order('dhtts', 40));
  await reading;
  await work.loadOptions();
  await work.loadOlder();
  await settled();
  // Of 121 audios one was deleted; its film stays, so films and history hold 121.
  expect(count()).toEqual([120, 121, 121]);
  expect(view().older).toMatchObject({ audios: false, videos: false });
  expect(view().history.map(taskIdOf)).toEqual(Array.from({ length: 121 }, (_, place) => `dhv_${120 - place}`));
});

test('one press brings older ones on a busy day, too', async () => {
  const { page, work, count, order } = await pageAfter(130);
  for (let day = 130; day < 190; day++) {
    page.tasks.unshift(order('dhtts', day), order('dhv', day));
    // Falls on days 159 and 189. Each refresh thus finds 30 new days, fewer than the 50 of one
    // reading, and the lists grow from 50 to 110.
    if (day % 30 === 9) await Promise.all([work.refreshAudioHistory({ quietly: true }), work.refreshVideoHistory()]);
  }
  expect(count()).toEqual([110, 110, 110]);
  for (let day = 130; day < 140; day++) await work.hideAudioRecord(order('dhtts', day));
  await work.loadOlder();
  // The press moves the oldest listed day from 80 to 40. That makes 150 films, and 140 audios
  // after the ten deletions.
  expect(count()).toEqual([140, 150, 150]);
});

test('films come once the service has ended giving the same page again', async () => {
  const { page, work: before } = await pageAfter(50, ['', 'b', 'c']);
  const { listDigitalHumanHistory } = before.apiClient;
  // Whatever place is asked for, the same first page comes back. Reading on must end there instead
  // of asking for ever, and must succeed once later pages come again.
  before.apiClient.listDigitalHumanHistory = () => listDigitalHumanHistory(50, 0);
  const work = await page.open();
  await settled();
  await work.readMissing();
  before.apiClient.listDigitalHumanHistory = listDigitalHumanHistory;
  await work.readMissing();
  expect(withoutFilm(work)).toEqual([]);
});

test('older films come back into the history that a failed reading has emptied', async () => {
  const { work, count } = await pageAfter(60);
  await work.loadOlder();
  vi.spyOn(work.apiClient, 'listDigitalHumanHistory').mockRejectedValueOnce(lostReply());
  await work.reloadVideos();
  // The failed reload empties the history alone. The next one has to bring back 60, ten more than
  // the newest page holds.
  expect(count()).toEqual([60, 60, 0]);
  await work.reloadVideos();
  expect(count()).toEqual([60, 60, 60]);
});

test('older tasks of an account that has signed out stay away', async () => {
  const { work, count } = await pageAfter(60);
  const reading = work.loadOlder();
  // Opening another page changes the account while the reading is under way, so its result must be
  // dropped.
  await presenterPage().open();
  await reading;
  expect(count()).toEqual([50, 50, 50]);
});
