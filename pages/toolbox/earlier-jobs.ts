import { byThing, type OwnThings } from '../core/tasks/store/own-things.ts';
import type { VideoToolJob } from './tool-jobs.ts';
import type { ToolRequest } from './tool-journal.ts';

type ToolOrder = Pick<ToolRequest, 'fileName' | 'bytes' | 'tool' | 'resolution'>;

/** Jobs of earlier starts tell no time of their film, and one that is chosen again has a new id. */
export const orderSignature = ({ fileName, bytes = 0, tool, resolution }: ToolOrder): string =>
  JSON.stringify([fileName, bytes, tool, resolution]);

/** By what each was ordered with, as far as this page has done it. */
export const signatureOfJob = (
  { id, metadata, tool, resolution }: VideoToolJob,
  requests: ReadonlyMap<string, ToolRequest>,
): string => orderSignature(requests.get(id) ?? { ...metadata, tool, resolution });

export const ownFilms = (jobs: readonly VideoToolJob[], requests: ReadonlyMap<string, ToolRequest>): OwnThings =>
  byThing(
    jobs
      .filter(({ status }) => status !== 'failed')
      .map((job) => ({ thing: signatureOfJob(job, requests), pictures: 1 })),
  );
