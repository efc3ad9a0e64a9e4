/*
 * Runs a set, or single images made anew, as separate requests to the older models. The record of
 * the set and those of its images are stored first and read back; only if they are there as
 * written are the requests sent. Each is sent from the payload in its own record, so what was
 * stored and what is sent cannot differ. New and resumed images share the same words and the same
 * ending, which saves the pictures through the saver passed in.
 */
import type { Fields } from '../../core/base/read-first.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { TaskQueryRecoveryError } from '../../core/base/request-errors.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { multiImageRequestForFamily } from '../../core/contracts/multi-image/request-bodies.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { runWithConcurrency } from '../../core/tasks/concurrency.ts';
import { pointsOfReply } from '../../core/tasks/older-requests/older-replies.ts';
import {
  newOlderTask,
  type OlderTask,
  resumeOlderTask,
  runOlderTask,
} from '../../core/tasks/older-requests/older-task.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { latestImages } from '../../core/tasks/saving/latest-images.ts';
import { areStoredAsWritten } from '../../core/tasks/stored-as-written.ts';
import type { DesignerBase } from './designer-base.ts';
import { photosOfRow, promptByPlace } from './image-references.ts';
import type { SetPromptItem } from './image-types.ts';
import type { SetSaver } from './save-set.ts';
import { commonFields, imageFields, type SetOrder, setRecord } from './set-records.ts';
import type { SetView } from './set-view.ts';

const unwrittenText = '本地任务记录无法完整保存，本次未提交；请检查本地存储空间';

/** Sets of the older models: one request for each image, four at a time. All of them are written down before the first leaves. */
export function createOlderSetRun(base: DesignerBase, view: SetView, { autoSaveSetRecord }: SetSaver) {
  async function runOlderRouteSet(order: SetOrder): Promise<void> {
    // One id for the whole order. The images add their place to it, so a request can be traced
    // back to its set.
    const id = makeClientRequestId('ecommerce-set-generate', base.session());
    const images = write(order, id);
    if (!images) {
      base.showStatus('generation_failed', unwrittenText);
      return;
    }
    // An order for images made anew leaves runningSetId alone, so it neither marks a set as
    // running nor clears the mark of one that is.
    if (!order.remade) base.set({ runningSetId: id });
    view.show(id);
    // Handed to the runner so that the work can stop once the page no longer belongs to the
    // session that began it.
    const assertCurrent = () => refuseUnless(base.isWanted(), '原操作已停止');
    const send = (task: StoredGenerationTask) =>
      runOlderTask(base.apiClient, { task, body: task.regenerateRequest?.payload ?? {}, ...wordsAndEnd }, base);
    try {
      await runWithConcurrency(images, send, { assertCurrent });
    } catch {
      // Another account has signed in. What has left is looked up with the next sign-in, the rest ends there.
    }
    // Reached after an early stop as well, since the error is caught above; otherwise the set
    // would be marked as running for good.
    if (!order.remade) base.set({ runningSetId: '' });
  }

  /** Gives the images once the list of tasks holds them exactly as they will be sent; otherwise it stays as it was. */
  function write(order: SetOrder, id: string): StoredGenerationTask[] | undefined {
    const common = commonFields(base, order);
    const first = { status: '提交中', progress: 20 } as const;
    // The number is the place in this order, not the row's index: if row 7 alone is made anew, its
    // id ends in "-1". bodyOf builds its clientRequestId by the same rule, and the two must stay
    // alike for record and request to match.
    const requests = order.rows.map((row, place) => ({
      id: `${id}-${place + 1}`,
      payload: bodyOf(order, row, place, id),
    }));
    const images = requests.map(({ payload }, place) =>
      newOlderTask({
        ...common,
        ...first,
        ...imageFields(base, order, id, place),
        selectedClientModel: order.state.model,
        regenerateRequest: { submitMethod: 'generation', payload },
        message: '正在提交单张图片任务',
      }),
    );
    const set = setRecord(base, order, id, { ...first, message: '正在并行提交图片生成任务' }, common);
    // Read before writing, for two uses: the new records go in front of these, and these are put
    // back if the check fails.
    const others = base.tasks.loadGenerationTasks();
    const isWritten = base.tasks.writeGenerationTasks([set, ...images, ...others]);
    const stored = base.tasks.loadGenerationTasks();
    // A write that reports success is not enough. The list is read again and compared with the
    // requests, because an image without its full record could not be found again once it is paid
    // for.
    if (isWritten && areStoredAsWritten(stored, requests, 'generation', base.account.accountScope)) return images;
    // Takes the new records out again, so that no image seems to be under way that was never sent.
    base.tasks.writeGenerationTasks(others);
    return undefined;
  }

  function bodyOf({ state }: SetOrder, row: SetPromptItem, place: number, setId: string): Fields {
    const { model, ratio, resolution, format, materials } = state;
    const named = photosOfRow(row, materials);
    // These two models get the prompt with its tokens as they stand. For the others promptByPlace
    // rewrites it to fit the photos sent along.
    const getsNames = model === 'image_gpt' || model === 'image_nanoBanana2';
    const body = multiImageRequestForFamily({
      businessMode: base.businessMode,
      modelFamily: model === 'image_gpt' ? 'gpt' : 'nano',
      sizeTier: resolution,
      aspectRatio: ratio,
      outputCount: 1,
      userRequirements: getsNames ? row.prompt : promptByPlace(row, materials),
      urls: named.map(({ url }) => url),
      imageRefs: named.map(({ token, label, role, asset_id, url }) => ({
        placeholder: token,
        label,
        role,
        ...(asset_id && { asset_id }),
        url,
      })),
      outputFormat: format,
      clientRequestId: `${setId}-${place + 1}`,
    });
    if (getsNames) return body;
    // The request is built for a whole family, so the exact model is put in afterwards, at the top
    // and within params, whose other entries are kept.
    const params = { ...recordOrEmpty(body.params), selected_model: model, selected_client_model: model };
    return { ...body, model, params };
  }

  const wordsAndEnd: Pick<OlderTask, 'words' | 'finish'> = {
    words: {
      failure: '图片生成失败',
      accepted: () => ({ progress: 50, message: '已提交，正在等待结果' }),
      // An empty taskId, unlike a missing one, means that a request was made but its acceptance is
      // not confirmed. The seller is then told to keep it and not to order again.
      recovering: ({ submitted }) => ({
        progress: 50,
        ...(submitted?.taskId === '' && { message: '服务端受理状态未确认；请保留原请求，不要重新生成' }),
      }),
    },
    async finish(task, reply) {
      const latest = latestImages(base.apiClient, task, reply, base.clock);
      const images = await latest();
      // A finished reply without pictures is no failure. The recovery error keeps the task open to
      // be asked about again, with its id where there is one.
      if (images.length === 0) throw new TaskQueryRecoveryError(task.taskId ?? '', '结果同步中');
      const { chargedPoints } = pointsOfReply(reply);
      // The points are added only where the reply states a charge, so a missing or zero value does
      // not overwrite what the task holds. The same latest goes along as the source of the
      // pictures.
      await autoSaveSetRecord({ ...task, ...(chargedPoints && { chargedPoints }) }, images, { sources: [latest] });
    },
  };

  return {
    runOlderRouteSet,
    /** Goes on with an image that an earlier sign-in has left, while nobody else does. */
    resumeOlderRouteRegeneration: (task: StoredGenerationTask) =>
      resumeOlderTask(base.apiClient, { task, ...wordsAndEnd }, base),
  };
}

export type OlderSetRun = ReturnType<typeof createOlderSetRun>;
