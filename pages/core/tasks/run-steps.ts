/*
 * Keeps the list of steps as plain values: each change gives a new runtime and leaves the old one
 * as it was. A runtime starts with all steps pending, and setRuntimeStep moves it on by position.
 * The overall status and message are separate from the steps, so callers set them themselves.
 */
import type { RuntimeStep, RuntimeStepStatus } from '../base/stored-generation-task.ts';

const statusLabels = {
  idle: '等待生成',
  validating: '校验素材',
  uploading: '上传素材',
  submitting: '提交任务',
  generating: '生成中',
  submitted: '已提交',
  completed: '已完成',
  failed: '生成失败',
};

/** The step list beside a submit button: live while the page works, rebuilt from the stored task later. */
export interface TaskRuntime {
  status: keyof typeof statusLabels;
  /** The line under the steps. */
  message: string;
  logs: readonly RuntimeStep[];
  taskId?: string;
  estimatedPoints?: string | number;
  chargedPoints?: string | number;
}

/**
 * A Map, because any string may be asked for: a plain object would answer "constructor" with
 * something inherited.
 */
const runtimeStepLabels = new Map(Object.entries(statusLabels));

export function runtimeStepLabel(status: string): string | undefined {
  return runtimeStepLabels.get(status);
}

export const defaultStepLabels: readonly string[] = [
  '读取素材',
  '上传素材',
  '提交任务',
  '等待服务端返回',
  '本地处理结果',
];

/**
 * Also the mark of a step not yet reached: timeOfStep compares with it, so a pending step must
 * carry exactly this text.
 */
const noTime = '--:--:--';

export const pendingStep = (label: string): RuntimeStep => ({ label, status: 'pending', time: noTime });

export function createRuntime(labels: readonly string[] = defaultStepLabels): TaskRuntime {
  return { status: 'idle', message: '等待提交任务', logs: labels.map(pendingStep) };
}

/** For input that is refused before anything is sent. */
export function validationRuntime(message: string): TaskRuntime {
  return { ...setRuntimeStep(createRuntime(), 0, 'failed', message), status: 'failed', message };
}

export function timeOfDay(date: Date): string {
  return [date.getHours(), date.getMinutes(), date.getSeconds()].map((part) => String(part).padStart(2, '0')).join(':');
}

export const nowText = (): string => timeOfDay(new Date());

/** A step keeps the time at which it was first reached. */
export const timeOfStep = (step: RuntimeStep, otherwise: () => string): string =>
  step.time === noTime ? otherwise() : step.time;

/**
 * Leaving out `detail` clears the one the step had. An index past the end turns every step done
 * except failed ones.
 */
export function setRuntimeStep(
  runtime: TaskRuntime,
  index: number,
  status: RuntimeStepStatus,
  detail?: string,
): TaskRuntime {
  const logs = runtime.logs.map((step, position): RuntimeStep => {
    // Later steps stay untouched even when an earlier one is set again.
    if (position > index || (position < index && step.status === 'failed')) return step;
    const time = timeOfStep(step, nowText);
    return position === index ? { label: step.label, status, time, detail } : { ...step, status: 'done', time };
  });
  return { ...runtime, logs };
}

/**
 * Once submitted or generating, a runtime no longer counts as busy.
 */
export function isRuntimeBusy(runtime: TaskRuntime): boolean {
  return ['validating', 'uploading', 'submitting'].includes(runtime.status);
}
