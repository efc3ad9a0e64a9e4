/*
 * Lays out the set designer around one work object, made here from the session, the business mode
 * and the chosen folder. Every panel gets that object and none passes anything to another: what
 * one changes through work, the others read from it with useDesigner. The badge and the switch
 * between the two kinds of set follow the same way.
 */
import { useToolOutputDir } from '../../forms/use-tool-output-dir.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { Badge, PlanPage, Segmented, useConfirm } from '../../ui/index.ts';
import { pageId } from './designer-base.ts';
import { isBusy, typedPrompts } from './designer-state.ts';
import type { DesignerWork } from './designer-work.ts';
import { MaterialsPanel } from './materials-panel.tsx';
import { PromptTable } from './prompt-table.tsx';
import { type SetMode, setModeLabel } from './set-choices.ts';
import { SetDock } from './set-dock.tsx';
import { SetSettings } from './set-settings.tsx';
import { setStatusLabel } from './shown-words.ts';
import { useDesigner, useDesignerWork } from './use-designer-work.ts';

type DesignerPageProps = Pick<WorkspacePageProps, 'title' | 'businessMode' | 'apiClient' | 'session'>;

/** Up to five photos of a product become a set of 1 to 12 pictures, each from a prompt of its own. */
export function EcommerceSetDesignerPage({ title, businessMode, apiClient, session }: DesignerPageProps) {
  const [outputDir, chooseOutputDir] = useToolOutputDir(pageId, { apiClient, businessMode });
  const work = useDesignerWork({ apiClient, session, businessMode, outputDir });
  return (
    <PlanPage
      title={title}
      status={<SetState work={work} />}
      actions={<ModeSwitch work={work} />}
      materials={<MaterialsPanel work={work} />}
      fields={<SetSettings work={work} businessMode={businessMode} />}
      dock={<SetDock work={work} folder={outputDir} onFolder={chooseOutputDir} />}
    >
      <PromptTable work={work} />
    </PlanPage>
  );
}

/**
 * The span stays in the page even without a badge, so a badge that comes later is a change inside
 * a live region that is already there, which screen readers can announce.
 */
function SetState({ work }: { work: DesignerWork }) {
  const label = useDesigner(work, (state) => setStatusLabel(state).label);
  const badge = useDesigner(work, (state) => setStatusLabel(state).badge);
  return (
    <span role="status" aria-label="套图状态">
      {badge !== 'none' && <Badge state={badge}>{label}</Badge>}
    </span>
  );
}

const modes = (['main_image_set', 'detail_page_set'] as const).map((value) => ({ value, label: setModeLabel(value) }));

function ModeSwitch({ work }: { work: DesignerWork }) {
  const mode = useDesigner(work, (state) => state.mode);
  const busy = useDesigner(work, isBusy);
  const options = modes.map((option) => ({ ...option, disabled: busy }));
  const confirm = useConfirm();

  // Asks only where text would be lost: another type is chosen and at least one prompt is typed.
  // The prompts are read from the store at the click, so the switch need not follow every letter
  // typed in the table.
  async function change(chosen: SetMode) {
    const isTyped = chosen !== mode && typedPrompts(work.view.getState()).length > 0;
    const question = { title: '切换套图类型？', body: '已填写的提示词会被清空。', action: '切换', danger: true };
    // After a refusal nothing is changed, and the switch still shows the old type because its
    // value comes from the store.
    if (!isTyped || (await confirm(question))) work.changeSetMode(chosen);
  }
  return <Segmented aria-label="套图类型" value={mode} options={options} onChange={change} />;
}
