/*
 * Draws a package as a button that reports its choice through `onSelect`; whether it is selected
 * is decided by the parent. Texts that the service left out either get a substitute, as the price
 * does, or drop out with their tag.
 */
import { classes } from '../../ui/index.ts';
import { PackageTag } from './package-tag.tsx';
import type { RechargePackageView } from './packages.ts';
import s from './recharge.module.css';
import { appendHint } from './recharge-fields.ts';

type PackageCardProps = { offered: RechargePackageView; selected: boolean; onSelect: () => void };

/** Packages that can't be bought can be chosen too: the panel beside them says why. */
export function PackageCard({ offered, selected, onSelect }: PackageCardProps) {
  const { primaryFlag, recommendFlag, canPurchaseFlag } = offered;
  // One tag at most: the service's badge goes before the bonus, and that before the program's own
  // word. The colour follows the flags, so a badge on a recommended package is gold too.
  const tag = offered.badgeText || offered.bonusText || recommendation(offered);
  return (
    <button
      type="button"
      className={s.card}
      aria-pressed={selected}
      data-unavailable={!canPurchaseFlag || undefined}
      onClick={onSelect}
    >
      <span className={s.name}>
        <b>{offered.displayName}</b>
        {tag && <PackageTag tone={primaryFlag || recommendFlag ? 'gold' : 'blue'}>{tag}</PackageTag>}
      </span>
      <span className={classes('two-lines', s.subtitle)}>{offered.subtitleText}</span>
      <b className={s.price}>{offered.amountText || '未返回价格'}</b>
      <span className={s.tags}>
        {packageFacts(offered).map((fact) => (
          <PackageTag key={fact} tone="gray">
            {fact}
          </PackageTag>
        ))}
      </span>
      <span className={s.choice}>{offered.unavailableText || (selected ? '已选择' : '选择')}</span>
    </button>
  );
}

/**
 * A package with both flags counts as primary; '' means that no tag is drawn.
 */
export function recommendation({ primaryFlag, recommendFlag }: RechargePackageView): string {
  if (primaryFlag) return '主推';
  return recommendFlag ? '推荐' : '';
}

function packageFacts(offered: RechargePackageView): string[] {
  const { walletType, pointsText, validityText, isTemporary, endAtText, limitPerUserText } = offered;
  // Empty entries are filtered out, so a temporary package with a validity of '30 天' and nothing
  // else gives '有效期：30 天' and '限时'. The differing prefixes keep the facts distinct, as they serve
  // as React keys.
  return [
    pointsText && `${walletType === 'video' ? '视频' : '图片'}点数：${appendHint(pointsText, '点')}`,
    validityText && `有效期：${validityText}`,
    isTemporary ? '限时' : '',
    endAtText && `截止 ${endAtText}`,
    limitPerUserText && `每人限购 ${appendHint(limitPerUserText, '次')}`,
  ].filter(Boolean);
}
