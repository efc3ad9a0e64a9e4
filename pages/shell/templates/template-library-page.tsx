/*
 * Lists the saved templates of one workspace page at a time and opens a dialog to edit one. The
 * page itself only decides whether the library is mounted, and the lock panel stays in the toolbar
 * either way. Inside, the business mode gives the groups, one filter over the saved templates
 * gives both their counts and their cards, and the state of the first sync picks the words for an
 * empty group.
 */
import { LayoutTemplate } from 'lucide-react';
import { useState } from 'react';
import { useTemplateLibraryLocked } from '../../forms/templates/template-lock.ts';
import { TemplateLockPanel } from '../../forms/templates/template-lock-panel.tsx';
import type { TemplateRecord } from '../../forms/templates/template-record.ts';
import { templatesForPage } from '../../forms/templates/template-store.ts';
import { useSavedTemplates } from '../../forms/templates/use-saved-templates.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { Empty, GalleryPage, SectionHead, Wall } from '../../ui/index.ts';
import { TemplateCard } from './template-card.tsx';
import { TemplateEditDialog } from './template-edit-dialog.tsx';
import { type TemplateGroup, templateLibraryGroups } from './template-groups.ts';
import s from './template-library.module.css';
import { useFirstSync } from './use-first-sync.ts';

type LibraryProps = Pick<WorkspacePageProps, 'title' | 'active' | 'businessMode' | 'apiClient' | 'session'>;

export function TemplateLibraryPage({ title, session, ...library }: LibraryProps) {
  const isLocked = useTemplateLibraryLocked();
  // A locked library is not merely hidden but unmounted: its chosen group and open dialog are
  // gone, and after unlocking it starts again from its first state.
  return (
    <GalleryPage title={title} tools={<TemplateLockPanel session={session} />}>
      {!isLocked && <TemplateLibrary {...library} />}
    </GalleryPage>
  );
}

/**
 * The keys are the states that useFirstSync returns, so a new state there needs its texts here.
 * Only "read" means that there really are no templates.
 */
const noTemplates = {
  read: { title: '暂无已保存模板', advice: '在对应工作区点击“保存模板”，输入名称后会出现在这里。' },
  reading: { title: '正在读取模板', advice: '' },
  unread: { title: '未能读取云端模板', advice: '请检查网络，重新打开本页后会再次读取。' },
  unstored: { title: '未能读取云端模板', advice: '请检查本地存储空间，重新打开本页后会再次读取。' },
};

function TemplateLibrary({ active, businessMode, apiClient }: Omit<LibraryProps, 'title' | 'session'>) {
  const templates = useSavedTemplates();
  // Looked up on each render but shown only when the chosen group is empty: templates already
  // stored here appear even while the sync still runs.
  const nothing = noTemplates[useFirstSync({ active, apiClient })];
  const [chosenPage, setChosenPage] = useState('product');
  // Holds the record as it was when editing began; undefined means that no dialog is open.
  const [edited, setEdited] = useState<TemplateRecord>();
  const groups = templateLibraryGroups(businessMode);
  const templatesOf = ({ page }: TemplateGroup) => templatesForPage(page, businessMode, templates);
  // Undefined when this business mode has no group for the chosen page. Then no button is marked
  // and the section is left out, until another group is pressed.
  const chosen = groups.find(({ page }) => page === chosenPage);
  // A card's version is its place in this list plus one, so the first is 1. It is counted per
  // group and shifts when the list does.
  const shown = chosen ? templatesOf(chosen) : [];

  return (
    <div className={s.library}>
      <nav className={s.groups} aria-label="选择项目">
        <h2>选择项目</h2>
        <p>按工作区筛选模板。</p>
        {groups.map((group) => (
          <button
            key={group.page}
            type="button"
            aria-current={group === chosen || undefined}
            title={group.summary}
            onClick={() => setChosenPage(group.page)}
          >
            <b className="cut">{group.title}</b>
            <span className="num">{templatesOf(group).length} 个</span>
            <small className="cut">{group.summary}</small>
          </button>
        ))}
      </nav>
      {chosen && (
        <section className={s.templates}>
          <SectionHead title={chosen.title} note={chosen.summary} end={`${shown.length} 个`} />
          {shown.length === 0 ? (
            <Empty icon={LayoutTemplate} title={nothing.title}>
              {nothing.advice}
            </Empty>
          ) : (
            <Wall min={260}>
              {shown.map((template, place) => (
                <TemplateCard
                  key={template.clientTemplateId}
                  template={template}
                  version={place + 1}
                  client={apiClient}
                  onEdit={setEdited}
                />
              ))}
            </Wall>
          )}
        </section>
      )}
      {edited && <TemplateEditDialog template={edited} client={apiClient} onClose={() => setEdited(undefined)} />}
    </div>
  );
}
