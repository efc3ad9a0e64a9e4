/*
 * Runs an order for social copy from press to finished text, and keeps the run, the text and the
 * messages for the page. A press passes the login and entry checks, then a question if the seller
 * has edited the present text, and only then reaches the service. The reply is parsed, merged with
 * edits made during the wait and stored; a failure changes the run and the message but leaves the
 * stored text alone. Copying reports through a notice of its own, tied to the result.
 */
import { useState } from 'react';
import { copyByAnyMeans } from '../../core/base/copy-text.ts';
import { pointsSettledNote } from '../../core/tasks/image-requests/point-prices.ts';
import { paidText } from '../../core/tasks/paid-text.ts';
import { isRuntimeBusy, setRuntimeStep } from '../../core/tasks/run-steps.ts';
import { useNotice } from '../../forms/use-notice.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { withWritten } from '../../forms/written-text.ts';
import { useConfirm } from '../../ui/index.ts';
import {
  copyGenerationErrorText,
  copyRuntime,
  failedCopyGenerationRuntime,
  failedCopyRuntime,
} from './copy-runtime.ts';
import { parseSocialCopyReply, type SocialCopyResult } from './social-copy-reply.ts';

export interface SocialCopyFacts {
  productName: string;
  category: string;
  sellingPoints: string;
  targetAudience: string;
  usageScene: string;
  offer: string;
  avoidTerms: string;
}

interface SocialCopyOrder extends SocialCopyFacts {
  platform: string;
  contentType: string;
  tone: string;
}

/** The entry that is missing, and what to say about it; undefined when the order can go out. */
export function missingFact({ productName, category, sellingPoints }: SocialCopyFacts) {
  if (!productName.trim() && !category.trim()) {
    return { field: 'productName', message: '商品名称或商品类目至少填写一个' } as const;
  }
  return sellingPoints.trim() ? undefined : ({ field: 'sellingPoints', message: '请填写核心卖点' } as const);
}

const question = {
  title: '替换改过的正文文案？',
  body: '改过的内容会换成新生成的文案。',
  action: '生成并替换',
  danger: true,
};

/**
 * Matches the four steps of copyRuntime by position, so the two lists have to change together.
 */
const doneSteps = ['填写内容已确认', '文案已生成', '已收到文案结果', '文案结果已整理'];

export function useSocialCopy(
  { apiClient, session }: Pick<WorkspacePageProps, 'apiClient' | 'session'>,
  order: SocialCopyOrder,
) {
  const [runtime, setRuntime] = useState(copyRuntime);
  const confirm = useConfirm();
  /** Stays until the next one is there: both are paid for. `written`: its body before the seller changed it. */
  const [result, setResult] = useState<SocialCopyResult & { written: string }>();
  const notice = useNotice(order);
  const copied = useNotice({ result });

  async function generate() {
    if (isRuntimeBusy(runtime)) return;
    const refusal = session?.access_token ? missingFact(order)?.message : '请先登录';
    const tell = notice.press();
    if (refusal) {
      setRuntime(failedCopyRuntime(refusal));
      tell(refusal, true);
      return;
    }
    // An empty text can go without asking, and so can one whose edits were undone, since it equals
    // `written` again.
    const isEdited = result !== undefined && result.body.trim() !== '' && result.body !== result.written;
    // Asks before the request, so a refusal costs nothing and leaves run and text as they were.
    if (isEdited && !(await confirm(question))) return;
    copied.press();
    const checked = setRuntimeStep(copyRuntime(), 0, 'done', doneSteps[0]);
    const message = '正在生成文案';
    const estimatedPoints = pointsSettledNote;
    // Marks the run busy before the request goes out, which makes generate turn away further
    // presses until it has ended.
    setRuntime({ ...setRuntimeStep(checked, 1, 'active', message), status: 'submitting', message, estimatedPoints });
    try {
      const made = parseSocialCopyReply(await paidText(apiClient.generateContentPackage(requestOf(order))));
      // What the seller has changed since the press stays above it.
      setResult((now) => {
        // `result` is the text as it was at the press, `now` the latest one. If they are equal the
        // new body replaces it, and edits made before the press were already given up in the
        // question. If they differ, both are kept: 第一篇，改过 and 第二篇 become two lines, the seller's
        // first.
        const body = now && now.body !== result?.body ? withWritten(now.body, made.body) : made.body;
        // `written` is the service's text alone, so a merged body counts as edited and the next
        // press asks first.
        return { ...made, body, written: made.body };
      });
      setRuntime(completedRuntime(made));
    } catch (error) {
      const message = copyGenerationErrorText(error);
      // Builds a failed run but never touches the result, so the earlier text stays on the page.
      setRuntime(failedCopyGenerationRuntime(message));
      tell(message, true);
    }
  }

  async function copy(label: string, text: string) {
    const trimmed = text.trim();
    const outcome = async () => ((await copyByAnyMeans(trimmed)) ? `${label}已复制` : '复制失败，请手动选择文本');
    // The notice is pressed before the copying is awaited, and its message follows once the
    // outcome is known. Blank text never reaches the clipboard.
    copied.press()(trimmed ? await outcome() : '暂无可复制内容', false, { fields: ['result'] });
  }

  return {
    runtime,
    result,
    notice,
    copyNotice: copied.message,
    generate,
    copy,
    // Does nothing while there is no result, and leaves `written` as it is, which is how an edit
    // is recognised later.
    changeBody: (body: string) => setResult((now) => now && { ...now, body }),
  };
}

function requestOf(order: SocialCopyOrder) {
  // Drops the leading "0." and keeps up to six base-36 characters. With the time in milliseconds
  // they tell apart two orders made in the same instant.
  const random = Math.random().toString(36).slice(2, 8);
  return {
    platform: order.platform,
    content_type: order.contentType,
    tone: order.tone,
    product_name: order.productName,
    category: order.category,
    selling_points: order.sellingPoints,
    target_audience: order.targetAudience,
    usage_scene: order.usageScene,
    offer: order.offer,
    avoid_terms: order.avoidTerms,
    client_request_id: `${order.platform}_content_${Date.now()}_${random}`,
  };
}

function completedRuntime({ taskId, estimatedPoints, chargedPoints }: SocialCopyResult) {
  // Starts from a fresh run and marks its steps done one after another, each with its own detail.
  const done = doneSteps.reduce(
    (runtime, detail, index) => setRuntimeStep(runtime, index, 'done', detail),
    copyRuntime(),
  );
  // An empty task number or charge is left out instead of being stored as an empty text, while a
  // missing estimate is replaced by the general note.
  return {
    ...done,
    status: 'completed' as const,
    message: '文案生成完成',
    ...(taskId && { taskId }),
    estimatedPoints: estimatedPoints || pointsSettledNote,
    ...(chargedPoints && { chargedPoints }),
  };
}
