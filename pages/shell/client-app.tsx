import { lazy, Suspense, useEffect } from 'react';
import { useStore } from 'zustand';
import { desktopBridge } from '../core/base/desktop.ts';
import s from './client-app.module.css';
import { blockContextMenuOutsideEditable, blockCopyOutsideEditable } from './protected-text.ts';
import type { ClientSession } from './session/client-session.ts';
import { AuthShell } from './sign-in/auth-shell.tsx';
import { updateForceFlag } from './update/app-version.ts';
import { useAppUpdate } from './update/use-app-update.ts';

const loadWorkspace = () => import('./workspace.tsx');
const Workspace = lazy(async () => ({ default: (await loadWorkspace()).Workspace }));
const AppUpdateDialog = lazy(async () => ({ default: (await import('./update/update-dialog.tsx')).AppUpdateDialog }));

/** The whole window: the sign-in view or the workspace, and above both the offer of an update. */
export function ClientApp({ client }: { client: ClientSession }) {
  const { view, prefillPhone, message, account } = useStore(client.state);
  const { version, close, skip } = useAppUpdate();
  const mode = view ? 'auth' : 'workspace';
  const accessToken = account?.record.access_token ?? '';
  const epoch = account?.scope.generation;

  useEffect(() => {
    desktopBridge()
      ?.setWindowMode?.(mode)
      .catch(() => {});
  }, [mode]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new epoch ends what was begun before it, also with the same token
  useEffect(() => {
    desktopBridge()
      ?.setHotCollectorBridgeSession?.({ accessToken })
      .catch(() => {});
  }, [accessToken, epoch]);
  // It arrives while the user still types.
  useEffect(() => void loadWorkspace(), []);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps text from being copied
    <div
      className={s.window}
      data-mode={mode}
      onCopy={blockCopyOutsideEditable}
      onContextMenu={blockContextMenuOutsideEditable}
    >
      <Suspense>
        {account && (
          <Workspace key={account.scope.generation} account={account} active={!view} endSession={client.endSession} />
        )}
      </Suspense>
      {view && !(version && updateForceFlag(version)) && (
        <AuthShell
          key={[view, prefillPhone, message?.text].join('\n')}
          view={view}
          prefillPhone={prefillPhone}
          initialMessage={message}
          onSwitch={client.switchView}
          onEnter={client.signIn}
          onReturn={account ? client.returnToWork : undefined}
        />
      )}
      <Suspense>{version && <AppUpdateDialog info={version} onClose={close} onSkip={skip} />}</Suspense>
    </div>
  );
}
