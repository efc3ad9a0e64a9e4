import { record } from '../../contracts/record.ts';
import type { PendingImageRequest } from './pending-request.ts';

interface RequestEnd {
  id: string;
  batch: string;
  savedCount: number;
  failedCount: number;
  /** What the page says when the press has sent nothing else. */
  message: string;
}

/** How the requests of a press have ended. Their pictures are counted together: those of one kind, as in a package. */
export function createBatchEnds() {
  let ends: readonly RequestEnd[] = [];
  /** What a press has left unsent goes on with its pictures. */
  const begun = new Set<string>();

  function add({ id, ...request }: PendingImageRequest, end: Omit<RequestEnd, 'id' | 'batch'>) {
    const batch = batchOf(request);
    ends = [...ends.filter((known) => known.id !== id), { id, batch, ...end }];
    const ofBatch = ends.filter((known) => known.batch === batch);
    return { ids: ofBatch.map((known) => known.id), ...sentenceOf(ofBatch, end.message) };
  }

  return {
    /** What the seller orders anew has not failed any more, and a picture made anew is counted alone. */
    begin(requests: readonly PendingImageRequest[]): void {
      const batches = new Set(requests.map(batchOf));
      const goesOn = requests.some(({ id }) => begun.has(id));
      ends = ends.filter(({ batch, failedCount }) => !batches.has(batch) || (goesOn && failedCount === 0));
      for (const { id } of requests) begun.add(id);
    },

    saved: (request: PendingImageRequest) =>
      add(request, {
        savedCount: request.resultImages?.length ?? 0,
        failedCount: 0,
        message: request.message ?? '',
      }),

    failed: (request: PendingImageRequest, message: string) =>
      add(request, { savedCount: 0, failedCount: pictureCount(request), message }),
  };
}

const batchOf = ({ generationBatchId, regenerateRequest }: Omit<PendingImageRequest, 'id'>) =>
  JSON.stringify([generationBatchId, regenerateRequest.payload.workspace]);

function pictureCount({ regenerateRequest: { payload } }: PendingImageRequest): number {
  const count = record(payload.params)?.display_output_count ?? payload.output_count;
  return typeof count === 'number' ? count : 1;
}

function sentenceOf(ends: readonly RequestEnd[], message: string) {
  const sum = (count: 'savedCount' | 'failedCount') => ends.reduce((total, end) => total + end[count], 0);
  const [saved, failed] = [sum('savedCount'), sum('failedCount')];
  const hasFailed = failed > 0;
  if (ends.length === 1 || saved === 0) return { message, hasFailed };
  const reason = ends.findLast(({ failedCount }) => failedCount > 0)?.message;
  return { message: `已自动保存 ${saved} 张图片${hasFailed ? `，失败 ${failed} 张：${reason}` : ''}`, hasFailed };
}
