import { Plus, Trash2, X } from 'lucide-react';
import { publicStatusText } from '../../core/api/error-texts/customer-message.ts';
import { useFileAddress } from '../../forms/file-preview-image.tsx';
import { PictureDropTarget } from '../../forms/images/picture-drop-target.tsx';
import { Badge, type BadgeState, Icon, IconButton, Picture, Table, TextField } from '../../ui/index.ts';
import s from './batch-page.module.css';
import { type BuyerRowStatus, type BuyerShowBatchRow, isRowOpen, type RowChanges } from './batch-rows.ts';
import type { ShowTexts } from './show-choices.ts';

/** Twice the side of the frame, for dense screens. */
const thumbnailSide = 72;

const badges: Record<BuyerRowStatus, BadgeState> = {
  待生成: 'idle',
  上传中: 'run',
  提交中: 'run',
  生成中: 'run',
  保存中: 'run',
  已完成: 'done',
  失败: 'fail',
  等待恢复: 'wait',
};

type RowTableProps = {
  rows: readonly BuyerShowBatchRow[];
  locked: boolean;
  onChange: (id: string, changes: RowChanges) => void;
  onRemove: (id: string) => void;
};

/** The products of a batch. What can't be changed any more reads as text. */
export function RowTable({ rows, locked, onChange, onRemove }: RowTableProps) {
  const entries = rows.map((row, index) => ({ row, number: index + 1, isOpen: !locked && isRowOpen(row) }));
  type Entry = (typeof entries)[number];

  const textCell = (name: keyof ShowTexts, label: string, placeholder: string) =>
    function cell({ row, number, isOpen }: Entry) {
      return (
        <TextField
          size="s"
          aria-label={`${label} ${number}`}
          className={isOpen ? undefined : s.settled}
          disabled={!isOpen}
          placeholder={isOpen ? placeholder : ''}
          value={row[name]}
          onChange={(text) => onChange(row.id, { [name]: text })}
        />
      );
    };
  return (
    <Table
      fine
      className={s.rows}
      columns={[
        {
          head: '商品图',
          cell: ({ row, number, isOpen }) => (
            <RowPhoto
              title={`商品图 ${number}`}
              hint="替换商品图"
              file={row.productFile}
              isOpen={isOpen}
              onFile={(productFile) => onChange(row.id, { productFile })}
            />
          ),
        },
        {
          head: '参考图',
          cell: ({ row, number, isOpen }) => (
            <RowPhoto
              title={`参考图 ${number}`}
              hint="参考图（可选）"
              file={row.referenceFile}
              isOpen={isOpen}
              onFile={(referenceFile) => onChange(row.id, { referenceFile })}
              onRemove={() => onChange(row.id, { referenceFile: undefined })}
            />
          ),
        },
        { head: '商品名称', width: '24%', cell: textCell('productName', '商品名称', '') },
        { head: '商品类型', width: '16%', cell: textCell('category', '商品类型', '必填') },
        { head: '场景说明', width: '18%', cell: textCell('scene', '场景说明', '可选') },
        { head: '状态', width: '24%', cell: ({ row }) => <RowState row={row} /> },
        {
          head: '',
          cell: ({ row, isOpen }) =>
            isOpen &&
            row.status === '待生成' && (
              <IconButton icon={Trash2} label="移除此行" size="xs" onClick={() => onRemove(row.id)} />
            ),
        },
      ]}
      rows={entries}
      rowKey={({ row }) => row.id}
    />
  );
}

type RowPhotoProps = {
  title: string;
  hint: string;
  file: File | undefined;
  isOpen: boolean;
  onFile: (file: File | undefined) => void;
  onRemove?: () => void;
};

function RowPhoto({ title, hint, file, isOpen, onFile, onRemove }: RowPhotoProps) {
  const picture = <Picture src={useFileAddress(file, thumbnailSide)} alt={title} fill />;
  if (!isOpen) return file && <span className={s.photo}>{picture}</span>;
  return (
    <span className={s.photo} title={hint}>
      <PictureDropTarget
        className={file ? s.filled : s.vacant}
        title={title}
        multiple={false}
        onFiles={([chosen]) => onFile(chosen)}
      >
        {file ? picture : <Icon of={Plus} />}
      </PictureDropTarget>
      {file && onRemove && <IconButton icon={X} size="xs" label={`移除${title}`} onClick={onRemove} />}
    </span>
  );
}

function RowState({ row: { status, message } }: { row: BuyerShowBatchRow }) {
  const text = publicStatusText(message);
  return (
    <span className={s.state} title={text}>
      <Badge state={badges[status]}>{publicStatusText(status)}</Badge>
      {text && <span className="hint">{text}</span>}
    </span>
  );
}
