import { useStore } from 'zustand';
import { publicText } from '../../core/api/error-texts/customer-message.ts';
import { SectionHead, WorkMessage } from '../../ui/index.ts';
import s from './package-page.module.css';
import type { PackageWork } from './package-work.ts';

/** What the run has said, the newest line first. */
export function PackageLog({ work }: { work: PackageWork }) {
  const { log, message, hasFailed, isRunning } = useStore(work.view);
  // While the run goes on, its newest line says the same.
  const isToldAbove = isRunning && log[0]?.endsWith(message);
  return (
    <section className={s.log}>
      <SectionHead title="当前日志" />
      {log.length > 0 ? <pre className="code">{log.join('\n')}</pre> : <p className="hint">暂无日志</p>}
      {!isToldAbove && <WorkMessage message={publicText(message)} hasFailed={hasFailed} />}
    </section>
  );
}
