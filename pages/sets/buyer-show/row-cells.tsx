/*
 * Draws the editable cells and the state cell of a row in the batch table. The cells keep no
 * values of their own: a text, a chosen photo or a notice from the drop target goes up through the
 * change callback with the id of the row, and comes back as props. All three are memoized, so a
 * cell is drawn again only when its own props change, which is why the callback has to keep its
 * identity.
 */
import { Plus, X } from 'lucide-react';
import { memo } from 'react';
import { publicStatusText, publicText } from '../../core/api/error-texts/customer-message.ts';
import { useFileAddress } from '../../forms/file-preview-image.tsx';
import { PictureDropTarget } from '../../forms/images/picture-drop-target.tsx';
import { Badge, type BadgeState, Icon, IconButton, Picture, TextField } from '../../ui/index.ts';
import s from './batch-page.module.css';
import type { BuyerRowStatus, RowChanges } from './batch-rows.ts';
import type { ShowTexts } from './show-choices.ts';

/** Typing into one of a hundred rows leaves the others alone: `onChange` stays the same. */
interface CellProps {
  id: string;
  /** With the number of the row. */
  label: string;
  isOpen: boolean;
  onChange: (id: string, changes: RowChanges) => void;
}

type RowTextProps = CellProps & { name: keyof ShowTexts; text: string; placeholder: string; isMissing: boolean };

export const RowText = memo(function RowText(props: RowTextProps) {
  const { id, label, isOpen, onChange, name, text, placeholder, isMissing } = props;
  return (
    <TextField
      size="s"
      aria-label={label}
      aria-invalid={isMissing || undefined}
      className={isOpen ? undefined : s.settled}
      disabled={!isOpen}
      placeholder={isOpen ? placeholder : ''}
      value={text}
      onChange={(value) => onChange(id, { [name]: value })}
    />
  );
});

/** Twice the side of the frame, for dense screens. */
const thumbnailSide = 72;

type RowPhotoProps = CellProps & { name: 'productFile' | 'referenceFile'; file: File | undefined; hint: string };

export const RowPhoto = memo(function RowPhoto({ id, label, isOpen, onChange, name, file, hint }: RowPhotoProps) {
  // The address is asked for before the early return, because a hook has to run at every render,
  // whether the row is open or settled.
  const picture = <Picture src={useFileAddress(file, thumbnailSide)} alt={label} fill />;
  if (!isOpen) return file && <span className={s.photo}>{picture}</span>;
  // A product photo can be replaced but not taken away; the optional reference can be both.
  const isRemovable = file && name === 'referenceFile';
  return (
    <span className={s.photo} title={hint}>
      <PictureDropTarget
        className={file ? s.filled : s.vacant}
        title={label}
        multiple={false}
        onFiles={([chosen]) => chosen && onChange(id, { [name]: chosen })}
        onNotice={(message) => onChange(id, { message })}
      >
        {file ? picture : <Icon of={Plus} />}
      </PictureDropTarget>
      {isRemovable && (
        <IconButton icon={X} size="xs" label={`移除${label}`} onClick={() => onChange(id, { [name]: undefined })} />
      )}
    </span>
  );
});

/**
 * Four stages of work share one badge. The record type demands an entry for each status, so a new
 * status without a badge doesn't compile.
 */
const badges: Record<BuyerRowStatus, BadgeState> = {
  待生成: 'idle',
  上传中: 'run',
  提交中: 'run',
  生成中: 'run',
  保存中: 'run',
  已完成: 'done',
  失败: 'fail',
  等待继续生成: 'wait',
  等待恢复: 'wait',
};

export const RowState = memo(function RowState({ status, message }: { status: BuyerRowStatus; message: string }) {
  // The same cleaned text serves as tooltip and hint, so a message that is cut off can still be
  // read in full by hovering.
  const text = publicText(message);
  return (
    <span className={s.state} title={text}>
      <Badge state={badges[status]}>{publicStatusText(status)}</Badge>
      {text && <span className="hint">{text}</span>}
    </span>
  );
});
