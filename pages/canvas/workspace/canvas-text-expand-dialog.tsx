/*
 * Edits a card's text in a large dialog, on a draft that stays local until it is saved. The dialog
 * is open while screen.textWork is in 'expand' mode; saving goes through the workspace, whose
 * savingText flag locks the dialog meanwhile. The key on the node id starts a new draft for
 * another card.
 */
import { useState } from 'react';
import { useStore } from 'zustand';
import { Button, CloseButton, Dialog, Message, TextArea } from '../../ui/index.ts';
import { useCanvas, useNode, useScreen } from './open-canvas.tsx';

/** The text of a card with more room. */
export function CanvasTextExpandDialog() {
  const textWork = useScreen((state) => state.textWork);
  const title = useNode(textWork?.nodeId ?? '')?.title;
  if (textWork?.mode !== 'expand') return null;
  return <TextEditor key={textWork.nodeId} title={title || '文本'} text={textWork.text} />;
}

const failure = '保存失败，请重试。草稿已保留。';

function TextEditor({ title, text }: { title: string; text: string }) {
  const canvas = useCanvas();
  const busy = useStore(canvas.flights, (state) => state.savingText);
  const [draft, setDraft] = useState(text);
  const [error, setError] = useState('');

  async function save(): Promise<void> {
    setError('');
    // A false result shows the error and leaves the draft as it is, so saving can be tried again.
    if (!(await canvas.saveDocumentText(draft))) setError(failure);
  }

  // Spreading the draft counts code points, so an emoji such as 😀 adds 1 where length would add 2.
  return (
    <Dialog
      title={title}
      label={`${title} · 展开编辑`}
      note={`编辑后点击保存，才会替换节点内容。${[...draft].length} 字`}
      unsaved={draft !== text && { title: '文本还没有保存', body: '现在关闭，修改的内容不会保留。', stay: '继续编辑' }}
      size="l"
      light
      locked={busy}
      closeLabel="关闭展开编辑"
      onClose={() => canvas.screen.setState({ textWork: null })}
      actions={
        <>
          <CloseButton>取消</CloseButton>
          <Button kind="primary" busy={busy && '保存中…'} onClick={() => void save()}>
            保存
          </Button>
        </>
      }
    >
      <TextArea aria-label="节点正文" rows={16} value={draft} onChange={setDraft} />
      {error && <Message tone="danger">{error}</Message>}
    </Dialog>
  );
}
