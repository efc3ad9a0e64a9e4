/*
 * Draws a text field and a row of picture tags for one card, and keeps no copy of either: both are
 * read from the canvas on render, and edits go straight back through it. Adding pictures is
 * blocked while the card is being submitted or has an active run, though writing and removing are
 * not.
 */
import { useRef } from 'react';
import { useStore } from 'zustand';
import { Button, Tag } from '../../ui/index.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { Float } from '../workspace/float.tsx';
import { useCanvas, useDocument } from '../workspace/open-canvas.tsx';
import s from './composer.module.css';

/** At the foot of the stage: room to write the instruction of the selected card, and pictures that go with it. */
export function InstructionBar({ node, autoFocus }: { node: CanvasNode; autoFocus: boolean }) {
  const canvas = useCanvas();
  // The result is dropped on purpose: the subscription renders this again when drafts change, so
  // the canvas reads below stay current.
  useStore(canvas.drafts);
  const linkedIds = useDocument(({ linkedReferenceImageIds }) => linkedReferenceImageIds[node.id]);
  const isSubmitting = useDocument(({ submittingNodeIds }) => submittingNodeIds.has(node.id));
  const chooser = useRef<HTMLInputElement>(null);
  // Pictures linked from other cards get no tag. A card without an entry keeps all its pictures.
  const images = canvas.draftOf(node).images.filter(({ id }) => !linkedIds?.includes(id));
  return (
    <Float className={s.instruction} aria-label="生成指令">
      <textarea
        aria-label="生成指令"
        placeholder="请输入您的指令、提示词或脚本等..."
        value={canvas.nodePrompt(node.id)}
        // biome-ignore lint/a11y/noAutofocus: only when the seller has opened it to write
        autoFocus={autoFocus}
        onChange={(event) => canvas.setNodePrompt(node.id, event.currentTarget.value)}
      />
      <div className={s.images}>
        {images.map(({ id, fileName }) => (
          <Tag key={id} removeLabel={`移除${fileName}`} onRemove={() => canvas.removeDraftImage(node.id, id)}>
            {fileName}
          </Tag>
        ))}
        <Button
          kind="quiet"
          size="xs"
          disabled={isSubmitting || Boolean(node.active_run)}
          onClick={() => chooser.current?.click()}
        >
          + 参考图
        </Button>
        <input
          ref={chooser}
          type="file"
          accept="image/*"
          multiple
          hidden
          onChange={({ currentTarget }) => {
            // Copied into an array first, because clearing the input empties its file list.
            canvas.addReferenceImages([...(currentTarget.files ?? [])]);
            // Without this, choosing the same file again would fire no change event.
            currentTarget.value = '';
          }}
        />
      </div>
    </Float>
  );
}
