import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { desktopBridge } from '../core/base/desktop.ts';
import { Layer } from '../ui/index.ts';
import s from './client-app.module.css';
import { blockContextMenuOutsideEditable, blockCopyOutsideEditable } from './protected-text.ts';
import { createClientSession } from './session/client-session.ts';
import { AuthShell } from './sign-in/auth-shell.tsx';
import { updateForceFlag } from './update/app-version.ts';
import { AppUpdateDialog } from './update/update-dialog.tsx';
import { useAppUpdate } from './update/use-app-update.ts';
import { Workspace } from './workspace.tsx';

/** The whole window: the sign-in view or the workspace, and above both the offer of an update. */
export function ClientApp() {
  const [client] = useState(createClientSession);
  const { view, prefillPhone, message, work } = useStore(client.state);
  const { version, close, skip } = useAppUpdate();
  const mode = view ? 'auth' : 'workspace';
  const accessToken = work?.api.accessToken ?? '';

  useEffect(() => {
    desktopBridge()
      ?.setWindowMode?.(mode)
      .catch(() => {});
  }, [mode]);
  useEffect(() => {
    desktopBridge()
      ?.setHotCollectorBridgeSession?.({ accessToken })
      .catch(() => {});
  }, [accessToken]);
  useEffect(() => desktopBridge()?.onRegisterSuccess?.(client.registered), [client]);
  useEffect(() => desktopBridge()?.onPasswordSuccess?.(client.passwordChanged), [client]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps text from being copied
    <div
      className={s.window}
      data-mode={mode}
      onCopy={blockCopyOutsideEditable}
      onContextMenu={blockContextMenuOutsideEditable}
    >
      {work && (
        <Layer key={work.scope.generation} active={!view}>
          <Workspace work={work} onLogout={() => client.endSession('')} />
        </Layer>
      )}
      <Layer>
        {view && !(version && updateForceFlag(version)) && (
          <AuthShell
            key={[view, prefillPhone, message?.text].join('\n')}
            view={view}
            prefillPhone={prefillPhone}
            initialMessage={message}
            onSwitch={client.switchView}
            onEnter={client.signIn}
          />
        )}
        {version && <AppUpdateDialog info={version} onClose={close} onSkip={skip} />}
      </Layer>
    </div>
  );
}
