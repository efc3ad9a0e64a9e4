/*
 * Shows the prompt part of the set designer: a head with the buttons for an analysis, a field for
 * notes, and a numbered list with a row for each picture. All of them work on the one state that
 * `work` holds: they read it through selectors given to `useDesigner`, and send changes back
 * through methods of `work`. Just the open popover and the history of the notes are kept here. The
 * images that can be cited are worked out once in the table and handed on, so that notes and rows
 * go by the same list.
 */
import { AtSign } from 'lucide-react';
import { useMemo, useRef, useState } from 'react';
import type { ComposerImage } from '../../forms/composer/composer-image.ts';
import { ComposerPicture } from '../../forms/composer/composer-picture.tsx';
import { PromptEditor, type PromptEditorHandle } from '../../forms/composer/editor/prompt-editor.tsx';
import { PromptHistory } from '../../forms/composer/editor/prompt-history.ts';
import { Badge, Button, IconButton, Popover, useConfirm } from '../../ui/index.ts';
import { analysisBlocker } from './button-rules.ts';
import { type DesignerState, isBusy, typedPrompts } from './designer-state.ts';
import type { DesignerWork } from './designer-work.ts';
import { citedImages, productsOf } from './materials.ts';
import { PromptRowView } from './prompt-row.tsx';
import s from './prompt-table.module.css';
import { tokenText } from './token-text.ts';
import { useDesigner } from './use-designer-work.ts';

/** One prompt for each picture of the set, written by hand or by the service. */
export function PromptTable({ work }: { work: DesignerWork }) {
  const materials = useDesigner(work, (state) => state.materials);
  // The length is enough: a row is handed its number, counted from 1, and not its text.
  const count = useDesigner(work, (state) => state.rows.length);
  // Keeps the same array until the photos change, so the notes and the rows don't get a new list
  // with each render.
  const images = useMemo(() => citedImages(materials), [materials]);
  return (
    <>
      <PromptHead work={work} />
      <NotesField work={work} images={images} />
      <ol className={s.rows} aria-label="逐图提示词">
        {Array.from({ length: count }, (_, place) => (
          <PromptRowView key={String(place + 1)} work={work} index={place + 1} images={images} />
        ))}
      </ol>
    </>
  );
}

/** The word for an analysis that is under way. */
function analysisWord({ pending }: DesignerState): string {
  // The empty word doubles as "no analysis is running" for `headNote` and for the button. A
  // pending analysis that is neither being submitted nor has a task id gives it as well.
  if (pending?.kind !== 'analysis') return '';
  if (pending.status === 'submitting') return '提交中';
  return pending.taskId ? '分析中' : '';
}

/** How the rows are filled, or why the service can't write them just now. */
function headNote(state: DesignerState): string {
  // Without a product, or while something is under way, no reason is asked for, and the choice
  // below falls through to the general hint.
  const isAsked = productsOf(state.materials).length > 0 && !isBusy(state) && !analysisWord(state);
  const reason = isAsked ? analysisBlocker(state) : '';
  // The line above the main button has room for all of it.
  if (reason && state.message.endsWith(reason)) return '';
  // A reason comes first. Once there is an analysis id the hint goes too, and the head leaves out
  // the paragraph for an empty note.
  return reason || (state.analysisId ? '' : '按套图数量逐张填写提示词即可生成；也可先分析商品图再编辑。');
}

function PromptHead({ work }: { work: DesignerWork }) {
  const isAnalysed = useDesigner(work, (state) => state.analysisId !== '');
  const isStale = useDesigner(work, (state) => state.isStale);
  const busy = useDesigner(work, isBusy);
  const blocker = useDesigner(work, analysisBlocker);
  // Shown as the busy text of the button. It also keeps the button from being disabled by a
  // blocker while the analysis runs.
  const word = useDesigner(work, analysisWord);
  const note = useDesigner(work, headNote);
  const confirm = useConfirm();

  async function analyse() {
    // Read at the moment of the press, so the question names what is typed by then: rows 2 and 5
    // give "第 2、5 张".
    const typed = typedPrompts(work.view.getState());
    const question = {
      title: '替换已填写的提示词？',
      body: `第 ${typed.join('、')} 张的提示词会换成分析结果。`,
      action: '分析并替换',
      danger: true,
    };
    // With nothing typed there is nothing to lose, and no question is asked. Whoever declines it
    // leaves the prompts as they are.
    if (typed.length === 0 || (await confirm(question))) await work.startAnalysis();
  }
  return (
    <header className={s.head}>
      <h2>逐图提示词</h2>
      {note && (
        <p className="hint cut" title={note}>
          {note}
        </p>
      )}
      {isStale && <Badge state="wait">分析结果已过期，请重新分析</Badge>}
      <span className={s.actions}>
        {isAnalysed && (
          <Button size="s" disabled={busy} onClick={work.writeByHand}>
            改为手动输入
          </Button>
        )}
        <Button
          size="s"
          kind="primary"
          title={blocker}
          disabled={blocker !== '' && !word}
          busy={word}
          onClick={analyse}
        >
          分析商品图
        </Button>
      </span>
    </header>
  );
}

function NotesField({ work, images }: { work: DesignerWork; images: readonly ComposerImage[] }) {
  const notes = useDesigner(work, (state) => state.notes);
  const editor = useRef<PromptEditorHandle>(null);
  // The initialiser runs once for this field, so the history outlives its renders. A plain `new
  // PromptHistory()` in the body would start an empty one each time.
  const [history] = useState(() => new PromptHistory());
  const [isOpen, setOpen] = useState(false);
  return (
    <div className={s.notes}>
      <PromptEditor
        ref={editor}
        aria-label="补充说明（支持 @ 图片引用）"
        placeholder="例如：突出高级质感，目标人群年轻女性，参考 @图片1"
        prompt={notes}
        images={images}
        rules={tokenText}
        history={history}
        editable
        onChange={work.changeNotes}
      />
      {images.length > 0 && (
        <Popover
          label="引用图片候选"
          align="end"
          open={isOpen}
          onOpenChange={setOpen}
          trigger={<IconButton size="xs" icon={AtSign} label="引用图片候选" />}
        >
          <ul className={s.candidates}>
            {images.map((image) => (
              <li key={image.id}>
                <button
                  type="button"
                  onClick={() => {
                    setOpen(false);
                    // Goes through the editor's handle, not through `notes`: the new text then
                    // comes back by `onChange` like typed text.
                    editor.current?.insertReference(image);
                  }}
                >
                  <ComposerPicture image={image} />
                  {image.label}
                  <span className="hint">{image.fileName}</span>
                </button>
              </li>
            ))}
          </ul>
        </Popover>
      )}
    </div>
  );
}
