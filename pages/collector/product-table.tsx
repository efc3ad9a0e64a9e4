/*
 * Draws the products as a table and reports clicks to its parent, holding no state itself. It
 * shows rows in the order given: a click on a head only passes a sort key to onSort, and the
 * parent has to come back with new rows, sortBy and sortOrder. The open row is likewise marked
 * from openId, not from the click.
 */
import { ExternalLink } from 'lucide-react';
import { openExternalLink } from '../core/base/external-links.ts';
import { localTimeText } from '../core/base/local-time.ts';
import { Button, type Column, IconButton, Table } from '../ui/index.ts';
import type { HotProduct } from './collector-records.ts';
import { ProductPicture } from './product-picture.tsx';
import s from './product-table.module.css';
import { firstOnListLabel } from './product-texts.ts';

type ProductTableProps = {
  rows: readonly HotProduct[];
  openId: string | undefined;
  sortBy: string;
  sortOrder: 'asc' | 'desc';
  onSort: (key: string) => void;
  onOpen: (product: HotProduct) => void;
  onDelete: (product: HotProduct) => void;
};

export function ProductTable({ rows, openId, sortBy, sortOrder, onSort, onOpen, onDelete }: ProductTableProps) {
  // Spread into a column to make it sortable. With sortBy 'rank' and sortOrder 'asc', the rank
  // column gets sorted 'asc' and the others undefined. The keys are names such as 'shop_name', not
  // the fields of HotProduct, so a new column must use the name its parent sorts by.
  const sortable = (key: string) => ({ onSort: () => onSort(key), sorted: key === sortBy ? sortOrder : undefined });
  const columns: Column<HotProduct>[] = [
    { head: '商品缩略图', cell: (product) => <ProductPicture product={product} className={s.thumb} fill /> },
    { head: '排名', cell: ({ rank }) => rank || '-', number: true, ...sortable('rank') },
    { head: '商品标题 / 链接', cell: (product) => <TitleAndLink product={product} />, ...sortable('title') },
    { head: '店铺名', cell: ({ shopName }) => shopName || '-', cut: 70, width: '10%', ...sortable('shop_name') },
    { head: '价格带', cell: ({ priceRange }) => priceRange || '-', number: true, ...sortable('price_range') },
    { head: '成交金额区间', cell: ({ gmvRange }) => gmvRange || '-', number: true, ...sortable('gmv_range') },
    { head: '销量区间', cell: ({ salesRange }) => salesRange || '-', number: true, ...sortable('sales_range') },
    {
      head: '转化率',
      // As in the other text columns, an empty value shows a dash; for rank, `||` does the same to
      // 0.
      cell: ({ conversionRate }) => conversionRate || '-',
      number: true,
      ...sortable('conversion_rate'),
    },
    { head: '类目', cell: ({ category }) => category || '-', cut: 64, width: '9%', ...sortable('category') },
    { head: '榜单类型', cell: ({ rankType }) => rankType || '-', cut: 110, ...sortable('rank_type') },
    { head: '是否首次上榜', cell: ({ firstOnList }) => firstOnListLabel(firstOnList), ...sortable('first_on_list') },
    { head: '采集时间', cell: ({ capturedAt }) => localTimeText(capturedAt), wrap: 78, ...sortable('captured_at') },
    {
      head: '详情',
      cell: (product) => (
        <Button kind="quiet" size="xs" className={s.action} onClick={() => onOpen(product)}>
          查看
        </Button>
      ),
    },
    {
      head: '操作',
      // The click goes straight to onDelete, so any question to the user before deleting belongs
      // to the parent.
      cell: (product) => (
        <Button kind="quiet" size="xs" danger className={s.action} onClick={() => onDelete(product)}>
          删除
        </Button>
      ),
    },
  ];
  // Rows are keyed and marked by id, so the mark stays right when fresh data brings new objects
  // for the same products.
  return (
    <Table
      fine
      tall
      keepLast={2}
      className={s.products}
      columns={columns}
      rows={rows}
      rowKey={({ id }) => id}
      isSelected={({ id }) => id === openId}
    />
  );
}

/**
 * Without an address the button is disabled. A link that fails to open is ignored quietly: the
 * empty catch keeps the rejected promise from surfacing as an unhandled error.
 */
function TitleAndLink({ product: { title, productUrl } }: { product: HotProduct }) {
  return (
    <div className={s.title}>
      <p className="two-lines" title={title}>
        {title || '未命名商品'}
      </p>
      <IconButton
        icon={ExternalLink}
        label="打开商品链接"
        size="xs"
        disabled={!productUrl}
        onClick={() => void openExternalLink(productUrl).catch(() => {})}
      />
    </div>
  );
}
