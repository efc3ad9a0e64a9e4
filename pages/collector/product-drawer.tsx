/*
 * Shows one product in a side panel and looks after keyboard focus and the Escape key while it is
 * mounted. One effect takes the focus on mount and hands it back on unmount; the other listens on
 * the window and turns Escape into a call of onClose. The panel keeps no open or closed state, so
 * it disappears only when its parent stops rendering it.
 */
import { X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { localTimeText } from '../core/base/local-time.ts';
import { Button, classes, Facts, IconButton, useDialogOpen } from '../ui/index.ts';
import type { HotProduct } from './collector-records.ts';
import s from './product-drawer.module.css';
import { ProductPicture } from './product-picture.tsx';
import { firstOnListLabel } from './product-texts.ts';

type ProductDrawerProps = {
  product: HotProduct;
  /** Whether its page is the visible one. */
  active: boolean;
  onClose: () => void;
};

/** All that is known of one product, beside the table. */
export function HotProductDetailDrawer({ product, active, onClose }: ProductDrawerProps) {
  const drawer = useRef<HTMLElement>(null);
  // The hook stands first on purpose: after `active &&` it would be skipped on a hidden page, and
  // React needs the same hooks in each render.
  const hears = !useDialogOpen() && active;

  // Opened from a row, it gives the focus back there, unless the seller has moved on.
  useEffect(() => {
    // Must be read before the focus() below, or the panel would remember itself as its opener.
    const opener = document.activeElement;
    const element = drawer.current;
    element?.focus();
    return () => {
      // When a focused element leaves the document, the browser falls back to body, so body counts
      // as focus still held by the panel.
      const isHeld = element?.contains(document.activeElement) || document.activeElement === document.body;
      if (isHeld && opener instanceof HTMLElement) opener.focus();
    };
  }, []);

  useEffect(() => {
    const closeOnEscape = (event: KeyboardEvent) => {
      // An Escape that another handler has already used up with preventDefault leaves the panel
      // open.
      if (hears && event.key === 'Escape' && !event.defaultPrevented) onClose();
    };
    window.addEventListener('keydown', closeOnEscape);
    return () => window.removeEventListener('keydown', closeOnEscape);
  }, [hears, onClose]);

  // tabIndex -1 lets focus() land on the aside without making it a stop for the Tab key.
  return (
    <aside ref={drawer} tabIndex={-1} className={s.drawer} aria-label="商品详情">
      <header className={s.head}>
        <div>
          <h2>商品详情</h2>
          <p className="hint num">{localTimeText(product.capturedAt)}</p>
        </div>
        <IconButton icon={X} label="关闭" onClick={onClose} />
      </header>
      <ProductPicture product={product} className={s.picture} />
      <h3 className={classes('two-lines', s.title)} title={product.title}>
        {product.title || '未命名商品'}
      </h3>
      <Facts
        twoColumns
        stacked
        items={[
          { label: '排名', value: product.rank || '-' },
          { label: '店铺', value: product.shopName || '-' },
          { label: '价格带', value: product.priceRange || '-' },
          { label: '销量区间', value: product.salesRange || '-' },
          { label: '成交金额', value: product.gmvRange || '-' },
          { label: '转化率', value: product.conversionRate || '-' },
          { label: '类目', value: product.category || '-' },
          { label: '榜单', value: product.rankType || '-' },
          { label: '首次上榜', value: firstOnListLabel(product.firstOnList) },
        ]}
      />
      <div className={s.making}>
        {['生成主图', '生成详情页', '生成买家秀', '生成图文'].map((word) => (
          <Button key={word} size="s" disabled title="暂未开放">
            {word}
          </Button>
        ))}
      </div>
    </aside>
  );
}
