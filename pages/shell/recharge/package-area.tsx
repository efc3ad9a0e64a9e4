/*
 * Shows one wallet's packages in groups and passes the chosen one to the purchase panel. The
 * choice is kept as a key, not as an object, so it survives a new reading that builds new objects.
 * The message for loading, failure or no packages takes the place of the groups just when there
 * are none.
 */
import { Coins, PackageX } from 'lucide-react';
import { useState } from 'react';
import { Button, Empty, Message, SectionHead } from '../../ui/index.ts';
import { PackageCard } from './package-card.tsx';
import { PackageTag } from './package-tag.tsx';
import { type RechargePackageGroup, selectedPackage } from './packages.ts';
import { PurchasePanel, type PurchasePanelProps } from './purchase-panel.tsx';
import s from './recharge.module.css';

type PackageAreaProps = Omit<PurchasePanelProps, 'offered'> & {
  /** Those of the wallet that shows. */
  groups: readonly RechargePackageGroup[];
  loading: boolean;
  /**
   * Has no effect while groups are at hand: a failed refresh leaves the packages on view.
   */
  failed: boolean;
  load: () => void;
};

/** The packages of one wallet, and beside them the one that is chosen. */
export function PackageArea({ groups, loading, failed, load, ...purchase }: PackageAreaProps) {
  // Empty until packages arrive; a click on a card then replaces the key.
  const [selectedKey, setSelectedKey] = useState('');
  const isVideo = purchase.walletType === 'video';
  // The choice runs across all groups. With no key, or one that is in none of these groups, a
  // package is picked anew and its key stored during rendering. React then renders again at once,
  // and as the keys now agree, it stops there. Without packages this is undefined and nothing is
  // stored.
  const selected = selectedPackage(
    groups.flatMap(({ packages }) => packages),
    selectedKey,
  );
  // What was offered first stays chosen when the packages are read again.
  if (selected && selected.key !== selectedKey) setSelectedKey(selected.key);

  // Loading is tested before failure, so a retry shows progress and not the earlier error.
  function state() {
    if (loading) {
      return (
        <Empty icon={Coins} title="正在读取套餐配置">
          请稍等，正在从服务端同步套餐。
        </Empty>
      );
    }
    if (failed) {
      return (
        <Message
          tone="danger"
          action={
            <Button size="xs" onClick={load}>
              刷新
            </Button>
          }
        >
          套餐读取失败，请稍后重试
        </Message>
      );
    }
    return <Empty icon={PackageX} title={`${isVideo ? '视频' : '图片'}充值套餐暂未配置，请联系管理员。`} />;
  }

  // A card counts as selected by object identity, which works because `selected` is taken from
  // these same groups.
  return (
    <div className={s.area}>
      <section className={s.packages}>
        <SectionHead
          title={isVideo ? '视频套餐' : '图片套餐'}
          note="请选择要充值的钱包和套餐。"
          end={<PackageTag>{isVideo ? '视频点数' : '图片点数'}</PackageTag>}
        />
        {groups.length === 0 && state()}
        {groups.map(({ groupId, groupName, packages }) => (
          <section key={groupId} className={s.group}>
            <h3>
              {groupName} <span className="hint">{packages.length} 个套餐</span>
            </h3>
            <div className={s.cards}>
              {packages.map((offered) => (
                <PackageCard
                  key={offered.key}
                  offered={offered}
                  selected={offered === selected}
                  onSelect={() => setSelectedKey(offered.key)}
                />
              ))}
            </div>
          </section>
        ))}
      </section>
      <PurchasePanel {...purchase} offered={selected} />
    </div>
  );
}
