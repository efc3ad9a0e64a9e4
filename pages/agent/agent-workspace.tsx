import { MessageCircle } from 'lucide-react';
import type { WorkspacePageProps } from '../forms/workspace-page.ts';
import { Empty } from '../ui/index.ts';
import { useAgentRuntime } from './runtime/use-agent-runtime.ts';
import { AgentWorkspaceScreen } from './workspace/workspace-screen.tsx';

type AgentWorkspaceProps = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'active'>;

export function AgentWorkspace({ session, ...props }: AgentWorkspaceProps) {
  if (!session) return <Empty icon={MessageCircle} title="请先登录，再开启 Agent 创作。" />;
  return <StreamingWorkspace {...props} session={session} />;
}

type StreamingWorkspaceProps = Parameters<typeof useAgentRuntime>[0];

function StreamingWorkspace(props: StreamingWorkspaceProps) {
  return <AgentWorkspaceScreen state={useAgentRuntime(props)} />;
}
