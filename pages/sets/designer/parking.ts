import type { EcommerceSetPendingTask } from '../../core/contracts/ecommerce-set/pending-request.ts';
import type { DesignerBase } from './designer-base.ts';
import { openRequest } from './set-request.ts';
import type { SetTaskFollower } from './set-task-follower.ts';

export const openRequestText = '这份套图任务正在处理，结果会自动更新';

/** After an analysis whose reply was lost: nobody can ask for it, so it bars the same one for good. */
export const wayOn = '同一商品图暂不能再次分析：可更换商品图或张数后重新分析，也可直接填写提示词。';

/** Before new work starts, the record that the page waits for moves aside, where it is still looked up. */
export function createParking(base: DesignerBase, { letGo }: SetTaskFollower) {
  function readParked(): EcommerceSetPendingTask[] | undefined {
    const parked = base.readParkedSetTasks(base.ownerKey);
    base.set({ parked: parked ?? [] });
    return parked;
  }

  /** Why new work of that kind can't start; '' when it may. */
  function parkCurrentRecord(kind: EcommerceSetPendingTask['kind']): string {
    if (!readParked()) return '本地任务记录无法读取，新任务暂未提交';
    const { pending } = base.state();
    if (pending?.status === 'submitting' || openRequest(base.state(), kind)) return openRequestText;
    if (!pending) return '';
    if (!base.parkSetTask(pending)) return '本地无法保存旧任务，新任务暂未提交';
    letGo();
    base.removePendingSetTask(pending);
    readParked();
    const left = base.readPendingSetTask(base.ownerKey);
    if (left?.clientRequestId === pending.clientRequestId) return '旧任务记录尚未保存完整，新任务暂未提交';
    base.set({ pending: undefined });
    return '';
  }

  return { readParked, parkCurrentRecord };
}

export type Parking = ReturnType<typeof createParking>;
