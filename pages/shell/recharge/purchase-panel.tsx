/*
 * Draws the confirmation for the selected package: price, facts, the button to pay and the notes
 * below it. It keeps no state of its own. Selection, wallet and notice come in from above, and a
 * press on the button hands the package back through onPay. Without a selection, a prompt takes
 * the place of the package.
 */
import { Button, Facts, Message, Panel, Points } from '../../ui/index.ts';
import { type Outcome, OutcomeMessage } from '../outcome.tsx';
import { recommendation } from './package-card.tsx';
import { PackageTag } from './package-tag.tsx';
import type { RechargePackageView, RechargePageConfig } from './packages.ts';
import s from './recharge.module.css';
import { appendHint, type WalletType } from './recharge-fields.ts';

export type PurchasePanelProps = {
  offered: RechargePackageView | undefined;
  walletType: WalletType;
  config: RechargePageConfig;
  /**
   * Shown even while no package is selected.
   */
  notice: Outcome | undefined;
  onPay: (offered: RechargePackageView) => void;
  onOpenRules: () => void;
};

/** What will be bought, and the way to pay for it. */
export function PurchasePanel(props: PurchasePanelProps) {
  const { offered, walletType, config, notice, onPay, onOpenRules } = props;
  const tag = offered && recommendation(offered);
  return (
    <Panel
      title="充值确认"
      actions={
        tag && (
          <div className={s.headTag}>
            <PackageTag>{tag}</PackageTag>
          </div>
        )
      }
    >
      <div className={s.purchase}>
        {offered ? <Purchase offered={offered} walletType={walletType} onPay={onPay} /> : <p>请先选择套餐。</p>}
        {offered && walletType === 'image' && (
          <Button wide onClick={onOpenRules}>
            查看扣点规则
          </Button>
        )}
        {offered && <Notes walletType={walletType} config={config} />}
        <OutcomeMessage outcome={notice} />
      </div>
    </Panel>
  );
}

/**
 * Needs a package, so the panel renders it only when one is selected. The button follows
 * canPurchaseFlag alone; a reason in unavailableText is shown but does not disable it.
 */
function Purchase({
  offered,
  walletType,
  onPay,
}: Pick<PurchasePanelProps, 'walletType' | 'onPay'> & { offered: RechargePackageView }) {
  const { packageId, pointsText, validityText, bonusText, endAtText, limitPerUserText, canPurchaseFlag } = offered;
  // The first four rows are always shown, with `--` where the service sent nothing. The last three
  // stay empty in that case and are filtered out below. A limit of '2' reads 每人 2 次, while '2次'
  // keeps its own unit and reads 每人 2次.
  const facts = [
    { label: '套餐编号', value: packageId || '--' },
    { label: '到账钱包', value: walletType === 'video' ? '视频点数' : '图片点数' },
    { label: '到账点数', value: pointsText ? <Points>{appendHint(pointsText, '点')}</Points> : '--' },
    { label: '有效期', value: validityText || '--' },
    { label: '赠送', value: bonusText },
    { label: '截止时间', value: endAtText },
    { label: '限购', value: limitPerUserText && `每人 ${appendHint(limitPerUserText, '次')}` },
  ];
  return (
    <>
      <b>{offered.displayName}</b>
      <b className={s.price}>{offered.amountText || '未返回价格'}</b>
      <Facts items={facts.filter(({ value }) => value)} />
      {offered.subtitleText && <p className="muted">{offered.subtitleText}</p>}
      {offered.unavailableText && <Message tone="warning">{offered.unavailableText}</Message>}
      <Button kind="spend" size="l" wide disabled={!canPurchaseFlag} onClick={() => onPay(offered)}>
        {canPurchaseFlag ? '扫码付款' : '当前套餐不可购买'}
      </Button>
    </>
  );
}

/**
 * The third note depends on the wallet, the first two hold for both.
 */
function Notes({ walletType, config }: Pick<PurchasePanelProps, 'walletType' | 'config'>) {
  const { supportWechat, supportQq } = config;
  // A contact that is not configured drops out here. With only a QQ number the line shows that
  // alone, and with neither contact there is no line.
  const support = [supportWechat && `微信：${supportWechat}`, supportQq && `QQ：${supportQq}`].filter(Boolean);
  return (
    <ul className={s.notes}>
      <li>点数不自动续费</li>
      <li>失败任务按规则退回</li>
      <li>{walletType === 'video' ? '视频充值不参与推广分成' : '赠送点数不参与佣金'}</li>
      {support.length > 0 && <li className={s.support}>客服：{support.join('  ')}</li>}
    </ul>
  );
}
