/*
 * Draws the guide: a panel with lines and a picture for each manual section, and a button that
 * calls onReturn. Titles and lines double as React keys, so titles must differ throughout, and
 * lines within their section. Pictures are loaded lazily, so opening the guide needn't fetch them
 * all.
 */
import { ArrowLeft } from 'lucide-react';
import { Button, OverviewPage, Panel } from '../../ui/index.ts';
import type { PageInputs } from '../navigation/page-inputs.ts';
import s from './guide-page.module.css';
import { manualSections } from './manual-sections.ts';

export function GuidePage({ onReturn }: Pick<PageInputs, 'onReturn'>) {
  return (
    <OverviewPage
      title="使用指南"
      actions={
        <Button icon={ArrowLeft} onClick={onReturn}>
          返回原页面
        </Button>
      }
    >
      {manualSections.map(({ title, lines, image }) => (
        <div key={title} className={s.section}>
          <Panel title={title}>
            <div className={s.lines}>
              {lines.map((line) => (
                <p key={line}>{line}</p>
              ))}
            </div>
            <img className={s.picture} src={image} alt={title} loading="lazy" draggable={false} />
          </Panel>
        </div>
      ))}
    </OverviewPage>
  );
}
