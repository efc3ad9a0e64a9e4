/*
 * Orders one paid video for each ticked audio, one after another, and keeps the page's lists in
 * step. Each order gets a signature, by which the batch memory decides whether to skip it, and a
 * request id, by which its placeholder is later replaced, marked as failed or recovered. A
 * placeholder stands in the list before the request leaves. The first error ends the loop, and
 * what the seller reads depends on whether the service refused, the outcome is open or the time
 * ran out.
 */
import type { Fields } from '../core/base/read-first.ts';
import { isRefused } from '../core/base/request-errors.ts';
import { noVoiceText } from './availability.ts';
import { createBatchMemory, unconfirmedTone } from './batch-memory.ts';
import { chosenVoice } from './choices.ts';
import { presenterErrorText } from './error-text.ts';
import type { VideoHistory } from './history.ts';
import { type PaidRequests, UncertainOutcome } from './paid-requests.ts';
import type { PresenterBase, PresenterView } from './presenter-base.ts';
import { isServiceAddress } from './presenter-form.ts';
import { damagedJournalText, digitalHumanRequestSignature, LocalRequestNotSent } from './request-journal.ts';
import type { TaskQueries } from './tasks/query-tasks.ts';
import { isTimeoutFailure } from './tasks/request-failures.ts';
import { dropPlaceholder, markSubmitFailed, putVideoRecord } from './tasks/task-lists.ts';
import { isVideoTask, type TaskRecord, taskIdOf } from './tasks/task-record.ts';
import { placeholderOf, videoRequest } from './video-request.ts';

/**
 * The films follow the order of the audio list, not that of the ticks. A ticked id whose audio has
 * left the list is passed over.
 */
const selectedAudios = ({ audios, selectedAudioIds }: PresenterView): TaskRecord[] =>
  audios.filter((audio) => selectedAudioIds.includes(taskIdOf(audio)));

const videoOrders = (view: PresenterView) =>
  selectedAudios(view).map((audio) => {
    const body = videoRequest(view, audio);
    const audioId = taskIdOf(audio);
    // The audio's id goes in beside the body, because the signature stands for this audio's film
    // and not just for its settings.
    return { audioId, body, signature: digitalHumanRequestSignature('video', body, audioId) };
  });

type VideoOrder = ReturnType<typeof videoOrders>[number];
const signaturesOf = (orders: readonly VideoOrder[]) => orders.map(({ signature }) => signature);

