/*
 * Renders one product with long texts at a fixed width and measures the result. It needs a real
 * layout engine: where nothing is laid out, both widths would be 0 and agree for no reason.
 */
import { flushSync } from 'react-dom';
import { expect, test } from 'vitest';
import { box, render } from '../ui/render.fixture.ts';
import { parseHotProduct } from './collector-records.ts';
import { ProductTable } from './product-table.tsx';

const nothing = () => undefined;

test('at the usual width long prices and sales leave the date whole, and nothing lies out of sight', () => {
  const product = parseHotProduct(
    {
      title: '加绒加厚保暖连帽卫衣男女同款秋冬宽松百搭',
      shop_name: '云朵家居生活旗舰店官方自营',
      price_range: '1299.00-12999.00',
      gmv_range: '1000000-2500000',
      sales_range: '100000-250000',
      conversion_rate: '15.28%-20.56%',
      category: '服饰内衣/女装/连衣裙',
      rank_type: '商品榜',
      first_on_list: false,
      captured_at: '2026-12-29T12:00:00',
    },
    0,
  );
  const actions = { onSort: nothing, onOpen: nothing, onDelete: nothing };
  box.style.width = '1188px';
  // Without flushSync React might commit later, and the lookups below would find no table.
  flushSync(() =>
    render(<ProductTable rows={[product]} openId={undefined} sortBy="rank" sortOrder="asc" {...actions} />),
  );

  const table = box.querySelector('table') as HTMLTableElement;
  // Equal widths mean that nothing has to be scrolled to sideways.
  expect(table.parentElement?.scrollWidth).toBe(table.parentElement?.clientWidth);
  const cell = [...box.querySelectorAll('td > span')].find(({ textContent }) => textContent?.startsWith('2026'));
  const date = document.createRange();
  date.setStart(cell?.firstChild as Text, 0);
  date.setEnd(cell?.firstChild as Text, '2026/12/29'.length);
  // A range has a rectangle for each line it touches, so a single one proves the ten characters
  // weren't broken.
  expect(date.getClientRects()).toHaveLength(1);
});
