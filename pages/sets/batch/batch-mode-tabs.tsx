/*
 * Offers the two kinds of batch as a segmented control. It holds no state: the parent passes the
 * value in and hears of a choice through `onChange`, and `isCross` puts a prefix before both
 * labels.
 */
import { Segmented } from '../../ui/index.ts';
import type { BatchTaskType } from './batch-lines.ts';

type BatchModeTabsProps = { value: BatchTaskType; isCross: boolean; onChange: (taskType: BatchTaskType) => void };

/** What the photos become. */
export function BatchModeTabs({ value, isCross, onChange }: BatchModeTabsProps) {
  const market = isCross ? '跨境' : '';
  return (
    <Segmented
      aria-label="任务类型"
      value={value}
      options={[
        { value: 'detail', label: `${market}详情页批量`, title: '按商品图批量生成详情页方案' },
        { value: 'video', label: `${market}视频批量`, title: '按视频脚本文案创建多个视频任务' },
      ]}
      onChange={onChange}
    />
  );
}
