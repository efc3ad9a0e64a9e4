import { isRuntimeBusy, runtimeStepLabel, type TaskRuntime } from '../core/tasks/run-steps.ts';
import { Button } from '../ui/index.ts';

/**
 * Sends its form. It works again as soon as the task is sent: a page that allows one task at a time refuses the next
 * one itself.
 */
export function SubmitActionButton({ label, runtime }: { label: string; runtime: TaskRuntime }) {
  const busy = isRuntimeBusy(runtime) && runtimeStepLabel(runtime.status);
  return (
    <Button type="submit" kind="spend" size="l" wide busy={busy}>
      {label}
    </Button>
  );
}
