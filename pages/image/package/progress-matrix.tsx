/*
 * Shows a row for each product and a column for each step. The rows come from the first of three
 * sources that has any: stored tasks, the live rows of a run, or the products on the form as
 * waiting rows. Drawing is deferred and memoised down to the cell, so a long table doesn't hold up
 * typing.
 */
import { type CSSProperties, memo, type ReactNode, useDeferredValue, useMemo } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { publicQuoteStatus } from '../../core/tasks/public-texts.ts';
import { droppedGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { inOrderOfCreation, useStoredTasks } from '../../tasks/cards/use-stored-tasks.ts';
import { Badge, type BadgeState, type Column, Path, SectionHead, Table } from '../../ui/index.ts';
import type { PackageFormState } from './package-form.ts';
import s from './package-page.module.css';
import type { PackageParts } from './package-parts.ts';
import { type PackageStep, packageStepOrder, packageSteps } from './package-steps.ts';
import { type PackageRow, pageId, pendingRequests } from './package-work-base.ts';
import { waitingRow } from './product-rows.ts';
import { restoredPackageRows, storedPackageTasks, withDropped, withUnlisted } from './stored-package.ts';

/** Also failures that were made good: the row of their product shows by what. */
const all = () => true;

/**
 * Builds a new array at each call, so it must be read through `useShallow`, which compares the ids
 * and hands back the former array if they match. Otherwise each key press would work out the
 * stored rows again.
 */
const photosOf = ({ products }: PackageFormState) => products.map(({ id }) => id);

/** What has become of every product, step by step. */
export function ProgressMatrix({ work, form, businessMode }: PackageParts & { businessMode: BusinessMode }) {
  const products = useStore(form.state, (state) => state.products);
  const enabled = useStore(form.state, (state) => state.options.enabled);
  const isNewer = useStore(form.state, (state) => isOnNewerRoad(state.options.model));
  const liveRows = useStore(work.view, (view) => view.rows);
  const workflows = useStore(work.view, (view) => view.workflows);
  const listed = useStoredTasks(pageId, businessMode, all);

  // A busy day leaves thousands of records. While a name is typed, the photos stay the same.
  const photos = useStore(form.state, useShallow(photosOf));
  // With photos on the page and a model off the newer road, stored tasks are left out, and live or
  // waiting rows show instead. An empty page shows what is stored, whatever the model.
  const showsStored = isNewer || photos.length === 0;

  const stored = useMemo(() => {
    if (!showsStored) return [];
    // Ids are all that is passed on. Taking `products` itself would make this memo depend on the
    // typed names.
    const shown = photos.map((id) => ({ id }));
    const known = withUnlisted(listed, pendingRequests({ workflows }));
    const tasks = storedPackageTasks(withDropped(known, droppedGenerationTasks(), shown), businessMode);
    return restoredPackageRows(inOrderOfCreation(tasks));
  }, [showsStored, photos, listed, workflows, businessMode]);

  // The order is the rule: stored rows hide live ones, and live ones hide waiting ones. Two new
  // products with neither stored nor live rows give two waiting rows, each step 等待中 or 未启用.
  const rows = useMemo((): readonly PackageRow[] => {
    if (stored.length > 0) return stored;
    if (liveRows.length > 0) return liveRows;
    return products.map((product) => waitingRow(product, enabled));
  }, [stored, liveRows, products, enabled]);
  return (
    <section className={s.matrix} style={{ '--rows': Math.max(rows.length, 1) } as CSSProperties}>
      <SectionHead title="商品进度矩阵" note="每个商品会创建独立素材包文件夹，失败项会保留原因。" />
      {/* A hundred products take their time: what is typed meanwhile goes first. */}
      <Matrix rows={useDeferredValue(rows)} />
    </section>
  );
}

/**
 * Deferring the rows needs this memo: in the urgent draw `rows` is still the former array, so the
 * table is skipped, and the new one follows in a draw that typing can interrupt.
 */
const Matrix = memo(function Matrix({ rows }: { rows: readonly PackageRow[] }) {
  return (
    <Table
      className={s.table}
      columns={columns}
      rows={rows}
      rowKey={({ id }) => id}
      empty={<p className={s.noProducts}>请先上传商品图</p>}
    />
  );
});

/**
 * Made once, outside the component, so the columns stay the same from draw to draw. The cells
 * declared further down are only reached when a `cell` function runs, after the module has loaded.
 */
const columns: readonly Column<PackageRow>[] = [
  { head: '商品', cell: (row) => <Product row={row} /> },
  ...packageStepOrder.map((step) => ({
    head: packageSteps[step].label,
    cell: (row: PackageRow) => <StepState row={row} step={step} />,
  })),
  { head: '输出目录', cell: ({ outputDir }) => <Folder path={outputDir} /> },
];

// Every cell is drawn anew only with its own row.
const Product = memo(function Product({ row: { name, fileName } }: { row: PackageRow }) {
  return <TwoLines first={<b>{name}</b>} second={fileName} title={fileName} />;
});

/**
 * Keyed by the very texts that are stored as a row's status. One that isn't listed, such as 等待中,
 * gets the `idle` badge, so a changed or new text needs its entry here. `fail` also marks the
 * whole cell as failed.
 */
const badges: Readonly<Record<string, BadgeState>> = {
  已完成: 'done',
  失败: 'fail',
  保存失败: 'fail',
  生成中: 'run',
  上传中: 'run',
  保存中: 'run',
  已取消生成: 'cancelled',
};

const StepState = memo(function StepState({ row, step }: { row: PackageRow; step: PackageStep }) {
  const { statuses, details } = row;
  const status = statuses[step];
  const detail = details[step] ?? '';
  // Nothing goes on with these.
  if (['未启用', '已重新提交'].includes(status)) return <span className="muted">{status}</span>;
  return (
    <TwoLines
      first={<Badge state={badges[status] ?? 'idle'}>{publicQuoteStatus(status)}</Badge>}
      second={detail}
      title={detail}
      isFailure={badges[status] === 'fail'}
    />
  );
});

const Folder = memo(function Folder({ path }: { path: string }) {
  // Splits at the last slash of either kind: `D:\out\杯子` gives the parent `D:\out` and the name
  // `杯子`. A path without a slash, or with one at its end, doesn't match and is shown whole as the
  // name.
  const [, parent = '', name = path] = /^(.*)[\\/]([^\\/]+)$/.exec(path) ?? [];
  if (!path) return <span className="muted">-</span>;
  return <TwoLines first={name} second={parent && <Path>{parent}</Path>} title={path} />;
});

type TwoLinesProps = { first: ReactNode; second: ReactNode; title: string; isFailure?: boolean };

/**
 * `|| undefined` leaves the attribute out: React would write `false` as the text "false", and a
 * style that asks only whether `data-failed` is there would still apply.
 */
function TwoLines({ first, second, title, isFailure }: TwoLinesProps) {
  return (
    <span className={s.lines} title={title} data-failed={isFailure || undefined}>
      <span className="cut">{first}</span>
      {second && <small className="cut">{second}</small>}
    </span>
  );
}
