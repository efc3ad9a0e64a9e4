import { createStore } from 'zustand/vanilla';
import type { ApiClient } from '../core/api/client/create-client.ts';
import { messageForSeller } from '../core/api/error-texts/message-for-seller.ts';
import { type AccountScopeSnapshot, isAccountScopeCurrent } from '../core/base/account-scope.ts';
import { refuseFullDisk } from '../core/base/full-disk.ts';
import { Refusal } from '../core/base/refusal.ts';
import { isRefused } from '../core/base/request-errors.ts';
import { refuseUnless } from '../core/contracts/refuse-unless.ts';
import type { Clock } from '../core/tasks/clock.ts';
import { settleWithConcurrency } from '../core/tasks/concurrency.ts';
import { errorStatusOf } from '../core/tasks/image-requests/request-messages.ts';
import { createNotice } from '../core/tasks/notice.ts';
import { mayStillCome, repeatRefusal } from '../core/tasks/repeated-order.ts';
import { makeClientRequestId } from '../core/tasks/request-ids.ts';
import { readPublicMediaAsFile } from '../forms/assets/library-bridge.ts';
import { orderSignature, ownFilms, signatureOfJob } from './earlier-jobs.ts';
import { videoToolJobPending, videoToolQuote } from './job-states.ts';
import { readToolVideo, uploadToolVideo } from './read-video.ts';
import { serverTimeMs } from './server-time.ts';
import { cardOfRequest, hasBillingChanged, withJobs } from './tool-cards.ts';
import { parseVideoToolHistory, parseVideoToolJob, type VideoToolJob, videoToolEnvelope } from './tool-jobs.ts';
import type { ToolJournal, ToolRequest } from './tool-journal.ts';
import { initialVideoToolsState, type VideoToolsState, videoToolPreparationMaxAgeMs } from './tools.ts';

interface VideoToolsSetup {
  account: AccountScopeSnapshot;
  apiClient: ApiClient;
  journal: ToolJournal;
  clock: Clock;
  /** What a job costs has changed. */
  onTaskSettled: () => void;
}

const submitFailed = '提交失败，请稍后重试';
/** Questions about jobs. After a busy day there may be dozens. */
const mostAtOnce = 4;

