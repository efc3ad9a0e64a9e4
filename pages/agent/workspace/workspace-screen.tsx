/*
 * Lays out the workspace: the list of conversations, the thread with its log and prompt bar, and
 * the panel of materials and settings. The conversation comes in through `state`; the screen
 * itself keeps only which panels show, whether the source dialog is open, and refs to the text box
 * and the hidden file input. What the children report is handled here, by a change of the state, a
 * move of the focus or both. Files reach `state.addFile` from the hidden input or from the dialog.
 */
import { PanelLeft } from 'lucide-react';
import { useRef, useState } from 'react';
import { MaterialSourceDialog } from '../../forms/assets/material-source-dialog.tsx';
import { Button, IconButton, Tag } from '../../ui/index.ts';
import type { AgentWorkspaceState } from '../workspace-state.ts';
import { ContextPanel } from './context-panel.tsx';
import { ConversationList } from './conversation-list.tsx';
import { MessageLog } from './message-log.tsx';
import { PromptBar } from './prompt-bar.tsx';
import { useSidePanels } from './use-side-panels.ts';
import s from './workspace-screen.module.css';

const agentAcceptedFileTypes = 'image/png,image/jpeg,image/webp,video/mp4,video/quicktime,video/webm,.m4v';
const previewFileTypes = 'image/png,image/jpeg,image/webp';

type AgentWorkspaceScreenProps = { state: AgentWorkspaceState; isPreview?: boolean };

export function AgentWorkspaceScreen({ state, isPreview = false }: AgentWorkspaceScreenProps) {
  const { current } = state;
  const { list, panel, isNarrow, toggleList, togglePanel } = useSidePanels();
  const [isAsking, setAsking] = useState(false);
  const input = useRef<HTMLTextAreaElement>(null);
  const files = useRef<HTMLInputElement>(null);

  // Used by the preview directly and by the dialog through `onComputer`, so both end in the
  // `onChange` of the hidden input.
  const chooseFile = () => files.current?.click();
  const addMaterial = isPreview ? chooseFile : () => setAsking(true);
  // One file at a time: the others of a choice are ignored, and an empty choice adds nothing.
  const addFirst = ([file]: readonly File[]) => file && void state.addFile(file);

  function use(assetId: string) {
    // Replaces the selection instead of adding to it, so the next message speaks of this asset
    // alone.
    state.patch({ selectedAssetIds: [assetId] });
    // A step shows its results before the conversation has them.
    if (!current?.assets.some(({ id }) => id === assetId)) void state.runtime?.resume();
    input.current?.focus();
  }
  /** Whoever is done with the list goes on writing. Over the conversation it is in the way then. */
  function leaveList() {
    // Called from the list, so it is open now and the toggle can only close it. In a wide window
    // it stays.
    if (isNarrow) toggleList();
    input.current?.focus();
  }
  function start(text: string) {
    // What is already typed stays: after 红色 the starter comes on a line of its own.
    state.box.add(text);
    input.current?.focus();
  }

  return (
    <div className={s.workspace}>
      {list && (
        <div className={s.list}>
          <ConversationList
            {...state}
            isPreview={isPreview}
            onChosen={leaveList}
            onClose={isNarrow ? leaveList : undefined}
          />
        </div>
      )}
      <section className={s.thread}>
        <header className={s.head}>
          <IconButton
            kind="quiet"
            size="s"
            icon={PanelLeft}
            label="打开对话历史"
            aria-pressed={list}
            onClick={toggleList}
          />
          <h1 className="cut" title={current?.title}>
            {current?.title ?? '新的创作'}
          </h1>
          <p>Agent 工作区</p>
          <Tag>{isPreview ? '预览版' : '流式创作'}</Tag>
          <Button size="s" aria-pressed={panel} onClick={togglePanel}>
            素材与设置
          </Button>
        </header>
        {isPreview && (
          <p className={s.notice}>交互预览 · 可体验连续对话和记忆保存；回复为演示，不会调用生成服务或扣点。</p>
        )}
        <MessageLog state={state} isPreview={isPreview} onUse={use} onStart={start} />
        <PromptBar state={state} isPreview={isPreview} input={input} onAddMaterial={addMaterial} />
      </section>
      {panel && <ContextPanel {...state} onAddMaterial={addMaterial} onClose={togglePanel} />}
      <input
        ref={files}
        type="file"
        hidden
        aria-label="添加素材文件"
        accept={isPreview ? previewFileTypes : agentAcceptedFileTypes}
        onChange={({ currentTarget: chooser }) => {
          // The files have to be read before the value is cleared, since that empties the list.
          addFirst(Array.from(chooser.files ?? []));
          chooser.value = ''; // the same file may come again
        }}
      />
      {isAsking && (
        <MaterialSourceDialog
          accept={agentAcceptedFileTypes}
          onComputer={chooseFile}
          onFiles={addFirst}
          onClose={() => setAsking(false)}
        />
      )}
    </div>
  );
}
