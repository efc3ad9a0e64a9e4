/*
 * Shows the list of canvases or the opened one, depending on one piece of state: opening a canvas
 * sets it and going back clears it. OpenCanvas builds a workspace for the chosen canvas from the
 * page's client, session and output folder, binds the keys to it and hands it to the screen. The
 * list's hook runs above both views, so its state outlives the time a canvas is open.
 */
import { useState } from 'react';
import { useToolOutputDir } from '../forms/use-tool-output-dir.ts';
import type { CanvasAgentHandoff, VideoToolPreset, WorkspacePageProps } from '../forms/workspace-page.ts';
import { CanvasListPage } from './list/canvas-list.tsx';
import { type CanvasListItem, useCanvasList } from './list/use-canvas-list.ts';
import { CanvasScreen } from './workspace/canvas-screen.tsx';
import { useCanvasKeys } from './workspace/use-canvas-keys.ts';
import { useCanvasWorkspace } from './workspace/use-canvas-workspace.ts';

interface CanvasStudioPageProps extends Pick<WorkspacePageProps, 'title' | 'businessMode' | 'apiClient' | 'session'> {
  onTaskSettled: () => void;
  onOpenAgent: (handoff: CanvasAgentHandoff) => void;
  onOpenVideoTools: (preset: VideoToolPreset) => void;
  onFillWindow: (scheme: 'light' | 'dark' | null) => void;
}

/** The seller's canvases, and in their place the one that is open. */
export function CanvasStudioPage({ title, ...page }: CanvasStudioPageProps) {
  const list = useCanvasList(page.apiClient);
  const [opened, setOpened] = useState<CanvasListItem>();
  if (!opened) {
    // A new one that comes late doesn't push aside the one that was opened meanwhile.
    const open = (canvas: CanvasListItem) => {
      // The updater gets the state at the time of the call, not the one this render saw: with A
      // open, a late call with B keeps A.
      setOpened((now) => now ?? canvas);
      list.leave();
    };
    return <CanvasListPage title={title} list={list} onOpen={open} />;
  }

  return <OpenCanvas {...page} canvas={opened} onBack={() => setOpened(undefined)} />;
}

type OpenCanvasProps = Omit<CanvasStudioPageProps, 'title'> & { canvas: CanvasListItem; onBack: () => void };

function OpenCanvas({ canvas, businessMode, apiClient, session, onBack, ...page }: OpenCanvasProps) {
  const [outputDir] = useToolOutputDir('canvas', { apiClient, businessMode });
  // One callback serves both as the workspace's notice of a changed quota and as the director's
  // notice of a settled task.
  const { onTaskSettled: onQuotaChanged, onOpenAgent, onOpenVideoTools, onFillWindow } = page;
  const canvasId = canvas.id;
  const workspace = useCanvasWorkspace({
    apiClient,
    canvasId,
    businessMode,
    outputDir,
    isSignedIn: session !== null,
    onQuotaChanged,
    onOpenAgent,
    onOpenVideoTools,
  });
  // Stands before the early return because hooks must run in the same order on every render, so it
  // also has to take a workspace that isn't there yet.
  useCanvasKeys(workspace);
  if (!workspace) return null;
  return (
    <CanvasScreen
      canvas={workspace}
      title={canvas.title ?? ''}
      remainingPoints={session?.billing_account_balance}
      canOpenAgent
      director={{ apiClient, session, onTaskSettled: onQuotaChanged }}
      onBack={onBack}
      onFillWindow={onFillWindow}
    />
  );
}
