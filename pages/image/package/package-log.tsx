/*
 * Shows the lines of the run's log and, beneath them, the current notice unless the log already
 * tells it.
 */
import { useStore } from 'zustand';
import { publicText } from '../../core/api/error-texts/customer-message.ts';
import { useNotice } from '../../forms/use-notice.ts';
import { SectionHead, WorkMessage } from '../../ui/index.ts';
import s from './package-page.module.css';
import type { PackageParts } from './package-parts.ts';

/** What the run has said, the newest line first. */
export function PackageLog({ work, form, outputRoot }: PackageParts & { outputRoot: string }) {
  const { log, isRunning } = useStore(work.view);
  const { message, hasFailed } = useNotice({ ...useStore(form.state), outputRoot }, work.notice);
  // While the run goes on, its newest line says the same.
  const isToldAbove = isRunning && log[0]?.endsWith(message);
  return (
    <>
      <section className={s.log}>
        <SectionHead title="当前日志" />
        {log.length > 0 ? <pre className="code">{log.join('\n')}</pre> : <p className="hint">暂无日志</p>}
      </section>
      {message && !isToldAbove && (
        <div className={s.said}>
          <WorkMessage message={publicText(message)} hasFailed={hasFailed} />
        </div>
      )}
    </>
  );
}
