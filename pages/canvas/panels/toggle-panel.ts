import type { CanvasWorkspace, ScreenState } from '../workspace/workspace.ts';

/** There is one panel at a time, in the place where the menu for new cards opens too. */
export function togglePanel({ screen, dropPendingLink }: CanvasWorkspace, panel: ScreenState['panel']): void {
  dropPendingLink();
  screen.setState({ panel: screen.getState().panel === panel ? null : panel });
}
