/*
 * Lays out the account page from parts that do their own work: subaccounts, account facts and the
 * password change. It keeps no state; the session and the API client are passed down, and the
 * buttons only call back to the shell to open a wallet or another page.
 */
import { Button, ButtonRow, OverviewPage, Panel } from '../../ui/index.ts';
import type { PageInputs } from '../navigation/page-inputs.ts';
import s from './account.module.css';
import { AccountFacts } from './account-facts.tsx';
import { PasswordChangeCard } from './password-change-card.tsx';
import { SubaccountManager } from './subaccounts/subaccount-manager.tsx';

/**
 * Picked from the shell's shared inputs, so a changed type there shows up here at compile time.
 */
type AccountCenterPageProps = Pick<
  PageInputs,
  'apiClient' | 'session' | 'active' | 'onNavigate' | 'onOpenRechargeWallet'
>;

export function AccountCenterPage(props: AccountCenterPageProps) {
  // Of the parts below, only the subaccount manager is told whether the page is active.
  const { apiClient, session, active, onNavigate, onOpenRechargeWallet } = props;
  return (
    <OverviewPage title="账号中心">
      <SubaccountManager apiClient={apiClient} session={session} active={active} />
      <AccountFacts session={session} />
      <ButtonRow>
        <Button onClick={() => onOpenRechargeWallet('image')}>充值图片点数</Button>
        <Button onClick={() => onOpenRechargeWallet('video')}>充值视频点数</Button>
        <Button onClick={() => onNavigate('tickets')}>工单中心</Button>
      </ButtonRow>
      <div className={s.boxes}>
        <Panel title="密码锁与子账号可见性">
          <div className={s.text}>
            <p>模板库密码锁已移动到“模板库”页面设置和解锁，关闭软件后会重新锁定。</p>
            <p>读取受保护模板时，提示词内容会灰显隐藏，但仍会参与生成提交。</p>
            <p>子账号是否可以读取模板，取决于子账号权限和主账号设置。</p>
          </div>
        </Panel>
        <PasswordChangeCard session={session} />
      </div>
    </OverviewPage>
  );
}
