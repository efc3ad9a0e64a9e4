/*
 * Shows earlier pictures or videos from the asset library, sorted and at a chosen size, and lets
 * several be added to the board or downloaded together. The library hook supplies the assets,
 * historyItems turns them into the list for the chosen kind and order, and the batch hook holds
 * selection, progress and failures. The bar, the error line and the list share that one batch.
 * While it runs, or once it is outdated, kind, order and selection mode are locked.
 */
import { Minus, Plus } from 'lucide-react';
import { useMemo, useState } from 'react';
import { useAssetLibrary } from '../../forms/assets/use-asset-library.ts';
import { Button, IconButton, Message, Select, Tabs } from '../../ui/index.ts';
import { useCanvas } from '../workspace/open-canvas.tsx';
import { CanvasFloatingPanel } from './canvas-floating-panel.tsx';
import s from './canvas-history-panel.module.css';
import { type HistoryOrder, historyItems } from './history-items.ts';
import { HistoryList } from './history-list.tsx';
import { type HistoryBatch, useHistoryBatch } from './use-history-batch.ts';

/**
 * The values are handed to historyItems as the kind to list.
 */
const kinds = [
  { value: 'image', label: '图片历史' },
  { value: 'video', label: '视频历史' },
];

const orders = [
  { value: 'newest', label: '最新优先' },
  { value: 'oldest', label: '最早优先' },
] as const;

/**
 * Ordered from small to large, since the buttons step through by index. A larger picture means
 * fewer columns: 75% puts four in a row, 200% just one.
 */
const historyThumbnailSizes = [
  { percent: 75, columns: 4 },
  { percent: 100, columns: 3 },
  { percent: 150, columns: 2 },
  { percent: 200, columns: 1 },
];

/** Earlier pictures and videos of this computer and of the account's tasks, to be brought onto the board. */
export function CanvasHistoryPanel({ onClose }: { onClose: () => void }) {
  const canvas = useCanvas();
  const library = useAssetLibrary();
  const batch = useHistoryBatch(canvas);
  const [kind, setKind] = useState('image');
  const [order, setOrder] = useState<HistoryOrder>('newest');
  // An index into the sizes, not a percentage: 1 stands for 100% in three columns.
  const [size, setSize] = useState(1);
  // The buttons stop at both ends of the list; the defaults satisfy the type of an indexed read
  // and equal the starting size.
  const { percent = 100, columns = 3 } = historyThumbnailSizes[size] ?? {};
  const { assets, loading } = library;
  // Worked out again when assets, kind or order change, but not when thumbnails are resized or a
  // batch moves on.
  const items = useMemo(() => historyItems(assets, kind, order), [assets, kind, order]);
  // Resizing doesn't use this: it stays possible during a run and stops only when the batch is
  // outdated.
  const isOff = batch.running !== null || batch.isOutdated;

  // The list's key holds kind and order, so changing either mounts a fresh list, while a new size
  // keeps the present one. Loading is announced only while there is nothing to show, so items
  // already listed stay in place during a reload. The hint for an empty history waits until
  // loading has ended without an error.
  return (
    <CanvasFloatingPanel
      title="历史记录"
      closeLabel="关闭历史记录"
      onClose={onClose}
      className={s.history}
      actions={
        <Button
          kind="quiet"
          size="s"
          aria-pressed={batch.isSelecting}
          disabled={isOff || loading}
          onClick={batch.toggleSelecting}
        >
          批量选择
        </Button>
      }
    >
      <Tabs
        aria-label="历史类型"
        value={kind}
        options={kinds.map((tab) => ({ ...tab, disabled: isOff }))}
        onChange={(next) => {
          // The selection belongs to the kind being left, so it is cleared along with the switch.
          // Changing the order keeps it.
          setKind(next);
          batch.clear();
        }}
      />
      <div className={s.tools}>
        <Select
          size="s"
          aria-label="历史排序"
          value={order}
          options={orders}
          disabled={isOff}
          onChange={(next) => setOrder(next)}
        />
        <IconButton
          icon={Minus}
          size="s"
          label="缩小缩略图"
          disabled={size === 0 || batch.isOutdated}
          onClick={() => setSize(size - 1)}
        />
        <span className="num">{percent}%</span>
        <IconButton
          icon={Plus}
          size="s"
          label="放大缩略图"
          disabled={size === historyThumbnailSizes.length - 1 || batch.isOutdated}
          onClick={() => setSize(size + 1)}
        />
      </div>
      {batch.isSelecting && <BatchBar batch={batch} items={items} />}
      {batch.running && (
        <Message busy>
          {batch.running.action === 'use' ? '正在添加' : '正在下载'} {batch.running.done}/{batch.running.total}
        </Message>
      )}
      <HistoryError batch={batch} library={library} />
      {loading && items.length === 0 && <Message busy>加载中…</Message>}
      {!loading && items.length === 0 && !library.error && <p className="hint">暂无历史记录</p>}
      {items.length > 0 && <HistoryList key={`${kind} ${order}`} items={items} columns={columns} batch={batch} />}
    </CanvasFloatingPanel>
  );
}

function BatchBar({ batch, items }: { batch: HistoryBatch; items: ReturnType<typeof historyItems> }) {
  // Taken from the listed items, so an id no longer among them is neither counted nor run, and the
  // batch follows the order of the list.
  const selected = items.filter(({ id }) => batch.selectedIds.has(id));
  // Also locks the button that ends selecting, so a run can't lose its selection from here.
  const isOff = batch.running !== null || batch.isOutdated;
  return (
    <div className={s.batch}>
      <span>已选 {selected.length} 项</span>
      <Button size="s" disabled={isOff || selected.length === 0} onClick={() => batch.run('use', selected)}>
        添加到画布
      </Button>
      <Button
        size="s"
        title="下载所选资产"
        disabled={isOff || selected.length === 0}
        onClick={() => batch.run('download', selected)}
      >
        批量下载
      </Button>
      <Button kind="quiet" size="s" disabled={isOff} onClick={batch.toggleSelecting}>
        取消选择
      </Button>
    </div>
  );
}

/**
 * Shows one error at a time, with the button that suits it. Failed items of a batch offer a retry,
 * which goes before reloading the library; a batch error with neither of these has no button.
 */
function HistoryError({ batch, library }: { batch: HistoryBatch; library: ReturnType<typeof useAssetLibrary> }) {
  // An outdated batch outranks the other errors, since its text asks for the panel to be reopened.
  // A batch error hides one from the library.
  const text = batch.isOutdated ? '账号已切换，请关闭后重新打开历史记录' : batch.error || library.error;
  if (!text) return null;
  return (
    <Message
      tone="danger"
      className={s.error}
      action={
        batch.failed ? (
          <Button kind="quiet" size="xs" disabled={batch.isOutdated} onClick={batch.retry}>
            重试失败项
          </Button>
        ) : (
          library.error && (
            <Button kind="quiet" size="xs" disabled={library.loading} onClick={() => void library.refresh()}>
              重新加载
            </Button>
          )
        )
      }
    >
      {text}
    </Message>
  );
}
