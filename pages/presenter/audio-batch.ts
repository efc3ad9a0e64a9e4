import { isRefused } from '../core/base/request-errors.ts';
import { noVoiceText } from './availability.ts';
import { createBatchMemory, unconfirmedTone } from './batch-memory.ts';
import { chosenEmotion, chosenVoice } from './choices.ts';
import { presenterErrorText } from './error-text.ts';
import { type PaidRequests, UncertainOutcome } from './paid-requests.ts';
import type { PresenterBase, PresenterView } from './presenter-base.ts';
import { type ScriptDraft, sentNumbers } from './presenter-form.ts';
import { digitalHumanRequestSignature, LocalRequestNotSent, makeDigitalHumanRequestId } from './request-journal.ts';
import { fieldDraftId, isUnlisted, scriptsToVoice } from './script-list.ts';
import type { TaskQueries } from './tasks/query-tasks.ts';
import { mergeTaskRecord, upsertAudioRecord } from './tasks/task-lists.ts';
import { type TaskRecord, taskIdOf } from './tasks/task-record.ts';

/** One for each text. The order of the fields belongs to the signature of the request and must stay. */
function audioOrders(view: PresenterView, scripts: readonly ScriptDraft[]) {
  const { speed, volume } = sentNumbers(view);
  const emotionId = chosenEmotion(view)?.id;
  return scripts.map(({ id, text }) => {
    const asked = {
      script_text: text,
      voice_id: chosenVoice(view)?.id,
      speed,
      volume,
      ...(emotionId && { emotion_id: emotionId }),
    };
    return { id, text, asked, signature: digitalHumanRequestSignature('tts', asked) };
  });
}

type AudioOrder = ReturnType<typeof audioOrders>[number];
const signaturesOf = (orders: readonly AudioOrder[]) => orders.map(({ signature }) => signature);

/** One paid audio for each text. */
export function createAudioBatch(work: PresenterBase, requests: PaidRequests, queries: TaskQueries) {
  const { apiClient, view, show, isWanted } = work;
  const memory = createBatchMemory(requests, 'tts', () => view.getState().audios, work.now);

  /** While they leave, what is said of them stays. */
  let leaving: readonly AudioOrder[] | undefined;

  function shownOrders(): AudioOrder[] {
    const form = view.getState();
    const voiced = work.voiced().map(({ text }) => text);
    return audioOrders(form, scriptsToVoice(form, voiced));
  }

  /** What the next press pays for: its price, its count and every word about it follow from this. */
  function audiosDue(): readonly AudioOrder[] {
    if (leaving) return leaving;
    const orders = shownOrders();
    const due = memory.due(signaturesOf(orders));
    return orders.filter(({ signature }) => due.includes(signature));
  }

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
    const orders = shownOrders();
    const refused = work.availability().refusals.audio() || (chosenVoice(view.getState()) ? '' : noVoiceText);
    if (refused) return show(refused, 'danger');
    if (orders.length === 0) return show('请先填写或生成口播文案。', 'danger');

    await work.during('tts', async () => {
      leaving = audiosDue();
      const batch = memory.begin(signaturesOf(orders));
      const earlierTicks = view.getState().selectedAudioIds;
      let ordered = 0;
      let current = orders[0];
      try {
        for (const order of orders) {
          current = order;
          if (!(await requests.mayLeave())) return;
          const { text, asked, signature } = order;
          if (batch.skips(signature)) continue;
          const clientRequestId = makeDigitalHumanRequestId('dh-tts');
          const body = { client_request_id: clientRequestId, ...asked };
          batch.sent(signature, clientRequestId);
          const request = { kind: 'tts', clientRequestId, signature, body } as const;
          const reply = await requests.send(request, apiClient.submitDigitalHumanTtsTask);
          if (!isWanted()) return;
          ordered++;
          noteOrdered(order, earlierTicks);
          take(mergeTaskRecord({ script: text, ...body }, reply));
        }
        batch.end();
        view.setState({ notice: batch.notice('音频生成任务', ordered) });
      } catch (error) {
        batch.end(isRefused(error, 'presenter'));
        if (current && error instanceof UncertainOutcome) noteOrdered(current, earlierTicks);
        showFailure(error, current === orders.at(-1));
      } finally {
        leaving = undefined;
      }
    });
  }

  /** Films are made of what is ordered last: he ticks it once it is there. */
  function noteOrdered({ id, text }: AudioOrder, earlierTicks: readonly string[]): void {
    work.selectAudios(view.getState().selectedAudioIds.filter((ticked) => !earlierTicks.includes(ticked)));
    work.change(({ written }) => (written?.id === id ? { written: { id, text } } : {}));
  }

  function take(record: TaskRecord): void {
    const taskId = taskIdOf(record);
    if (!taskId) return; // the sweep finds it
    work.changeAudios((audios) => upsertAudioRecord(audios, record));
    work.selectAudios([...view.getState().selectedAudioIds, taskId]);
    void queries.queryAudioTask(taskId);
  }

  return {
    submitAudioBatch,
    audioWarning: () => memory.warning(signaturesOf(shownOrders())),

    audiosDue,

    /** What the seller reads while his text isn't among those that are voiced. */
    leftOutText(): string {
      const due = audiosDue();
      const isLeftOut = isUnlisted(view.getState()) && due.some(({ id }) => id !== fieldDraftId);
      return isLeftOut ? `将为文案清单中的 ${due.length} 条文案配音，不含当前文案` : '';
    },
  };
}

export type AudioBatch = ReturnType<typeof createAudioBatch>;
