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
    const body = {
      script_text: text,
      voice_id: chosenVoice(view)?.id,
      speed,
      volume,
      ...(emotionId && { emotion_id: emotionId }),
    };
    return { id, text, body, signature: digitalHumanRequestSignature('tts', body) };
  });
}

type AudioOrder = ReturnType<typeof audioOrders>[number];
const signaturesOf = (orders: readonly AudioOrder[]) => orders.map(({ signature }) => signature);

/** One paid audio for each text. */
export function createAudioBatch(work: PresenterBase, requests: PaidRequests, queries: TaskQueries) {
  const { apiClient, view, show, isWanted } = work;
  const memory = createBatchMemory(requests, 'tts', () => view.getState().audios, work.now);

  /** While its orders leave, what is said of a press stays. */
  let leaving: ReturnType<typeof nextPress> | undefined;

  /** What it pays for: price, count and every word about it follow from this. */
  function nextPress() {
    const form = view.getState();
    const voiced = work.voiced();
    const textsOf = (audios: typeof voiced) => audios.map(({ text }) => text);
    const orders = audioOrders(form, scriptsToVoice(form, textsOf(voiced)));
    const signatures = signaturesOf(orders);
    const made = textsOf(voiced.filter(({ taskId }) => taskId));
    const done = signaturesOf(orders.filter(({ text }) => made.includes(text)));
    const isAgain = done.length === orders.length;
    // While a text has no audio, or nobody knows it, those that have one are left alone, whichever voice is chosen now.
    const left = isAgain ? [] : done;
    const dueSignatures = memory.due(signatures, left);
    const due = orders.filter(({ signature }) => dueSignatures.includes(signature));
    return { orders, left, due };
  }

  const shownPress = () => leaving ?? nextPress();
  const audiosDue = (): readonly AudioOrder[] => shownPress().due;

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
    const press = nextPress();
    const { orders, left } = press;
    const refused = work.availability().refusals.audio() || (chosenVoice(view.getState()) ? '' : noVoiceText);
    if (refused) return show(refused, 'danger');
    if (orders.length === 0) return show('请先填写或生成口播文案。', 'danger');

    await work.during('tts', async () => {
      leaving = press;
      const batch = memory.begin(signaturesOf(orders), left);
      const earlierTicks = view.getState().selectedAudioIds;
      let ordered = 0;
      let current = orders[0];
      try {
        for (const order of orders) {
          current = order;
          if (!(await requests.mayLeave())) return;
          const { text, signature } = order;
          if (batch.skips(signature)) continue;
          const clientRequestId = makeDigitalHumanRequestId('dh-tts');
          const body = { client_request_id: clientRequestId, ...order.body };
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

  /**
   * Films are made of what is ordered last: he ticks it once it is there. The first voice of the list becomes his own with
   * the order: later the service may put another one before it.
   */
  function noteOrdered({ id, text, body }: AudioOrder, earlierTicks: readonly string[]): void {
    work.selectAudios(view.getState().selectedAudioIds.filter((ticked) => !earlierTicks.includes(ticked)));
    work.change(({ written, voiceId }) => ({
      voiceId: voiceId || (body.voice_id ?? ''),
      written: written?.id === id ? { id, text } : written,
    }));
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
    audiosDue,
    /** What the next press voices, and what is voiced already. */
    ownAudios: () => ({ things: audiosDue().map(({ text }) => text), own: memory.ownTexts() }),

    /** What the seller reads while his text isn't among those that are voiced. */
    leftOutText(): string {
      const due = audiosDue();
      const isLeftOut = isUnlisted(view.getState()) && due.some(({ id }) => id !== fieldDraftId);
      return isLeftOut ? `将为文案清单中的 ${due.length} 条文案配音，不含当前文案` : '';
    },
  };
}

export type AudioBatch = ReturnType<typeof createAudioBatch>;
