/*
 * Lays out the pose page: settings on one side, the wall of results, and two dialogs on top. The
 * outer component decides by business mode and account whether there is a workspace at all; the
 * inner one takes its state and actions from a single hook and hands them down as view and work.
 */
import { accountScopeOf } from '../core/base/account-scope.ts';
import { useToolOutputDir } from '../forms/use-tool-output-dir.ts';
import type { WorkspacePageProps } from '../forms/workspace-page.ts';
import { OverviewPage, WorkPage } from '../ui/index.ts';
import { PoseResultPreviewDialog } from './results/result-image.tsx';
import { PoseLibraryDialog } from './screen/pose-library-dialog.tsx';
import { PoseSettings } from './screen/pose-settings.tsx';
import { ResultWall } from './screen/result-wall.tsx';
import { usePoseWorkspace } from './workspace/use-pose-workspace.ts';

const title = '模特换姿';

type PoseStudioPageProps = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode' | 'active'>;

/** Photos of a model become pictures of the same model in other poses. */
export function PoseStudioPage(props: PoseStudioPageProps) {
  // Returning here means that the workspace hook doesn't run for this mode, so no request can
  // start from it.
  if (props.businessMode === 'crossBorder') {
    return (
      <OverviewPage title={title} note="跨境换姿尚未开通，不会按国内业务提交">
        {null}
      </OverviewPage>
    );
  }
  // A change of account changes the key, so React builds the workspace anew and no state of one
  // account shows under another.
  return <PoseStudioWorkspace key={accountScopeOf(props.session) || 'signed-out'} {...props} />;
}

function PoseStudioWorkspace({ apiClient, session, businessMode, active }: PoseStudioPageProps) {
  const [outputDir, chooseOutputDir] = useToolOutputDir('pose_studio', { apiClient, businessMode });
  const { work, view, isSignedIn } = usePoseWorkspace({ apiClient, session, active, businessMode, outputDir });
  const { mode, smartSource, previewRequest } = view;

  // In here outputDir is still the folder from before the choice, which is why it can be compared
  // afterwards.
  function choose(folder: string): void {
    chooseOutputDir(folder);
    // The same one again changes nothing on the page, but its drive may be back.
    if (folder === outputDir) work.saveFinishedTasks(true);
  }

  // The dialogs exist only while the page is active. The library's key holds the mode and, for
  // smart runs, the source, so switching either starts it afresh.
  return (
    <WorkPage
      title={title}
      note="先上传模特图，再选择换姿模式、配置输出并生成。"
      status={!isSignedIn && <span className="muted">未登录 · 仅预览界面</span>}
      settings={
        <PoseSettings work={work} view={view} isSignedIn={isSignedIn} outputDir={outputDir} onOutputDir={choose} />
      }
    >
      <ResultWall work={work} view={view} />
      {active && view.libraryOpen && (
        <PoseLibraryDialog key={mode === 'smart' ? `smart-${smartSource}` : mode} work={work} view={view} />
      )}
      {active && previewRequest?.isCurrentResult() && (
        <PoseResultPreviewDialog
          client={work.apiClient}
          mainTaskId={previewRequest.mainTaskId}
          item={previewRequest.item}
          onClose={work.closeResultPreview}
        />
      )}
    </WorkPage>
  );
}