/** One paid video for each ticked audio. */
export function createVideoBatch(
  work: PresenterBase,
  requests: PaidRequests,
  queries: TaskQueries,
  history: VideoHistory,
) {
  const { apiClient, view, show, isWanted } = work;
  const memory = createBatchMemory(requests, 'video', () => view.getState().videos.filter(isVideoTask), work.now);

  const isToRemake = ({ audioId }: VideoOrder) => audioId === view.getState().audioToRemake;

  /** What the next press speaks, and what films there are already. */
  function ownFilms() {
    const orders = videoOrders(view.getState());
    // The audio to be remade is named apart, so that the preview can count it as due although its
    // film may exist already.
    const due = memory.due(signaturesOf(orders), [], signaturesOf(orders.filter(isToRemake)));
    const things = orders.flatMap(({ signature, body }) => (due.includes(signature) ? body.script : []));
    return { things, own: memory.ownTexts() };
  }

  // Gives the first obstacle as a text, or '' when the batch may start. An empty choice is tested
  // last, where the text depends on whether there are audios to choose from.
  function refusal(): string {
    const { portrait, isAuthorized, audios } = view.getState();
    const closed = work.availability().refusals.video();
    if (closed) return closed;
    if (!chosenVoice(view.getState())) return noVoiceText;
    if (!isServiceAddress(portrait?.url)) return '请先上传数字人图片。';
    if (!isAuthorized) return '请确认该人物图片为本人或已获得合法授权后再提交生成。';
    if (selectedAudios(view.getState()).length > 0) return '';
    return audios.length > 0 ? '请选择一个已完成的音频后再合成数字人视频。' : '请先生成或加载一个 TTS 音频任务。';
  }

  /** Where the same has a placeholder still, that only says that it was refused. */
  function expect(request: Fields, signature: string): void {
    // The empty id keeps the page from querying a video that has no task yet. The same record goes
    // into the list and into `currentVideo`.
    const record = placeholderOf(request, signature);
    view.setState(({ videos }) => ({
      currentVideo: { id: '', record },
      videos: [record, ...videos.filter((video) => video.signature !== signature)],
      audioToRemake: '',
    }));
  }

  function take(requestId: string, record: TaskRecord): void {
    const taskId = taskIdOf(record);
    if (!taskId) return; // the sweep finds it
    // The placeholder goes and the real record comes in one change, so the list never shows both
    // or neither.
    work.changeVideos((videos) => putVideoRecord(dropPlaceholder(videos, requestId), record));
    // Not awaited, so the next order doesn't wait for this query.
    void queries.queryVideoTask(taskId);
  }

  async function submitVideoBatch(): Promise<void> {
    const refused = refusal();
    if (refused) return show(refused, 'danger');
    await work.during('video', async () => {
      const orders = videoOrders(view.getState());
      // Must come before `begin`: the new batch is then started without the old entry of the audio
      // that is to be made again.
      for (const { signature } of orders.filter(isToRemake)) memory.forget(signature);
      const batch = memory.begin(signaturesOf(orders));
      const accepted: TaskRecord[] = [];
      // Both live outside the loop because the error branch needs to know which order failed.
      let current = orders[0];
      let requestId = '';
      try {
        for (const order of orders) {
          current = order;
          // Emptied for each order, so that a failure before the sending isn't pinned on the
          // placeholder of the order before.
          requestId = '';
          if (!(await requests.mayLeave())) return;
          const { body, signature } = order;
          if (batch.skips(signature)) continue;
          requestId = body.client_request_id;
          // Noted and shown before the request leaves, so that there is an entry to mark or
          // recover if no reply comes.
          batch.sent(signature, requestId);
          expect(body, signature);
          const request = { kind: 'video', clientRequestId: requestId, signature, body } as const;
          const reply = await requests.send(request, apiClient.submitDigitalHumanTask);
          if (!isWanted()) return;
          // The page's own request id stays unless the reply brings one, so the record can still
          // be sorted by the time in it.
          const record = { client_request_id: requestId, ...reply };
          if (taskIdOf(record)) accepted.push(record);
          take(requestId, record);
        }
        batch.end();
        const [first] = accepted;
        // Each order made itself the current video in turn. At the end the first accepted one is
        // shown: of three, the first and not the third.
        if (first) view.setState({ currentVideo: { id: taskIdOf(first), record: first } });
        view.setState({ notice: batch.notice('视频合成任务', accepted.length) });
      } catch (error) {
        batch.end(isRefused(error, 'presenter'));
        if (isWanted()) await showFailure(error, requestId, current === orders.at(-1));
      }
    });
  }

  async function showFailure(error: unknown, requestId: string, isLast: boolean): Promise<void> {
    const others = isLast ? '' : '其他内容仍可继续提交。';
    // A definite failure marks the placeholder as failed. With an open outcome it stays unmarked,
    // since the task may be running and may have been paid for.
    if (!(error instanceof UncertainOutcome)) {
      const text = refusalText(error);
      view.setState((state) => markedFailed(state, requestId, text));
      show(text, 'danger');
    } else if (!isTimeoutFailure(error)) {
      show('任务正在后台确认，其他内容仍可继续提交。', unconfirmedTone(isLast));
    } else if (await history.recoverTimedOutVideo(requestId)) {
      show(`视频提交响应超时，已找回 1 个任务并继续查询结果。${others}`, isLast ? 'success' : 'info');
    } else {
      await history.refreshVideoHistory();
      show(`视频仍在处理中，请稍后刷新结果。${others}`, unconfirmedTone(isLast));
    }
  }

  return { submitVideoBatch, ownFilms };
}

function refusalText(error: unknown): string {
  if (!(error instanceof LocalRequestNotSent)) {
    return presenterErrorText(error, '数字人视频合成通道暂未开通，请联系管理员处理。');
  }
  return error.message === damagedJournalText ? damagedJournalText : '本地任务记录无法保存，本次未提交。';
}

/**
 * The current video holds a record of its own beside the list, so both are marked. Without a
 * current video it stays undefined.
 */
function markedFailed({ videos, currentVideo }: PresenterView, requestId: string, text: string) {
  const mark = (records: readonly TaskRecord[]) => markSubmitFailed(records, [requestId], text);
  const [record] = currentVideo ? mark([currentVideo.record]) : [];
  return { videos: mark(videos), currentVideo: currentVideo && record && { ...currentVideo, record } };
}
