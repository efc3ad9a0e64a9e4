import { useStore } from 'zustand';
import { publicText } from '../../core/api/error-texts/customer-message.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import { Button, classes, Message } from '../../ui/index.ts';
import s from './package-page.module.css';
import type { PackageParts } from './package-parts.ts';
import { packageStepOrder, packageSteps } from './package-steps.ts';
import { isBusy } from './package-work.ts';

/** Requests on the newer road that are under way, and those that never left, step by step. These can be given up. */
export function PendingPackages({ outputRoot, ...page }: PackageParts & { outputRoot: string }) {
  const { work } = page;
  const workflows = useStore(work.view, (view) => view.workflows);
  const busy = useStore(work.view, isBusy);
  const isPreparing = useStore(work.view, (view) => view.isPreparing);
  const lines = packageStepOrder.filter((step) => workflows[step].pending.length > 0 || workflows[step].message);
  if (lines.length === 0) return null;
  const isLeft = packageStepOrder.some((step) => workflows[step].pending.some(isUnsent));
  return (
    <section aria-label="任务处理中" className={s.pending}>
      {lines.map((step) => {
        const { pending, message, hasFailed, busy: isAtWork } = workflows[step];
        // What hasn't left yet is about to, while the page is at work with it.
        const left = isPreparing || isAtWork ? 0 : pending.filter(isUnsent).length;
        const counts = [
          pending.length > left && `${pending.length - left} 个处理中`,
          left > 0 && `${left} 个未提交、未扣点`,
        ];
        const cancel = pending.some(isUnsent) && (
          <Button kind="quiet" size="xs" danger onClick={() => void work.cancelUnsent(step)}>
            取消未提交请求
          </Button>
        );
        return (
          <Message
            key={step}
            bare
            busy={pending.length > 0 && !pending.every(isUnsent)}
            tone={hasFailed ? 'danger' : undefined}
            action={cancel}
          >
            {`${packageSteps[step].label}：${[...counts, publicText(message)].filter(Boolean).join(' · ')}`}
          </Message>
        );
      })}
      {isLeft && !busy && !work.isBatchIntact() && (
        <p className={classes('hint', s.left)}>
          部分任务尚未提交；可取消未提交的请求。
          <RestOfForm {...page} outputRoot={outputRoot} />
        </p>
      )}
    </section>
  );
}

/** What is left may be of other products than those on the page, for which the press would pay as a whole. */
function RestOfForm({ work, form, outputRoot }: PackageParts & { outputRoot: string }) {
  const order = useStore(form.state);
  return work.sendsRest({ ...order, outputRoot }) && '再次点击“开始生成”只提交这一部分。';
}
