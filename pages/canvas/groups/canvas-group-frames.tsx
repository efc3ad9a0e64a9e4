/*
 * Draws a titled frame around each group on the canvas, with buttons to select its members, rename
 * it or ungroup it. Groups and the busy flag come from the canvas's group list, while the members'
 * boxes come from the document, so a frame follows its cards. Each frame keeps for itself whether
 * it is being renamed, and the form holds a draft that leaves it only through `rename`. The busy
 * flag is shared, so one running change disables the controls of all frames.
 */
import { Pencil, Ungroup } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { Button, IconButton, onEnter } from '../../ui/index.ts';
import { boxOf } from '../board/boxes.ts';
import type { CanvasGroup } from '../document/canvas-records.ts';
import { useCanvas, useDocument } from '../workspace/open-canvas.tsx';
import s from './canvas-group-frames.module.css';
import { frameBox } from './frame-box.ts';

const longestTitle = 200;

/** Behind the cards, around those members of each group that are still there. */
export function CanvasGroupFrames() {
  const groups = useStore(useCanvas().groupList, (state) => state.groups);
  return groups.map((group) => <GroupFrame key={group.id} group={group} />);
}

function GroupFrame({ group }: { group: CanvasGroup }) {
  const canvas = useCanvas();
  const busy = useStore(canvas.groupList, (state) => state.busy);
  // Ids without a node drop out, so a group survives the loss of some cards. The selector builds a
  // new array on each run; `useShallow` compares the entries, or any change in the document would
  // look like a new result.
  const members = useDocument(
    useShallow(({ nodeById }) => group.node_ids.map((id) => nodeById.get(id)).filter((node) => node !== undefined)),
  );
  const [isRenaming, setRenaming] = useState(false);
  const frame = frameBox(members.map(boxOf));
  // No members give no box. This return has to stay below the hooks, which React needs in the same
  // order on each render.
  if (!frame) return null;

  // The form closes only after a confirmed change. A blank title sends nothing, and a failed
  // change leaves the typed text standing for another try.
  async function rename(title: string): Promise<void> {
    if (title.trim() && (await canvas.renameGroup(group.id, title))) setRenaming(false);
  }

  const { x, y, width, height } = frame;
  return (
    <section className={s.frame} style={{ width, height, transform: `translate(${x}px, ${y}px)` }}>
      <header className={s.bar} data-board-control>
        {isRenaming ? (
          <TitleForm title={group.title} busy={busy} onSave={rename} onCancel={() => setRenaming(false)} />
        ) : (
          <>
            <Button
              kind="quiet"
              size="xs"
              aria-label={`选择分组：${group.title}`}
              disabled={busy}
              onClick={() => canvas.selectNodes(members.map(({ id }) => id))}
            >
              {group.title}
            </Button>
            <IconButton icon={Pencil} label="改名" size="xs" disabled={busy} onClick={() => setRenaming(true)} />
            <IconButton
              icon={Ungroup}
              label={`取消分组：${group.title}`}
              title="只取消分组，保留全部节点"
              size="xs"
              disabled={busy}
              onClick={() => void canvas.removeGroup(group.id)}
            />
          </>
        )}
      </header>
    </section>
  );
}

interface TitleFormProps {
  title: string;
  busy: boolean;
  onSave: (title: string) => Promise<void>;
  onCancel: () => void;
}

function TitleForm({ title, busy, onSave, onCancel }: TitleFormProps) {
  const [text, setText] = useState(title);
  const save = () => void onSave(text);
  const onKeyDown = (event: KeyboardEvent) => {
    onEnter(save)(event);
    // While an input method is composing, Escape belongs to it and must not throw the draft away.
    if (event.key === 'Escape' && !event.nativeEvent.isComposing) onCancel();
  };
  return (
    <>
      <input
        ref={selectAll}
        aria-label="分组名称"
        maxLength={longestTitle}
        value={text}
        disabled={busy}
        onChange={(event) => setText(event.currentTarget.value)}
        onKeyDown={onKeyDown}
      />
      <Button kind="primary" size="xs" disabled={busy || !text.trim()} onClick={save}>
        保存
      </Button>
      <Button kind="quiet" size="xs" disabled={busy} onClick={onCancel}>
        取消
      </Button>
    </>
  );
}

/**
 * Kept outside the component so that the ref stays the same function. An inline one would be
 * called again on each render and select the text anew at every keystroke. React may pass null
 * when the field goes.
 */
const selectAll = (field: HTMLInputElement | null) => field?.select();
