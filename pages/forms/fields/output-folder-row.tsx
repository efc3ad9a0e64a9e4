import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { desktopBridge } from '../../core/base/desktop.ts';
import { Button, SavePlace } from '../../ui/index.ts';

type OutputFolderRowProps = {
  folder: string;
  /** What its button is called for screen readers. */
  chooseLabel: string;
  /** What the folder belongs to, such as a task. An answer that comes after this has changed is dropped. */
  owner?: unknown;
  onChoose: (folder: string) => void;
  /** Further buttons. */
  children?: ReactNode;
};

/** Where a page saves, in one line above its main button. */
export function OutputFolderRow({ folder, chooseLabel, owner, onChoose, children }: OutputFolderRowProps) {
  const latest = useRef({ owner, onChoose });
  useLayoutEffect(() => {
    latest.current = { owner, onChoose };
  });

  async function choose() {
    const account = currentAccountScope();
    const answer = await desktopBridge()
      ?.selectDirectory?.(folder)
      .catch(() => '');
    const isWanted = isAccountScopeCurrent(account) && latest.current.owner === owner;
    if (answer && isWanted) latest.current.onChoose(answer);
  }

  return (
    <SavePlace path={folder || '请选择保存目录'}>
      <Button size="xs" aria-label={chooseLabel} onClick={choose}>
        选择
      </Button>
      {children}
    </SavePlace>
  );
}
