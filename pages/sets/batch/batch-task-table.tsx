/*
 * Shows the lines of a batch with their pictures, badge, progress and failure. The rows arrive
 * finished and the table keeps no state of its own; task label and output count are given once for
 * the whole batch and repeated on each row. A press on refresh is handed to the parent.
 */
import { FilePreviewImage } from '../../forms/file-preview-image.tsx';
import { Badge, Button, classes, Progress, SectionHead, Table } from '../../ui/index.ts';
import s from './batch-page.module.css';
import type { BatchTaskRow } from './line-rows.ts';

type BatchTaskTableProps = {
  rows: readonly BatchTaskRow[];
  taskLabel: string;
  outputCount: number;
  onRefresh: () => void;
};

/** All lines of a batch, each with its own state. */
export function BatchTaskTable({ rows, taskLabel, outputCount, onRefresh }: BatchTaskTableProps) {
  return (
    <>
      <SectionHead
        title="任务列表"
        end={
          <Button kind="quiet" size="xs" onClick={onRefresh}>
            刷新
          </Button>
        }
      />
      <Table
        fine
        columns={[
          { head: '线路名称', cell: ({ name }) => name, wrap: 84 },
          { head: '素材预览', cell: (row) => <BatchRowThumbnails row={row} /> },
          { head: '任务类型', cell: () => taskLabel },
          { head: '模板/规则', cell: ({ ruleText }) => ruleText || '内置规则', wrap: 100 },
          { head: '输出张数', cell: () => outputCount, number: true },
          { head: '状态', width: '24%', cell: (row) => <LineState row={row} /> },
        ]}
        rows={rows}
        rowKey={({ id }) => id}
      />
    </>
  );
}

/**
 * Holds for scenes and models separately, so a row has at most five thumbnails. A product with 6
 * scenes and 1 model shows 1 + 2 + 1 = 4.
 */
const shownOfAKind = 2;

function BatchRowThumbnails({ row: { productFile, sceneFiles = [], modelFiles = [] } }: { row: BatchTaskRow }) {
  // The labels also serve as React keys, so they must differ within a row; the numbers after
  // scenes and models see to that.
  const pictures = [
    ...(productFile ? [{ label: '商品', file: productFile }] : []),
    ...sceneFiles.slice(0, shownOfAKind).map((file, index) => ({ label: `场景${index + 1}`, file })),
    ...modelFiles.slice(0, shownOfAKind).map((file, index) => ({ label: `模特${index + 1}`, file })),
  ];
  if (pictures.length === 0) return <span className="hint">暂无图片</span>;
  return (
    <span className={s.pictures}>
      {pictures.map(({ label, file }) => (
        <FilePreviewImage key={label} file={file} alt={label} fill />
      ))}
    </span>
  );
}

/**
 * Progress is compared with undefined, so 0% is still shown. A failure that merely repeats the
 * status is left out.
 */
function LineState({ row: { badge, status, progress, failure } }: { row: BatchTaskRow }) {
  return (
    <span className={s.state}>
      <Badge state={badge}>{status}</Badge>
      {progress !== undefined && <span className="num muted">{progress}%</span>}
      {progress !== undefined && (
        <span className={s.wide}>
          <Progress value={progress} />
        </span>
      )}
      {failure && failure !== status && <span className={classes('hint', s.wide)}>{failure}</span>}
    </span>
  );
}
