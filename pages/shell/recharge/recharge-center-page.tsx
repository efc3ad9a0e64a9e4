/*
 * Runs the page for buying points, from the login check to the payment dialog. The loaded packages
 * are narrowed to the chosen wallet, and paying for one turns it into a draft, whose presence
 * opens the dialog. One notice serves refusals, the prompt to pay and the result of a submission.
 * The wallet itself belongs to the caller, which is told of each change.
 */
import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { imageRemainingBalance, type LoginSession, videoRemainingBalance } from '../../core/base/login-session.ts';
import { pointsLabel, pointsOrDashes } from '../../core/tasks/points.ts';
import { LoginRequiredNotice } from '../../forms/login-required-notice.tsx';
import { Button, OverviewPage, Points, Tabs } from '../../ui/index.ts';
import type { PageInputs } from '../navigation/page-inputs.ts';
import { type Outcome, refused, succeeded } from '../outcome.tsx';
import { PackageArea } from './package-area.tsx';
import { groupsForWallet, paymentRefusal, type RechargePackageView } from './packages.ts';
import { PaymentDialog } from './payment-dialog.tsx';
import type { PendingRechargeTicket } from './pending-ticket.ts';
import s from './recharge.module.css';
import { draftRechargeTicket } from './submit-recharge.ts';
import { useRechargePackages } from './use-recharge-packages.ts';

type RechargeCenterPageProps = Pick<
  PageInputs,
  'apiClient' | 'session' | 'active' | 'onNavigate' | 'walletType' | 'onWalletTypeChange'
>;

/**
 * Kept apart from RechargeCenter because hooks may not follow an early return. This way the
 * packages are asked for only with a session, and the code below can rely on having one. An empty
 * token counts as signed out.
 */
export function RechargeCenterPage({ session, ...props }: RechargeCenterPageProps) {
  if (!session?.access_token) return <LoginRequiredNotice title="充值中心" />;
  return <RechargeCenter {...props} session={session} />;
}

function RechargeCenter(props: RechargeCenterPageProps & { session: LoginSession }) {
  const { apiClient, session, active, onNavigate, walletType, onWalletTypeChange } = props;
  const [notice, setNotice] = useState<Outcome>();
  const [draft, setDraft] = useState<PendingRechargeTicket>();
  const offer = useRechargePackages({ apiClient, active }, () => setNotice(undefined));
  const usedToday = pointsOrDashes(session.today_used);

  // A refusal returns before a draft is made, so no dialog opens. Otherwise the draft exists on
  // this page only: nothing is sent or stored until the proof is submitted.
  function pay(offered: RechargePackageView) {
    const refusal = paymentRefusal(offered);
    if (refusal) return setNotice(refused(refusal));
    // The draft copies what it needs from the package, so refreshing the packages does not change
    // what is being paid for.
    setDraft(draftRechargeTicket(offered));
    setNotice({ tone: 'info', text: '请扫码付款并上传截图，上传截图后才会提交充值工单。' });
  }

  // The package area is keyed by wallet, so a change of tab mounts a new one and drops what the
  // old one held, while the notice lives up here and survives. Submitting leaves the draft in
  // place, which keeps the dialog open on its result. The notice then reads 充值工单 T1 已提交 for the
  // number 'T1', and simply 充值工单已提交 when the reply had none.
  return (
    <OverviewPage
      title="充值中心"
      note="原有点数计入图片点；视频生成需使用视频点。"
      actions={
        <Button icon={RefreshCw} busy={offer.loading && '刷新套餐'} onClick={offer.load}>
          刷新套餐
        </Button>
      }
    >
      <div className={s.balances}>
        <span>
          图片余额：<Points>{pointsLabel(imageRemainingBalance(session))}</Points>
        </span>
        <span>
          视频余额：<Points>{pointsLabel(videoRemainingBalance(session))}</Points>
        </span>
        <span>
          今日已用：<Points>{usedToday}</Points>
        </span>
        <p className="hint">
          {offer.config.notice || '充值采用人工核对入账，最终入账点数、设备权益和充值状态以审核结果为准。'}
        </p>
      </div>
      <div className={s.wallets}>
        <Tabs
          aria-label="充值钱包"
          value={walletType}
          options={[
            { value: 'image', label: '充值图片点数' },
            { value: 'video', label: '充值视频点数' },
          ]}
          onChange={onWalletTypeChange}
        />
        <p className="hint">
          {walletType === 'video'
            ? '视频点数只用于成片视频生成和处理，不含图片套餐权益。'
            : '图片点数用于图片、文字脚本和素材。'}
        </p>
      </div>
      <PackageArea
        key={walletType}
        {...offer}
        groups={groupsForWallet(offer.groups, walletType)}
        walletType={walletType}
        notice={notice}
        onPay={pay}
        onOpenRules={() => onNavigate('guide')}
      />
      <p className="hint">今日已用：{usedToday}</p>
      {draft && (
        <PaymentDialog
          draft={draft}
          apiClient={apiClient}
          onClose={() => setDraft(undefined)}
          onSubmitted={({ ticketId }) =>
            setNotice(succeeded(`充值工单${ticketId && ` ${ticketId} `}已提交，请等待管理员核对入账。`))
          }
          onOpenTickets={() => {
            // The dialog has stored the ticket before it calls this. Dropping the draft takes the
            // dialog away, so that it does not stay open over the page if that remains mounted.
            setDraft(undefined);
            onNavigate('tickets');
          }}
        />
      )}
    </OverviewPage>
  );
}
