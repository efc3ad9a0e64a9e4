/*
 * Starts runs and takes up those that were left, and merges each update into the conversation that
 * owns the run. Both ways go through follow, which lets one piece of work per run id proceed and
 * hands it the context. lookAfter goes over the stored runs and recovers the open ones when the
 * throttle allows it.
 */
import { createRecoveryPollThrottle } from '../../core/tasks/older-requests/poll-throttle.ts';
import { type AgentConversation, type AgentImageAction, type AgentImageRun, newAgentId } from '../conversation.ts';
import { isFinalTask, recoverAgentImageRun, startAgentImageRun } from './image-run.ts';
import { applyAgentRun } from './merge-run.ts';
import type { PlannerBase } from './planner-base.ts';
import type { AgentRunContext } from './run-context.ts';

/** Pictures that answers of the service have made. A rehearsal makes none. */
export function createPlannerRuns(base: PlannerBase) {
  const throttle = createRecoveryPollThrottle(base.clock.now);
  /** Being started or taken up again. */
  const busy = new Set<string>();

  const merge = (run: AgentImageRun) => base.change(run.conversationId, (one) => applyAgentRun(one, run));

  /** One piece of work for each run at a time. */
  async function follow(id: string, fallback: string, work: (context: AgentRunContext) => Promise<AgentImageRun>) {
    const { online, outputDir, isCurrent } = base;
    // The id is added before the first await, so a second call for the same run returns at once,
    // even within the same loop of lookAfter.
    if (!online || busy.has(id)) return;
    busy.add(id);
    try {
      // The output folder is read once per piece of work, while isCurrent still looks at the live
      // base and notices a later change.
      const run = await work({ ...base, ...online, outputDir: outputDir(), isCurrent, onUpdate: merge });
      // write throws for a base that is no longer current, so the last merge is skipped then.
      if (isCurrent()) merge(run);
    } catch (error) {
      base.fail(error, fallback);
    }
    busy.delete(id);
  }

  async function recover(run?: AgentImageRun): Promise<void> {
    if (!run) return;
    await follow(run.id, '查询失败', (context) => recoverAgentImageRun(run, context));
    throttle.finish(run.id, true);
  }

  return {
    recover,

    start(action: AgentImageAction, { id: conversationId, assets }: AgentConversation): Promise<void> {
      const id = newAgentId();
      return follow(id, '图片任务未能开始，请稍后重试', (context) =>
        startAgentImageRun(action, assets, context, id, conversationId),
      );
    },

    /** Takes up runs that were left, each at its own pace. */
    lookAfter(): void {
      if (!base.online || !base.isCurrent()) return;
      for (const run of base.view.getState().conversations.flatMap(({ runs }) => runs)) {
        // A task is open if it is not final and can still be asked about, by task id or by a
        // lookup of its request. One that never left, still 'unconfirmed', does not qualify.
        const isOpen = run.tasks.some(
          (task) => !isFinalTask(task) && (task.taskId || task.generationSubmissionState === 'unknown'),
        );
        // A run marked 'failed' is not passed over here as long as one of its tasks is open; only
        // 'completed' ends the matter by itself.
        if (run.state === 'completed' || !isOpen || busy.has(run.id)) continue;
        if (throttle.begin(run.id)) void recover(run);
      }
    },
  };
}
