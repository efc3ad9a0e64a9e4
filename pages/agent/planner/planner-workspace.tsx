import { AgentWorkspaceScreen } from '../workspace/workspace-screen.tsx';
import type { AgentPreviewProvider } from './turn-request.ts';
import { useAgentPlanner } from './use-agent-planner.ts';

/** A rehearsal: its conversations stay on this computer, and nothing is charged. */
export function AgentPlannerWorkspace(props: { preview: AgentPreviewProvider; active: boolean }) {
  return <AgentWorkspaceScreen state={useAgentPlanner(props)} isPreview />;
}
