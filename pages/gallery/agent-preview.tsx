import { AgentPlannerWorkspace } from '../agent/planner/planner-workspace.tsx';
import type { AgentPreviewProvider } from '../agent/planner/turn-request.ts';
import frame from '../shell/workspace.module.css';
import { classes } from '../ui/index.ts';
import s from './gallery.module.css';

/** Answers at once and draws nothing. */
const preview: AgentPreviewProvider = {
  turn: async ({ messages }) => ({
    message: `好的，“${messages.at(-1)?.content.split('\n')[0]}”我记下了。还有要补充的吗？`,
  }),
  upload: async ({ name }) => `https://media.pelorin.example/${encodeURIComponent(name)}`,
};

/** The agent's workspace without a service, at the place that it has in the window. */
export const AgentPreview = () => (
  <div className={frame.window}>
    <main className={classes(frame.page, s.besideNavigation)}>
      <AgentPlannerWorkspace preview={preview} active />
    </main>
  </div>
);
