/*
 * Builds the run shown beside the copy, in its fresh and failed forms, and words the errors of a
 * generation.
 */
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { pointsSettledNote } from '../../core/tasks/image-requests/point-prices.ts';
import { createRuntime, setRuntimeStep, type TaskRuntime } from '../../core/tasks/run-steps.ts';

export const copyRuntime = (): TaskRuntime =>
  createRuntime(['检查填写内容', '生成文案', '接收文案结果', '整理文案结果']);

/** For entries that are refused before anything is sent. */
export function failedCopyRuntime(message: string): TaskRuntime {
  return { ...setRuntimeStep(copyRuntime(), 0, 'failed', message), status: 'failed', message };
}

/**
 * The entries passed here, so step 0 is done and step 1 carries the failure.
 */
export function failedCopyGenerationRuntime(message: string): TaskRuntime {
  const checked = setRuntimeStep(copyRuntime(), 0, 'done', '填写内容已确认');
  return {
    ...setRuntimeStep(checked, 1, 'failed', message),
    status: 'failed',
    message,
    estimatedPoints: pointsSettledNote,
  };
}

export function copyGenerationErrorText(error: unknown): string {
  const text = messageForSeller(error);
  if (/接口暂不可用|HTTP 40[45]|HTTP 501/i.test(text)) return '文案生成暂不可用，请稍后重试';
  // Only the English refusal is replaced; a text that already says 余额不足 keeps the service's own
  // words.
  return /insufficient balance/i.test(text) && !text.includes('余额不足') ? '主账号余额不足，请充值后再试' : text;
}
