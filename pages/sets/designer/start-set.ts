/*
 * Turns a press into an order and hands it to one of two runs. Both presses first gather a reason
 * against ordering; if there is one, it is shown as a remark and nothing is sent. Otherwise the
 * page state, the prepared rows and the output folder go into one order, and its model decides
 * whether the per-image workflow or the older route takes it.
 */
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { canContinue, generationBlocker, regenerationBlocker } from './button-rules.ts';
import type { DesignerBase } from './designer-base.ts';
import { slotKey } from './designer-state.ts';
import { preparedRow } from './materials.ts';
import type { OlderSetRun } from './older-set-run.ts';
import type { Parking } from './parking.ts';
import type { PerImageWorkflow } from './per-image-workflow.ts';
import type { SetOrder } from './set-records.ts';
import { setDraftKey } from './set-request.ts';

interface Roads {
  perImageWorkflow: PerImageWorkflow;
  older: OlderSetRun;
  parking: Parking;
  /** An analysis is leaving just now. */
  isSubmitting: () => boolean;
}

/** The two presses that cost points. What is ordered is the page as it was then. */
export function createSetStart(base: DesignerBase, { perImageWorkflow, older, parking, isSubmitting }: Roads) {
  /** Why nothing can be ordered, beside what the page shows already. */
  function refusal(reason: string): string {
    if (!base.session()?.access_token) return '请先登录Pelorin';
    return reason || (base.outputDir() ? '' : '请先选择保存目录');
  }

  async function startSetGeneration(): Promise<void> {
    const state = base.state();
    const draftKey = setDraftKey(state, base.ownerKey);
    // `parkCurrentRecord` stands last because `||` stops at the first text: a press refused for
    // another reason never reaches it. Whatever text it returns stops the order too.
    const reason =
      refusal(generationBlocker(state, draftKey)) ||
      (isSubmitting() ? '任务提交中' : '') ||
      (canContinue(state, draftKey) ? '' : parking.parkCurrentRecord('generation'));
    if (reason) {
      base.remark(reason);
      return;
    }
    const rows = state.rows.map((row) => preparedRow(row, state));
    const order: SetOrder = { state, rows, draftKey, outputDir: base.outputDir() };
    await send(order);
  }

  async function regenerateSetImage(index: number): Promise<void> {
    const state = base.state();
    const row = state.rows.find((one) => one.index === index);
    if (!row) return;
    const reason = refusal(regenerationBlocker(state, row));
    if (reason) {
      base.remark(reason);
      return;
    }
    const slot = slotKey(state, index);
    const order: SetOrder = {
      state,
      rows: [preparedRow(row, state)],
      draftKey: '',
      outputDir: base.outputDir(),
      remade: index,
    };
    // The slot is marked before the first wait, and `finally` unmarks it even if sending throws.
    base.set({ regenerating: [...state.regenerating, slot] });
    try {
      await send(order, `${base.account.generation}:${slot}`);
    } finally {
      // The state is read afresh here, since other images may have joined or left the list during
      // the wait; the older `state` would undo that.
      base.set({ regenerating: base.state().regenerating.filter((key) => key !== slot) });
    }
  }

  async function send(order: SetOrder, regenerationKey?: string): Promise<void> {
    perImageWorkflow.endRefusal();
    if (isOnNewerRoad(order.state.model)) await perImageWorkflow.beginOmbrix35SetRun(order, regenerationKey);
    else await older.runOlderRouteSet(order);
  }

  return { startSetGeneration, regenerateSetImage };
}
