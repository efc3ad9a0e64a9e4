/*
 * Opens a canvas workspace for the component that uses the hook, closes it when that component
 * goes or the account, client, canvas or mode changes, and reads the canvas again when its layer
 * becomes active.
 */
import { useEffect, useLayoutEffect, useState } from 'react';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { currentAccountScope } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { pageClock } from '../../core/tasks/clock.ts';
import { useLatest } from '../../forms/use-latest.ts';
import type { CanvasAgentHandoff, VideoToolPreset } from '../../forms/workspace-page.ts';
import { useLayerActive } from '../../ui/index.ts';
import { uploadCanvasMedia } from '../media/canvas-upload.ts';
import { createCanvasWorkspace } from './create-workspace.ts';
import type { CanvasWorkspace } from './workspace.ts';

const pageParts = { store: () => localStorage, clock: pageClock, upload: uploadCanvasMedia };

interface CanvasWorkspaceOptions {
  apiClient: ApiClient;
  canvasId: string;
  businessMode: BusinessMode;
  outputDir: string;
  isSignedIn: boolean;
  onQuotaChanged: () => void;
  onOpenAgent: (handoff: CanvasAgentHandoff) => void;
  onOpenVideoTools: (preset: VideoToolPreset) => void;
}

/** The canvas is open for as long as it shows. Undefined in the first moment. */
export function useCanvasWorkspace(options: CanvasWorkspaceOptions): CanvasWorkspace | undefined {
  // The folder, the sign-in flag and the callbacks reach the workspace through this object alone.
  // They aren't dependencies of the effect below, so a new callback doesn't by itself reopen the
  // canvas.
  const page = useLatest(options);

  const [workspace, setWorkspace] = useState<CanvasWorkspace>();
  const account = currentAccountScope();
  const { apiClient, canvasId, businessMode } = options;
  useLayoutEffect(() => {
    const opened = createCanvasWorkspace({ account, apiClient, canvasId, businessMode, page, parts: pageParts });
    opened.open();
    setWorkspace(opened.workspace);
    // React calls this before it opens the next canvas, so the old one is closed first.
    return opened.close;
  }, [account, apiClient, canvasId, businessMode, page]);

  // It may have been changed on another page meanwhile.
  const isShown = useLayerActive();
  useEffect(() => {
    // This effect also runs when the workspace has just been set. Without a record there is
    // nothing to read again yet.
    if (isShown && workspace?.document.getState().record) void workspace.reload();
  }, [isShown, workspace]);
  return workspace;
}
