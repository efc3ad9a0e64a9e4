import { type ReactNode, useRef } from 'react';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { desktopBridge } from '../../core/base/desktop.ts';
import { Button, SavePlace } from '../../ui/index.ts';
import { useLatest } from '../use-latest.ts';

type OutputFolderRowProps = {
  folder: string;
  /** What its button is called for screen readers. */
  chooseLabel: string;
  /** What the folder belongs to, such as a task. An answer that comes after this has changed is dropped. */
  owner?: unknown;
  onChoose: (folder: string) => void;
  /** The words of pages that have their own. */
  label?: string;
  action?: string;
  missing?: string;
  disabled?: boolean;
  /** Further buttons. */
  children?: ReactNode;
};

/** Where a page saves, in one line above its main button. */
export function OutputFolderRow(props: OutputFolderRowProps) {
  const { folder, chooseLabel, owner, onChoose, label, action = '选择', disabled, children } = props;
  const { missing = '请选择保存目录' } = props;
  const latest = useLatest({ owner, onChoose });

  /** It may be a while until the dialog shows, and it comes once. */
  const isOpening = useRef(false);

  async function choose() {
    if (isOpening.current) return;
    isOpening.current = true;
    const account = currentAccountScope();
    const answer = await desktopBridge()
      ?.selectDirectory?.(folder)
      .catch(() => '');
    isOpening.current = false;
    const isWanted = isAccountScopeCurrent(account) && latest().owner === owner;
    if (answer && isWanted) latest().onChoose(answer);
  }

  return (
    <SavePlace path={folder || missing} {...(label && { label })}>
      <Button size="xs" aria-label={chooseLabel} disabled={disabled} onClick={choose}>
        {action}
      </Button>
      {children}
    </SavePlace>
  );
}
