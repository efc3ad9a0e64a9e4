import { OlderButton } from '../ui/index.ts';
import s from './presenter.module.css';
import type { StepProps } from './step-props.ts';

/** Ends a list. A press goes on with both, whichever it ends. */
export function OlderTasks({ of, work, view }: Pick<StepProps, 'work' | 'view'> & { of: '音频' | '视频' }) {
  const { audios, videos, loading, hasFailed } = view.older;
  const hasOlder = of === '音频' ? audios : videos;
  return (
    hasOlder && (
      <OlderButton of={of} className={s.older} loading={loading} hasFailed={hasFailed} onClick={work.loadOlder} />
    )
  );
}
