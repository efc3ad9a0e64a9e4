/*
 * Draws one place of a set: the editor for its prompt and, beside it, the picture or the state it
 * is in, with buttons to save or remake it. Each part reads the shared work through small
 * selectors, and what is typed or pressed goes back through the methods of that work. The
 * components themselves hold only the editing history and whether the large preview is open.
 */
import { memo, useState } from 'react';
import { smallPreviewAddress } from '../../../bridge/small-previews.ts';
import type { ComposerImage } from '../../forms/composer/composer-image.ts';
import { PromptEditor } from '../../forms/composer/editor/prompt-editor.tsx';
import { PromptHistory } from '../../forms/composer/editor/prompt-history.ts';
import { ResultPreviewDialog } from '../../tasks/cards/result-preview-dialog.tsx';
import { Badge, Button, Picture, Points } from '../../ui/index.ts';
import { regenerationBlocker } from './button-rules.ts';
import type { DesignerState } from './designer-state.ts';
import type { DesignerWork } from './designer-work.ts';
import type { SetSlotState } from './image-results.ts';
import s from './prompt-table.module.css';
import { estimatedPoints } from './shown-words.ts';
import { tokenText } from './token-text.ts';
import { useDesigner } from './use-designer-work.ts';

/**
 * memo compares these one by one and by identity, so the caller must pass the same images array
 * while the photos are unchanged, or each draw of the table draws the row too.
 */
type PromptRowViewProps = {
  work: DesignerWork;
  /** From 1. */
  index: number;
  /** The photos that the prompt may name. */
  images: readonly ComposerImage[];
};

/** One picture of the set. It reads its own part of the work, so that a key pressed in one row draws no other. */
export const PromptRowView = memo(function PromptRowView({ work, index, images }: PromptRowViewProps) {
  // Rows count from 0 and slots by the shown number: image 3 reads rows[2] but slots[3].
  const type = useDesigner(work, ({ rows }) => rows[index - 1]?.image_type);
  const prompt = useDesigner(work, ({ rows }) => rows[index - 1]?.prompt ?? '');
  const slot = useDesigner(work, ({ slots }) => slots[index]);
  // Made once for each mounted row; built in the body, it would be lost at every draw.
  const [history] = useState(() => new PromptHistory());
  return (
    <li className={s.row}>
      <b className="num">{index}</b>
      <div className={s.prompt}>
        <span className="hint">{type}</span>
        <PromptEditor
          ref={null}
          aria-label={`第 ${index} 张提示词`}
          placeholder={`输入第 ${index} 张图片的自定义提示词`}
          prompt={prompt}
          images={images}
          rules={tokenText}
          history={history}
          editable
          onChange={(text) => work.updateSetItem(index, text)}
        />
      </div>
      <div className={s.stage}>
        <Preview index={index} slot={slot} />
        {slot && <Tools work={work} index={index} slot={slot} />}
      </div>
      {slot?.url && slot.error && <p className={s.note}>本次生成未完成，原图已保留</p>}
    </li>
  );
});

function Preview({ index, slot }: { index: number; slot: SetSlotState | undefined }) {
  const label = `第 ${index} 张生成预览`;
  // Without a slot both status and url are undefined, which leads down to the waiting text at the
  // end.
  const { status, url, error = '生成失败', isLost } = slot ?? {};
  // Comes before the url check, so an image being remade shows its progress although the slot may
  // still hold the earlier picture.
  if (status === 'queued' || status === 'running') {
    return (
      <Picture alt={label}>
        <span>
          <Badge state={status === 'queued' ? 'idle' : 'run'} bare>
            {status === 'queued' ? '排队中' : isLost ? '正在恢复连接' : '生成中'}
          </Badge>
        </span>
      </Picture>
    );
  }
  // A picture outranks a failure: after a failed remake it stays, and the row adds its note below.
  if (url) return <Result url={url} title={`第 ${index} 张生成结果`} />;
  return (
    <Picture alt={label}>
      <span title={slot && error}>{slot ? <span className={s.failure}>{error}</span> : '待生成'}</span>
    </Picture>
  );
}

function Result({ url, title }: { url: string; title: string }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Picture src={smallPreviewAddress(url)} alt={title} onOpen={() => setOpen(true)} />
      {isOpen && <ResultPreviewDialog title={title} images={[url]} index={0} onClose={() => setOpen(false)} />}
    </>
  );
}

/** Come with pointer and focus; where there is no picture they stay. */
function Tools({ work, index, slot }: { work: DesignerWork; index: number; slot: SetSlotState }) {
  // Without a source of its own the picture is saved from its url.
  const { status, url, source = url } = slot;
  // The reason doubles as the switch: '' enables the button, any other text disables it and
  // becomes its title.
  const blocker = useDesigner(work, (state: DesignerState) => {
    const row = state.rows[index - 1];
    return row ? regenerationBlocker(state, row) : '';
  });
  // This state belongs to the whole work, so one running save disables the save button of every
  // row.
  const isSaving = useDesigner(work, ({ saved }) => saved?.isRunning === true);
  const price = useDesigner(work, (state) => estimatedPoints(state, 1));
  // Must follow the hooks, which React needs in the same order at each draw. A first image still
  // queued has no tools; a failed one without a picture gets only the remake button.
  if (!url && status !== 'failed') return null;
  // undefined leaves the attribute out, whereas false would be written as data-fixed="false" and
  // still match a selector for its presence.
  return (
    <div className={s.tools} data-fixed={!url || undefined}>
      {url && source && (
        <Button
          size="xs"
          aria-label={`保存第 ${index} 张图片`}
          disabled={isSaving}
          onClick={() => work.saveChosenSlots([{ index, url, source }])}
        >
          保存
        </Button>
      )}
      <Button
        paid
        size="xs"
        aria-label={`重新生成第 ${index} 张图片`}
        title={blocker || '使用当前提示词、素材和参数重新生成这张图片'}
        disabled={blocker !== ''}
        onClick={() => work.regenerateSetImage(index)}
      >
        重新生成 <Points>{price}</Points>
      </Button>
    </div>
  );
}
