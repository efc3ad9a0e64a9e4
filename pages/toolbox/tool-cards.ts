import { scalarText } from '../core/base/reply-readers.ts';
import { serverTimeMs } from './server-time.ts';
import type { VideoToolJob } from './tool-jobs.ts';
import type { ToolRequest } from './tool-journal.ts';

/** The newest first. */
function inOrderOfSubmission(jobs: readonly VideoToolJob[]): VideoToolJob[] {
  return jobs.toSorted(
    (one, other) =>
      serverTimeMs(other.createdAt) - serverTimeMs(one.createdAt) || other.requestId.localeCompare(one.requestId),
  );
}

/** Known jobs with what the service has said last. Its answer takes the place of the card that stood for the request. */
export function withJobs(cards: readonly VideoToolJob[], jobs: readonly VideoToolJob[]): VideoToolJob[] {
  const isSaid = ({ id, requestId }: VideoToolJob) =>
    jobs.some((job) => job.id === id || (requestId !== '' && job.requestId === requestId));
  return inOrderOfSubmission([...cards.filter((card) => !isSaid(card)), ...jobs]);
}

/** Stands for a request until the service has named its job. */
export function cardOfRequest({ id, tool, resolution, fileName, bytes = 0, createdAt }: ToolRequest): VideoToolJob {
  return {
    ...{ id, requestId: id, tool, resolution },
    status: 'submission_uncertain',
    createdAt: new Date(createdAt).toISOString(),
    metadata: { fileName, seconds: 0, width: 0, height: 0, bytes },
    quotes: [],
    outputs: [],
    video_url: '',
  };
}

/** What the job costs so far; changes when it is charged and when the points come back. */
export const billingOf = ({ charged_points: points }: VideoToolJob): string => scalarText(points);

export function hasBillingChanged(cards: readonly VideoToolJob[], jobs: readonly VideoToolJob[]): boolean {
  return jobs.some((job) => {
    const known = cards.find(({ requestId }) => requestId !== '' && requestId === job.requestId);
    return known !== undefined && billingOf(known) !== billingOf(job);
  });
}
