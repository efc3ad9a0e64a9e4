import { isRefused } from '../core/base/request-errors.ts';
import { noVoiceText } from './availability.ts';
import { createBatchMemory, unconfirmedTone } from './batch-memory.ts';
import { chosenEmotion, chosenVoice } from './choices.ts';
import { presenterErrorText } from './error-text.ts';
import { type PaidRequests, UncertainOutcome } from './paid-requests.ts';
import type { PresenterBase, PresenterView } from './presenter-base.ts';
import { scriptsToVoice, sentNumbers } from './presenter-form.ts';
import { digitalHumanRequestSignature, LocalRequestNotSent, makeDigitalHumanRequestId } from './request-journal.ts';
import type { TaskQueries } from './tasks/query-tasks.ts';
import { mergeTaskRecord, upsertAudioRecord } from './tasks/task-lists.ts';
import { type TaskRecord, taskIdOf } from './tasks/task-record.ts';

/** One for each text. The order of the fields belongs to the signature of the request and must stay. */
function audioOrders(view: PresenterView) {
  const { speed, volume } = sentNumbers(view);
  const emotionId = chosenEmotion(view)?.id;
  return scriptsToVoice(view).map(({ text }) => {
    const body = {
      client_request_id: makeDigitalHumanRequestId('dh-tts'),
      script_text: text,
      voice_id: chosenVoice(view)?.id,
      speed,
      volume,
      ...(emotionId && { emotion_id: emotionId }),
    };
    return { text, body, signature: digitalHumanRequestSignature('tts', body) };
  });
}

const signaturesOf = (orders: ReturnType<typeof audioOrders>) => orders.map(({ signature }) => signature);

/** One paid audio for each text. */
export function createAudioBatch(work: PresenterBase, requests: PaidRequests, queries: TaskQueries) {
  const { apiClient, view, show, isWanted } = work;
  const memory = createBatchMemory(requests, 'tts', () => view.getState().audios, work.now);

  function showFailure(error: unknown, isLast: boolean): void {
    if (error instanceof UncertainOutcome) {
      show('音频任务正在后台确认，其他文案仍可继续提交。', unconfirmedTone(isLast));
    } else if (error instanceof LocalRequestNotSent) {
      show('本地任务记录需修复，已保留原记录，本次未提交。', 'danger');
    } else {
      show(presenterErrorText(error, 'TTS 音频生成通道暂未开通，请联系管理员处理。'), 'danger');
    }
  }

  async function submitAudioBatch(): Promise<void> {
    const orders = audioOrders(view.getState());
    const refused = work.availability().refusals.audio() || (chosenVoice(view.getState()) ? '' : noVoiceText);
    if (refused) return show(refused, 'danger');
    if (orders.length === 0) return show('请先填写或生成口播文案。', 'danger');

    await work.during('tts', async () => {
      const batch = memory.begin(signaturesOf(orders));
      let ordered = 0;
      let current = orders[0];
      try {
        for (const order of orders) {
          current = order;
          if (!(await requests.mayLeave())) return;
          const { text, body, signature } = order;
          if (batch.skips(signature)) continue;
          const clientRequestId = body.client_request_id;
          batch.sent(signature, clientRequestId);
          const request = { kind: 'tts', clientRequestId, signature, body } as const;
          const reply = await requests.send(request, apiClient.submitDigitalHumanTtsTask);
          if (!isWanted()) return;
          ordered++;
          take(mergeTaskRecord({ script: text, ...body }, reply));
        }
        batch.end();
        view.setState({ notice: batch.notice('音频生成任务', ordered) });
      } catch (error) {
        batch.end(isRefused(error, 'presenter'));
        showFailure(error, current === orders.at(-1));
      }
    });
  }

  function take(record: TaskRecord): void {
    const taskId = taskIdOf(record);
    if (!taskId) return; // the sweep finds it
    work.changeAudios((audios) => upsertAudioRecord(audios, record));
    work.selectAudios([...view.getState().selectedAudioIds, taskId]);
    void queries.queryAudioTask(taskId);
  }

  return { submitAudioBatch, audioWarning: () => memory.warning(signaturesOf(audioOrders(view.getState()))) };
}
