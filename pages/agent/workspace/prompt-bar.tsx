/*
 * Draws the message box of the conversation: errors, the text, the chips of the selected assets,
 * the buttons and a hint line. The text lives in the store of `box`, not in component state, so
 * whatever else writes to that box shows up here. Each render works out from the text and the
 * workspace state why sending is blocked, and that reason both disables the button and becomes its
 * title. Enter and the button lead to the same `send`, which empties the box first and gives the
 * text back when sending fails.
 */
import { ArrowUp, Paperclip } from 'lucide-react';
import { type RefObject, useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import { publicStatusText } from '../../core/api/error-texts/customer-message.ts';
import { imageModelDisplayName } from '../../core/contracts/image-models/catalogue.ts';
import { formatExactPoints, hasPointValue } from '../../core/tasks/points.ts';
import { Button, IconButton, Message, onEnter, PromptBox, Tag } from '../../ui/index.ts';
import type { AgentWorkspaceState } from '../workspace-state.ts';
import { AgentMediaThumb } from './media-thumb.tsx';
import s from './prompt-bar.module.css';

const longestText = 5000;

type PromptBarProps = {
  state: AgentWorkspaceState;
  isPreview: boolean;
  /**
   * Owned by the screen, which puts the focus here after a starter, a chosen result or a closed
   * list.
   */
  input: RefObject<HTMLTextAreaElement | null>;
  onAddMaterial: () => void;
};

export function PromptBar({ state, isPreview, input, onAddMaterial }: PromptBarProps) {
  const { current, error, planning, uploading, box, runtime } = state;
  const { text } = useStore(box.store);
  const tooLong = tooLongText(text);
  const reason = tooLong || reasonNotToSend(state, text);
  // The chips keep the order of the assets, not that of the selection. A selected id whose asset
  // the conversation doesn't have yet gets no chip.
  const selected = current?.assets.filter(({ id }) => current.selectedAssetIds.includes(id)) ?? [];

  async function send() {
    // Enter doesn't go through the disabled button, so the check has to stand here as well.
    if (!current || planning || uploading || !text.trim() || tooLong) return;
    // Taken before the wait, so that what is typed meanwhile is a text of its own and isn't lost
    // when this one leaves.
    const typed = box.take();
    if (!(await state.send(typed.text))) box.giveBack(typed);
  }
  const deselect = (id: string) =>
    state.patch({ selectedAssetIds: current?.selectedAssetIds.filter((selectedId) => selectedId !== id) ?? [] });

  // What `box.compose()` gave, to be called when the word ends. Until the first composition it
  // does nothing.
  const endWord = useRef(() => {});
  // A box that goes away in the middle of a word may get no end event. Without this a text given
  // back would go on waiting for it.
  useEffect(() => () => endWord.current(), []);

  return (
    <div className={s.bar}>
      {error && (
        <Message tone="danger" className={s.error}>
          {publicStatusText(error)}
        </Message>
      )}
      {tooLong && (
        <Message tone="warning" className={s.error}>
          {tooLong}
        </Message>
      )}
      <PromptBox
        size="s"
        foot={
          <div className={s.foot}>
            <Button kind="quiet" size="s" icon={Paperclip} busy={uploading && '正在添加…'} onClick={onAddMaterial}>
              添加素材
            </Button>
            <span>{current && imageModelDisplayName(current.settings.model)}</span>
            <IconButton
              kind="spend"
              size="s"
              icon={ArrowUp}
              label="发送消息"
              title={reason || '发送消息'}
              disabled={reason !== ''}
              onClick={send}
            />
          </div>
        }
      >
        <textarea
          ref={input}
          className={s.text}
          aria-label="给 Agent 的消息"
          placeholder="描述你的想法，或接着说：保持人物，把背景换成室内…"
          rows={2}
          value={text}
          onChange={(event) => box.write(event.currentTarget.value)}
          onCompositionStart={() => {
            endWord.current = box.compose();
          }}
          onCompositionEnd={() => endWord.current()}
          onKeyDown={onEnter(send)}
        />
        {selected.length > 0 && (
          <div className={s.chips}>
            {selected.map((asset) => (
              <Tag key={asset.id} removeLabel={`取消引用 ${asset.name}`} onRemove={() => deselect(asset.id)}>
                <AgentMediaThumb asset={asset} fill className={s.thumb} />
                <span className="cut" title={asset.name}>
                  {asset.name}
                </span>
              </Tag>
            ))}
          </div>
        )}
      </PromptBox>
      <p className="hint">
        Enter 发送 · Shift + Enter 换行
        {!isPreview && ' · 生成任务按现有规则扣点'}
        {hasPointValue(runtime?.balance) && ` · 余额 ${formatExactPoints(runtime?.balance)}`}
      </p>
    </div>
  );
}

/** '' when the service takes it. Nothing of a pasted text is cut off: its last sentence may be the one that matters. */
function tooLongText(text: string): string {
  // Blanks around the text don't count: 5000 characters between them pass, 5001 don't.
  const { length } = text.trim();
  return length > longestText ? `消息最多 ${longestText} 字，当前 ${length} 字，请缩短后发送` : '';
}

/** Why the button can't be pressed; '' when it can. */
function reasonNotToSend(state: AgentWorkspaceState, text: string): string {
  const { current, creating, planning, uploading, availableModels, runtime } = state;
  if (planning) return '正在发送上一条消息';
  if (uploading) return '正在添加素材';
  if (!current) return creating ? '正在新建对话' : '请先新建对话';
  // With a runtime its `ready` alone decides; without one the model of the conversation must be
  // among the available ones.
  if (runtime ? !runtime.ready : !availableModels.includes(current.settings.model)) return 'Agent 对话服务尚未就绪';
  return text.trim() ? '' : '请先输入消息';
}