/** Work on the seller's videos. It goes on while the page is hidden, until the account changes. */
export function createVideoToolsWork({ account, apiClient, journal, clock, onTaskSettled }: VideoToolsSetup) {
  const view = createStore<VideoToolsState>(() => initialVideoToolsState);
  const state = view.getState;
  /** What was chosen last. A choice that comes meanwhile ends the work on it. */
  let choice = new AbortController();
  let assetId = '';
  /** Sent under a price that no longer holds. Whether the service has taken them all the same says its list of jobs. */
  const contested = new Map<ToolRequest, unknown>();
  /** The list of jobs while it is on its way. */
  let listing: Promise<void> | undefined;
  /** The jobs of the page that was read last, after which the next one goes on. */
  let lastPage: readonly VideoToolJob[] = [];
  /** What the jobs of this page were ordered with, by the id of the job. */
  const orders = new Map<string, ToolRequest>();

  const isWanted = () => isAccountScopeCurrent(account);
  const show = (changes: Partial<VideoToolsState>) => {
    if (isWanted()) view.setState(changes);
  };
  const notice = createNotice<'video' | 'tool' | 'resolution' | 'barred'>();
  const fail = (error: unknown, fallback: string) => {
    if (isWanted()) notice.tell(messageForSeller(error, fallback), true);
  };

  function noteJobs(jobs: readonly VideoToolJob[]): void {
    if (!isWanted()) return;
    const { cards } = state();
    view.setState({ cards: withJobs(cards, jobs) });
    for (const request of journal.read()) {
      const job = jobs.find(({ requestId }) => requestId === request.id);
      if (job) orders.set(job.id, request);
    }
    journal.remove(jobs.map(({ requestId }) => requestId));
    if (hasBillingChanged(cards, jobs)) onTaskSettled();
  }

  /** Requests that have become no job, and the cards that stood for them. */
  function forget(ids: readonly string[]): void {
    journal.remove(ids);
    show({ cards: state().cards.filter(({ id }) => !ids.includes(id)) });
  }

  async function choose(fileName: string, fileOf: () => Promise<File>): Promise<void> {
    choice.abort();
    choice = new AbortController();
    const { signal } = choice;
    assetId = '';
    notice.press();
    show({ preparation: null, file: null, fileName, uploading: true, reading: false, canRead: false });
    try {
      const file = await fileOf();
      if (signal.aborted) return;
      // The service calls it by this name, too: the canvas leaves out how it ends.
      show({ file, fileName: file.name });
      const uploaded = await uploadToolVideo(apiClient, file, signal);
      if (signal.aborted) return;
      assetId = uploaded;
      show({ uploading: false, canRead: true });
      await read();
    } catch (error) {
      if (signal.aborted) return;
      show({ uploading: false });
      fail(error, '视频上传失败，请稍后重试');
    }
  }

  /** Reads the uploaded video, also once more when the service no longer holds what it has read. */
  async function read(): Promise<void> {
    const { signal } = choice;
    if (!assetId || state().reading) return;
    show({ reading: true, preparation: null });
    const assertWanted = () => {
      if (signal.aborted || !isWanted()) throw new Refusal('');
    };
    try {
      const id = makeClientRequestId('video-tool-read');
      const preparation = await readToolVideo(apiClient, assetId, id, { clock, assertWanted });
      await listRecent();
      assertWanted();
      show({ reading: false, preparation });
    } catch (error) {
      if (signal.aborted) return;
      show({ reading: false });
      fail(error, '读取视频失败，请重新读取');
    }
  }

  const isExpired = ({ createdAt }: VideoToolJob) =>
    createdAt !== '' && clock.now() - serverTimeMs(createdAt) > videoToolPreparationMaxAgeMs;

  const orderNow = ({ id: preparationId }: VideoToolJob, tool: string, resolution: string) => {
    const { fileName, file } = state();
    return { preparationId, tool, resolution, fileName, bytes: file?.size ?? 0 };
  };

  /** Why the same job isn't ordered once more while it is under way, or may be; '' when it can be ordered. */
  function whyBarred(tool: string, resolution: string): string {
    const { preparation, cards } = state();
    if (!preparation) return '';
    const order = orderNow(preparation, tool, resolution);
    const isUnderWay = (job: VideoToolJob) =>
      videoToolJobPending(job) &&
      job.id !== job.requestId &&
      signatureOfJob(job, orders) === orderSignature(order) &&
      // What hasn't ended after so long never will.
      !isExpired(job);
    if (cards.some(isUnderWay)) return '同样的任务正在处理，完成后会显示在这里';
    const waitedMs = ({ createdAt }: ToolRequest) => clock.now() - createdAt;
    const isOpen = (request: ToolRequest) =>
      orderSignature(request) === orderSignature(order) &&
      (request.preparationId === order.preparationId || mayStillCome(waitedMs(request)));
    const way = '重新选择视频后可再次处理，会重新扣点';
    try {
      const open = journal.read().find(isOpen);
      return open ? repeatRefusal('上次提交的结果正在核对，不会重复扣点，请稍候', waitedMs(open), way) : '';
    } catch (error) {
      return messageForSeller(error, submitFailed);
    }
  }

  /** One press, one request: its record lies in the journal before it leaves, and what may have arrived is only looked up. */
  async function submit(tool: string, resolution: string): Promise<void> {
    const { preparation, submitting } = state();
    if (submitting || !preparation) return;
    notice.press();
    show({ submitting: true });
    const id = makeClientRequestId(`video-tool-${tool}`);
    const order = orderNow(preparation, tool, resolution);
    const request = { ...order, id, createdAt: clock.now() };
    let hasLeft = false;
    try {
      refuseUnless(!isExpired(preparation), '请重新读取视频');
      refuseUnless(videoToolQuote(preparation, tool, resolution) !== undefined, '暂无报价，无法开始处理');
      const barred = whyBarred(tool, resolution);
      refuseUnless(barred === '', barred);
      await refuseFullDisk();
      refuseUnless(isWanted(), '账号已切换，本次未提交');
      journal.add(request);
      hasLeft = true;
      const { preparationId: preparation_id } = order;
      const reply = await apiClient.submitVideoTool({ preparation_id, tool, resolution, client_request_id: id });
      noteJobs([parseVideoToolJob(videoToolEnvelope(reply))]);
      if (isWanted()) onTaskSettled();
    } catch (error) {
      // Anything else says nothing about the request: the list of jobs will.
      if (!hasLeft) fail(error, submitFailed);
      else if (isRefused(error, 'videoTool')) refused(request, error);
      else {
        show({ cards: withJobs(state().cards, [cardOfRequest(request)]) });
        if (errorStatusOf(error) !== 409) return;
        contested.set(request, error);
        await list();
      }
    } finally {
      show({ submitting: false });
    }
  }

  /** The service hasn't taken it, and the same may be ordered again. */
  function refused({ id, preparationId }: ToolRequest, error: unknown): void {
    forget([id]);
    // What the service has read of the video is gone, or its price has changed.
    const isStale = [404, 409].includes(errorStatusOf(error)) && state().preparation?.id === preparationId;
    if (isStale) show({ preparation: null });
    fail(error, submitFailed);
  }

  /** Whoever asks while the list is on its way waits for it. */
  function list(before?: number): Promise<void> {
    listing ??= readJobs(before).finally(() => {
      listing = undefined;
    });
    return listing;
  }

  /**
   * Without the jobs nobody knows whether the same is under way, so the list is read on until one comes that would have ended
   * by now. The page itself may still be reading it, in vain.
   */
  async function listRecent(): Promise<void> {
    while (listing) await listing;
    if (!state().isListed) await list();
    let asked: number | undefined;
    while (!lastPage.some(isExpired)) {
      while (listing) await listing;
      const { nextCursor } = state();
      // The same again: that page can't be read, or the service gives it for ever.
      if (nextCursor === undefined || nextCursor === asked) return;
      asked = nextCursor;
      await list(asked);
    }
  }

  async function readJobs(before?: number): Promise<void> {
    show({ loadingHistory: true });
    const asked = before === undefined ? [...contested] : [];
    try {
      const { items, next_cursor: nextCursor } = parseVideoToolHistory(await apiClient.listVideoToolJobs(before));
      noteJobs(items);
      // The press of an earlier sign-in may have been refused since.
      const open = journal.read().map(({ id }) => id);
      show({ cards: state().cards.filter(({ id, requestId }) => id !== requestId || open.includes(id)) });
      for (const [request, error] of asked) {
        contested.delete(request);
        if (!items.some(({ requestId }) => requestId === request.id)) refused(request, error);
      }
      // Further pages go on where the last one ended, and never begin anew.
      if (before !== undefined || !state().isListed) {
        lastPage = items;
        show({ nextCursor });
      }
      show({ isListed: true, listFailure: '' });
    } catch (error) {
      show({ listFailure: messageForSeller(error, '处理任务读取失败，请稍后刷新') });
    } finally {
      show({ loadingHistory: false });
    }
  }

  return {
    view,
    notice,
    isExpired,
    whyBarred,

    /** What the next press makes, and what is there. */
    films(tool: string, resolution: string) {
      const { fileName, file, cards } = state();
      const order = { fileName, bytes: file?.size ?? 0, tool, resolution };
      return { things: [orderSignature(order)], own: ownFilms(cards, orders) };
    },

    chooseFile: (file: File) => choose(file.name, async () => file),
    /** A video of another page, which the host fetches. */
    chooseRemote: ({ url, name }: { url: string; name: string }) =>
      choose(name, () => readPublicMediaAsFile({ url, name, kind: 'video' })),
    read: () => {
      notice.press();
      return read();
    },
    submit,
    loadMore: () => list(state().nextCursor),

    /** The newest jobs, and whatever has left without an answer. */
    async refresh(): Promise<void> {
      try {
        // The service takes nothing for a video any more that it no longer holds.
        const isOver = ({ createdAt }: ToolRequest) => clock.now() - createdAt > videoToolPreparationMaxAgeMs;
        forget(journal.read().flatMap((request) => (isOver(request) ? request.id : [])));
        show({ cards: withJobs(state().cards, journal.read().map(cardOfRequest)) });
      } catch (error) {
        fail(error, '');
      }
      const known = apiClient.getVideoToolsCapabilities().then(videoToolEnvelope);
      known.then((capabilities) => show({ capabilities })).catch(() => undefined); // all tools stay open then
      await list();
    },

    /** Asks for each job that isn't done. Those without a job of their own are found in the list. */
    async follow(): Promise<void> {
      const pending = state().cards.filter(videoToolJobPending);
      if (pending.some(({ id, requestId }) => id === requestId)) await list();
      const known = pending.filter(({ id, requestId }) => id !== requestId);
      // What can't be read is asked again by the next round.
      await settleWithConcurrency(known, mostAtOnce, async ({ id }) => {
        noteJobs([parseVideoToolJob(videoToolEnvelope(await apiClient.getVideoToolJob(id)))]);
      });
    },
  };
}
