/*
 * Draws the row of filter controls above the table and hands changes up as partial filters. The
 * values shown come from `view`, so a choice appears once the caller has put it there. `FilterRow`
 * itself keeps just whether the category list is open. Searching goes through one function, shared
 * by the button and the Enter key in both keyword fields. Batches and categories have components
 * of their own, which also list a chosen entry that the present choices no longer hold.
 */
import { ChevronDown } from 'lucide-react';
import { memo, type ReactNode, useState } from 'react';
import { localTimeText } from '../core/base/local-time.ts';
import { Button, Check, type Choices, Icon, onEnter, Popover, SearchField, Select, TextField } from '../ui/index.ts';
import s from './collector-library.module.css';
import type { HotProductBatch } from './collector-records.ts';
import type { LibraryFilters, LibraryView } from './library-view.ts';

const timeRanges: Choices<LibraryFilters['timeRange']> = [
  { value: 'today', label: '今天' },
  { value: 'yesterday', label: '昨天' },
  { value: '7d', label: '近 7 天' },
  { value: '30d', label: '近 30 天' },
  { value: 'custom', label: '自定义' },
];
/**
 * Strings, not booleans: the empty one sets no condition, while `false` is a choice of its own.
 */
const firstOnListChoices: Choices<LibraryFilters['firstOnList']> = [
  { value: '', label: '首次不限' },
  { value: 'true', label: '首次上榜' },
  { value: 'false', label: '非首次' },
];

/** Without the seconds, so that the list has room for the rest. */
function batchLabel({ capturedAt, rankType, cloudSyncStatus }: HotProductBatch): string {
  // A text that ends in 14:05:33 is cut to 14:05. One that ends in 14:05 has no second pair to
  // lose and stays.
  const time = localTimeText(capturedAt).replace(/(:\d\d):\d\d$/, '$1');
  // Whatever isn't `success` reads as waiting, a failed upload too. An empty time or rank type
  // drops out without leaving a double space.
  return [time, rankType, cloudSyncStatus === 'success' ? '已同步' : '待同步'].filter(Boolean).join(' ');
}

type FilterRowProps = {
  view: LibraryView;
  /**
   * Gets the changed fields alone; the receiver has to merge them into the rest.
   */
  onChange: (filters: Partial<LibraryFilters>) => void;
  onSearch: () => void;
  /** Stands behind the filters, or below them where they fill the row. */
  children: ReactNode;
};

/** What the table shows. Nothing changes there before the seller asks for it. */
export function FilterRow({ view, onChange, onSearch, children }: FilterRowProps) {
  const { filters, choices, batches } = view;
  // A count, not a flag: loads and actions can overlap, and the row is busy until the last has
  // ended.
  const isBusy = view.running > 0;
  // Held here and not in `Categories`, so that a search can close the list.
  const [areCategoriesOpen, openCategories] = useState(false);
  // The list closes even while something runs. The busy check has to be here because Enter comes
  // this way without the button.
  const search = () => {
    openCategories(false);
    if (!isBusy) onSearch();
  };
  const chooseDate = (name: 'startDate' | 'endDate') => (date: string) => {
    // An emptied date keeps the last one: a clear without dates would reach further than it says.
    if (date) onChange({ [name]: date });
  };
  return (
    <div className={s.filters} data-wraps={filters.timeRange === 'custom' || undefined}>
      <Select
        aria-label="时间"
        className={s.time}
        value={filters.timeRange}
        options={timeRanges}
        onChange={(timeRange) => onChange({ timeRange })}
      />
      {filters.timeRange === 'custom' && (
        <>
          <TextField
            type="date"
            aria-label="开始日期"
            className={s.date}
            value={filters.startDate}
            onChange={chooseDate('startDate')}
          />
          <TextField
            type="date"
            aria-label="结束日期"
            className={s.date}
            value={filters.endDate}
            onChange={chooseDate('endDate')}
          />
        </>
      )}
      <Select
        aria-label="首次上榜"
        className={s.first}
        value={filters.firstOnList}
        options={firstOnListChoices}
        onChange={(firstOnList) => onChange({ firstOnList })}
      />
      <Select
        aria-label="榜单"
        className={s.rank}
        value={filters.rankType}
        options={[{ value: '', label: '全部榜单' }, ...choices.rankTypes]}
        onChange={(rankType) => onChange({ rankType })}
      />
      <Categories
        chosen={filters.categories}
        choices={choices.categories}
        open={areCategoriesOpen}
        onOpenChange={openCategories}
        onChange={(categories) => onChange({ categories })}
      />
      <Batches chosen={filters.batch} batches={batches} onChange={onChange} />
      <div className={s.search}>
        <SearchField
          placeholder="商品关键词"
          className={s.keyword}
          value={filters.keyword}
          onChange={(keyword) => onChange({ keyword })}
          onKeyDown={onEnter(search)}
        />
        <SearchField
          placeholder="店铺关键词"
          className={s.keyword}
          value={filters.shopKeyword}
          onChange={(shopKeyword) => onChange({ shopKeyword })}
          onKeyDown={onEnter(search)}
        />
        <Button kind="primary" busy={isBusy && '查询'} onClick={search}>
          查询
        </Button>
        {children}
      </div>
    </div>
  );
}

