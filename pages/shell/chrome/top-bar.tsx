/*
 * Draws the top bar of the window: the brand, the switch between business modes, the balances, the
 * notices, the account and the window buttons. It subscribes to separate parts of the work session
 * and sends each action back to it, so a change made elsewhere, such as a new balance, arrives
 * through the stores and not through props. While a dialog is open, the middle and right parts are
 * inert and the window buttons stay usable.
 */
import { RefreshCw } from 'lucide-react';
import { memo } from 'react';
import { useStore } from 'zustand';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { clientEditionLabel, clientVersion, previewAccount } from '../../core/base/client-constants.ts';
import { imageRemainingBalance, videoRemainingBalance } from '../../core/base/login-session.ts';
import { pointsLabel } from '../../core/tasks/points.ts';
import { BrandMark, Button, Points, useDialogOpen } from '../../ui/index.ts';
import type { WorkSession } from '../session/work-session.ts';
import { NoticeBell } from './notice-bell.tsx';
import { SettingsMenu } from './settings-menu.tsx';
import s from './top-bar.module.css';
import { toggleMaximizeWindow, WindowButtons } from './window-buttons.tsx';

/**
 * The order here is the order of the tabs, and mode is the value compared with the store and
 * passed to changeBusinessMode.
 */
const modes: readonly { mode: BusinessMode; label: string }[] = [
  { mode: 'domestic', label: '国内电商' },
  { mode: 'crossBorder', label: '跨境电商' },
];

/** Moves the window. A dialog leaves it in reach, but only the window buttons work meanwhile. */
export const TopBar = memo(function TopBar({ work }: { work: WorkSession }) {
  // Each selector picks one value, so the bar ignores changes in the rest of that store. This
  // matters because memo guards only against renders from the parent, not against those from a
  // subscription.
  const businessMode = useStore(work.navigation, (navigation) => navigation.businessMode);
  // Both balances and the account name come from this record, so they change together when it is
  // replaced.
  const session = useStore(work.session, ({ record }) => record);
  const ticketReply = useStore(work.notices.state, (notices) => notices.ticketReply);
  // Feeds inert on two separate blocks; WindowButtons sits outside both, and anything moved into
  // them would stop responding during a dialog.
  const isDialogOpen = useDialogOpen();
  // An empty name falls back as well, since || treats '' like a missing value.
  const accountName = session.actor_user_name || accountDisplayName(previewAccount);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the bar of a window; its buttons do the same
    <header
      className={s.bar}
      onDoubleClick={({ target }) => {
        // Two quick clicks on a button would otherwise also resize the window. closest also
        // catches a click on an icon or text inside a button.
        if (!(target as Element).closest('button')) toggleMaximizeWindow();
      }}
    >
      <div className={s.brand} title={`${clientEditionLabel} ${clientVersion}`}>
        <BrandMark size={28} />
        <div>
          <b>Pelorin</b>
          <small>{`${clientEditionLabel} ${clientVersion}`}</small>
        </div>
      </div>
      <div className={s.modes} role="tablist" aria-label="业务工作区" inert={isDialogOpen}>
        {modes.map(({ mode, label }) => (
          <button
            key={mode}
            type="button"
            role="tab"
            aria-selected={mode === businessMode}
            onClick={() => work.changeBusinessMode(mode)}
          >
            {label}
          </button>
        ))}
      </div>
      <div className={s.right} inert={isDialogOpen}>
        <div className={s.wallets}>
          <button type="button" onClick={() => work.openRechargeWallet('image')}>
            <Points>图片 {pointsLabel(imageRemainingBalance(session))}</Points>
          </button>
          <button type="button" onClick={() => work.openRechargeWallet('video')}>
            <Points>视频 {pointsLabel(videoRemainingBalance(session))}</Points>
          </button>
        </div>
        <RefreshButton balance={work.balance} />
        <NoticeBell notices={work.notices} onNavigate={work.navigateToPage} />
        <span className={s.account} title={accountName}>
          {accountName}
        </span>
        <Button kind="quiet" size="s" onClick={() => work.navigateToPage('recharge')}>
          充值中心
        </Button>
        <SettingsMenu ticketReply={ticketReply} onNavigate={work.navigateToPage} onLogout={work.signOut} />
      </div>
      <WindowButtons />
    </header>
  );
});

/**
 * Subscribes to the balance state by itself, so the progress of a refresh doesn't render the whole
 * bar.
 */
function RefreshButton({ balance }: Pick<WorkSession, 'balance'>) {
  // After a failure both the label and the hint ask for another try, and the button still calls
  // the same refresh; while one runs, the busy text is passed.
  const { refreshing, failed } = useStore(balance.state);
  return (
    <Button
      kind="quiet"
      size="s"
      icon={RefreshCw}
      title={failed ? '额度刷新失败，请重试' : '刷新账户额度'}
      busy={refreshing && '刷新中'}
      onClick={balance.refreshAccountQuota}
    >
      {failed ? '重试刷新' : '刷新'}
    </Button>
  );
}

/**
 * A main account gets the fixed label whatever its displayName says; other kinds show their
 * displayName.
 */
function accountDisplayName(account: { kind: string; displayName: string }): string {
  return account.kind === 'main' ? '主账号' : account.displayName;
}
