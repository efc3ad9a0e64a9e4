/*
 * Gathers what the generation controls of one card need: its draft form, pictures, prompt, model
 * routes and run state. The first hooks subscribe to the stores, and the plain canvas calls after
 * them then read current values. Changes and submissions go back through the canvas.
 */
import { useStore } from 'zustand';
import type { CanvasNode } from '../document/canvas-records.ts';
import { isNodeRunning } from '../document/node-reading.ts';
import type { CanvasGenerationForm } from '../settings/model-routes.ts';
import { useCanvas, useDocument } from '../workspace/open-canvas.tsx';
import { useRunRefusal } from './use-run-refusal.ts';

/** The next generation of a card: what is chosen for it, and how far it is. The workspace keeps all of it. */
export function useComposer(node: CanvasNode) {
  const canvas = useCanvas();
  useStore(canvas.drafts);
  // Subscribed to for the render alone, so that the routes are read again when the models change.
  useDocument(({ models }) => models);
  const isRecovering = useDocument(({ recoveryNodeIds }) => recoveryNodeIds.has(node.id));
  const isSent = useDocument(({ submittingNodeIds }) => submittingNodeIds.has(node.id));
  const refusal = useRunRefusal(node);

  const { payload: form, images } = canvas.draftOf(node);
  const prompt = canvas.nodePrompt(node.id);
  const routes = canvas.routesOf(node);
  // A running card counts as submitting only until it has an `active_run`.
  const isRunning = isNodeRunning(node);
  return {
    form,
    images,
    prompt,
    routes,
    route: routes.find(({ key }) => key === form.model),
    refusal,
    isRecovering,
    isRunning,
    isSubmitting: isSent || (isRunning && !node.active_run),
    // The pictures are passed along, since a draft is set as a whole.
    change: (changed: CanvasGenerationForm) => canvas.setDraft(node.id, { payload: changed, images }),
    submit: () => void canvas.submitGeneration(node.id, { ...form, prompt, prompt_text: prompt, count: 1 }, images),
  };
}

export type Composer = ReturnType<typeof useComposer>;
