import { MessageCircle } from 'lucide-react';
import { lazy } from 'react';
import type { WorkspacePageProps } from '../forms/workspace-page.ts';
import { Empty } from '../ui/index.ts';
import type { AgentPreviewProvider } from './planner/turn-request.ts';
import { useAgentRuntime } from './runtime/use-agent-runtime.ts';
import { AgentWorkspaceScreen } from './workspace/workspace-screen.tsx';

const AgentPlannerWorkspace = lazy(async () => ({
  default: (await import('./planner/planner-workspace.tsx')).AgentPlannerWorkspace,
}));

type AgentWorkspaceProps = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'active'> & {
  /** Answers in place of the service. The shell never gives one. */
  preview?: AgentPreviewProvider;
};

/** Talking to the agent, who has pictures and videos made on the way. */
export function AgentWorkspace({ preview, session, ...props }: AgentWorkspaceProps) {
  if (preview) return <AgentPlannerWorkspace preview={preview} active={props.active} />;
  if (!session) return <Empty icon={MessageCircle} title="请先登录，再开启 Agent 创作。" />;
  return <StreamingWorkspace {...props} session={session} />;
}

function StreamingWorkspace(props: Parameters<typeof useAgentRuntime>[0]) {
  return <AgentWorkspaceScreen state={useAgentRuntime(props)} />;
}
