import { Refusal } from '../../base/refusal.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { requestText } from './check-record.ts';
import type { ImageRequestCoordinator } from './coordinator.ts';
import type { FollowUp } from './follow-up.ts';
import { cancelledRequest, isUnsent, mayHaveLeft, type PendingImageRequest } from './pending-request.ts';
import { errorMessageOf } from './request-messages.ts';
import type { WorkflowRun } from './workflow-run.ts';

export type BuildRequests = () => Promise<PendingImageRequest[]>;

/** Single images of a set that are made anew, each beside the page's other work and any number at a time. */
export function createIndependentImages(run: WorkflowRun, { sendQuoted, followLeftRequests }: FollowUp) {
  const runningKeys = new Set<string>();
  const coveredIds = new Set<string>();

  async function begin(build: BuildRequests, key: string): Promise<void> {
    if (!run.isCurrent() || runningKeys.has(key)) return;
    const { page, workspace } = run.pendingWorkflow;
    refuseUnless(page === 'ecommerce_set_designer' && workspace === 'poster', '当前工作流不支持独立单张请求');
    runningKeys.add(key);
    run.tell('');
    run.show({ busy: true });
    let id = '';
    try {
      const isOwn = ({ details }: PendingImageRequest) => details?.ecommerceRegenerationKey === key;
      const earlier = run.readLedger().filter(isOwn);
      refuseUnless(!earlier.some(mayHaveLeft), '这张图片仍有处理中任务，系统会继续查询原请求');
      const requests = await build();
      run.assertCurrent();
      const [wanted] = requests;
      if (!wanted || requests.length > 1 || !isOwn(wanted)) throw new Refusal('单张任务归属不一致，本次未提交');

      const coordinator = run.createCoordinator(key);
      const unsent = run.readLedger().filter((request) => isUnsent(request) && isOfImage(request, key));
      const same = unsent.find((request) => isOwn(request) && asksForSame(request, wanted));
      giveUp(
        coordinator,
        unsent.filter((request) => request !== same),
      );
      const request = same ?? wanted;
      id = request.id;
      coveredIds.add(id);
      const quoted = await coordinator.quote([request], run.options().draftRevisionRef.current);
      run.assertCurrent();
      await sendQuoted(quoted, coordinator);
    } catch (error) {
      if (run.isCurrent()) {
        run.tell(errorMessageOf(error), true);
        followLeftRequests();
      }
    } finally {
      runningKeys.delete(key);
      coveredIds.delete(id);
      if (run.isCurrent()) run.publish();
    }
  }

  /** The seller has changed his mind, or started the program anew, since an earlier press, whose request never left. */
  function giveUp(coordinator: ImageRequestCoordinator, requests: readonly PendingImageRequest[]): void {
    if (requests.length === 0) return;
    coordinator.cancelUnconfirmed(requests.map(({ id }) => id));
    run.tasks.upsertGenerationTasks(requests.map((request) => ({ ...request, ...cancelledRequest })));
  }

  return { begin, covers: ({ id }: PendingImageRequest) => coveredIds.has(id) };
}

/** A key begins with the number of its sign-in: what an earlier one has left of the same image isn't paid for as well. */
function isOfImage({ details }: PendingImageRequest, key: string): boolean {
  const imageOf = (text = '') => text.replace(/^\d+:/, '');
  return imageOf(details?.ecommerceRegenerationKey) === imageOf(key);
}

/** Its id aside. */
function asksForSame(one: PendingImageRequest, other: PendingImageRequest): boolean {
  const textOf = ({ regenerateRequest: { payload } }: PendingImageRequest) =>
    requestText({ ...payload, client_request_id: 'same' });
  return one.outputDir === other.outputDir && textOf(one) === textOf(other);
}
