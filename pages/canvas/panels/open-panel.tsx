import { ConcatPanel } from '../concat/concat-panel.tsx';
import { useCanvas, useScreen } from '../workspace/open-canvas.tsx';
import { EditPanel } from './edit-panel.tsx';
import { HistoryPanel } from './history-panel.tsx';
import { TemplatePanel } from './template-panel.tsx';

const panels = { edit: EditPanel, template: TemplatePanel, history: HistoryPanel, concat: ConcatPanel };

/** The panel that was chosen on the rail. */
export function OpenPanel() {
  const canvas = useCanvas();
  const panel = useScreen((state) => state.panel);
  const Panel = panel && panels[panel];
  return Panel && <Panel onClose={() => canvas.screen.setState({ panel: null })} />;
}
