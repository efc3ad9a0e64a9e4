import { setTimeout as pause } from 'node:timers/promises';
import type { Service } from '../../service/service.ts';
import type { RunningProgram } from './launch.ts';
import { until } from './until.ts';

/** A page that is about to pay for pictures. */
interface PaidWork {
  service: Service;
  program: RunningProgram;
  /** The press that starts it. */
  start: () => Promise<void>;
  /** How many pictures lie in the seller's folder. */
  savedCount: () => number;
  /** What the list of tasks says while pictures are being saved. */
  savingStatus?: string;
}

const charges = ({ service }: PaidWork) => service.state.records.charges;

const untilStored = ({ program }: PaidWork, text: string) =>
  program.page.waitForFunction(
    (part) => Object.entries(localStorage).some(([key, entry]) => key.includes('tasks') && entry.includes(part)),
    text,
    { polling: 5 },
  );

async function startWithoutReply(work: PaidWork, requests: number): Promise<void> {
  work.service.faults.order({ paid: true, kind: 'hold-reply', times: requests });
  await work.start();
  await until(() => charges(work).length === requests);
}

/** How far the program gets before it dies. */
export const crashPoints: Record<string, (work: PaidWork, requests: number) => Promise<unknown>> = {
  'while the photo is uploaded': async ({ service, start }) => {
    service.faults.order({ path: 'upload/', kind: 'late', ms: 60_000 });
    await start();
    await until(() => service.faults.list().every(({ fault }) => fault.kind !== 'late'));
  },
  'after the request was written down and before it leaves': async (work, requests) => {
    // An answer would end the state that is waited for.
    work.service.faults.order({ paid: true, kind: 'hold-reply', times: requests });
    await work.start();
    await untilStored(work, '"unknown"');
  },
  'after it was sent and before the reply': async (work, requests) => {
    await startWithoutReply(work, requests);
    await pause(1_000);
  },
  'after the reply and before that is written down': async (work, requests) => {
    await startWithoutReply(work, requests);
    work.service.faults.release();
  },
  'while the images are being made': async (work) => {
    work.service.state.taskMs = 3_600_000;
    await work.start();
    await untilStored(work, '"生成中"');
    await pause(1_000);
    // Whatever is accepted from now on must end too.
    work.service.state.taskMs = 500;
    work.service.clock.advance(3_600_000);
  },
  'while they are being saved': async (work) => {
    work.service.faults.order({ path: 'media/', kind: 'late', ms: 60_000, times: 10 });
    await work.start();
    await untilStored(work, `"${work.savingStatus ?? '保存中'}"`);
    await pause(1_000);
  },
  'after they were saved and before that is written down': async (work) => {
    await work.start();
    await until(() => work.savedCount() > 0);
  },
};