/** There may be thousands: they aren't drawn anew with each letter that is typed beside them. */
const Batches = memo(function Batches({
  chosen,
  batches,
  onChange,
}: Pick<LibraryView, 'batches'> & Pick<FilterRowProps, 'onChange'> & { chosen: HotProductBatch | undefined }) {
  // A chosen batch that the list lacks goes in front, or the select would have no option for its
  // value: with 3 chosen and 7 and 5 listed, the options are 3, 7, 5.
  const listed = chosen && !batches.some(({ id }) => id === chosen.id) ? [chosen, ...batches] : batches;
  // The empty value matches no listed batch, so `find` gives undefined and the filter is lifted.
  // The memo compares props by identity: it helps only as long as the caller passes the same
  // `onChange` and `batches` while someone types.
  return (
    <Select
      aria-label="批次"
      className={s.batch}
      value={chosen?.id ?? ''}
      options={[
        { value: '', label: '全部批次' },
        ...listed.map((one) => ({ value: one.id, label: batchLabel(one), title: batchLabel(one) })),
      ]}
      onChange={(id) => onChange({ batch: listed.find((one) => one.id === id) })}
    />
  );
});

function Categories(props: {
  chosen: string[];
  choices: readonly string[];
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * Gets the whole new selection, not the one category that was switched.
   */
  onChange: (categories: string[]) => void;
}) {
  const { chosen, choices, open, onOpenChange, onChange } = props;
  // One that was chosen before another time range must not vanish with its check box.
  const shown = [...new Set([...chosen, ...choices])];
  // Chosen ones come first and the set drops their second mention: 鞋 chosen out of 包 and 鞋 gives
  // 鞋, 包. One that the choices lack disappears from the list as soon as it is unchecked.
  return (
    <Popover
      label="选择类目"
      open={open}
      onOpenChange={onOpenChange}
      trigger={
        <Button className={s.categories}>
          {chosen.length > 0 ? `已选 ${chosen.length} 个类目` : '全部类目'}
          <Icon of={ChevronDown} size={14} />
        </Button>
      }
    >
      <div className={s.panel}>
        <header>
          <b>选择类目</b>
          <Button kind="quiet" size="xs" disabled={chosen.length === 0} onClick={() => onChange([])}>
            清空
          </Button>
        </header>
        {shown.length === 0 && <p className="muted">暂无类目选项</p>}
        <ul>
          {shown.map((category) => (
            <li key={category}>
              <Check
                checked={chosen.includes(category)}
                onChange={(on) => onChange(on ? [...chosen, category] : chosen.filter((one) => one !== category))}
              >
                {category}
              </Check>
            </li>
          ))}
        </ul>
        <Button size="s" onClick={() => onOpenChange(false)}>
          完成
        </Button>
      </div>
    </Popover>
  );
}
