import type { ReactNode } from 'react';
import { SectionHead } from '../../ui/index.ts';
import s from './results-head.module.css';

/** Above the wall of results, once there are some. */
export function ResultsHead({ count, note, children }: { count: number; note: string; children?: ReactNode }) {
  if (count === 0) return null;
  return (
    <div className={s.head}>
      <SectionHead title="生成结果" note={`${count} · ${note}`} end={children} />
    </div>
  );
}
