/*
 * Renders whichever panel the screen state names, and nothing when it names none. Closing a panel
 * sets that state back to null.
 */
import { VideoConcatPanel } from '../concat/video-concat-panel.tsx';
import { useCanvas, useScreen } from '../workspace/open-canvas.tsx';
import { CanvasEditPanel } from './canvas-edit-panel.tsx';
import { CanvasHistoryPanel } from './canvas-history-panel.tsx';
import { CanvasTemplatePanel } from './canvas-template-panel.tsx';

/**
 * The keys are the values that the screen state holds; `null` has no entry.
 */
const panels = {
  edit: CanvasEditPanel,
  template: CanvasTemplatePanel,
  history: CanvasHistoryPanel,
  concat: VideoConcatPanel,
};

/** The panel that was chosen on the rail. */
export function OpenPanel() {
  const canvas = useCanvas();
  const panel = useScreen((state) => state.panel);
  const Panel = panel && panels[panel];
  return Panel && <Panel onClose={() => canvas.screen.setState({ panel: null })} />;
}
