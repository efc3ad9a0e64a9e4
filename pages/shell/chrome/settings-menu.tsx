/*
 * Opens a menu from the gear button, with four entries that navigate, a dividing line and the
 * sign-out. It holds no data itself: the parent says whether a ticket reply waits and carries out
 * the navigation and the sign-out.
 */
import { Settings } from 'lucide-react';
import type { NavigateToPage } from '../../forms/workspace-page.ts';
import { Count, IconButton, Menu } from '../../ui/index.ts';
import s from './top-bar.module.css';

interface SettingsMenuProps {
  /** An answer to a ticket waits to be read. */
  ticketReply: boolean;
  onNavigate: NavigateToPage;
  onLogout: () => void;
}

export function SettingsMenu({ ticketReply, onNavigate, onLogout }: SettingsMenuProps) {
  // Used twice, on the gear and beside the ticket entry, so the mark leads from one to the other.
  // Without a reply it is false, which React renders as nothing.
  const dot = ticketReply && <Count label="工单有新回复" />;
  return (
    <span className={s.marked}>
      <Menu
        eager
        align="end"
        trigger={<IconButton icon={Settings} label="设置菜单" size="s" />}
        items={[
          { label: '工单中心', note: dot, run: () => onNavigate('tickets') },
          { label: '消耗日志', run: () => onNavigate('usage') },
          { label: '账号安全', run: () => onNavigate('account') },
          { label: '帮助中心', run: () => onNavigate('guide') },
          'line',
          { label: '退出', run: onLogout },
        ]}
      />
      {dot}
    </span>
  );
}
