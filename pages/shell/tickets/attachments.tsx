/*
 * Lets somebody choose files and shows how many are chosen. It keeps no files itself: the parent
 * passes the list in and gets each change back through onChange, and the delete button hands over
 * an empty list, so files go all together.
 */
import { Button, DropTarget } from '../../ui/index.ts';
import s from './tickets.module.css';

type AttachmentsProps = { files: readonly File[]; disabled?: boolean; onChange: (files: readonly File[]) => void };

/** What goes along with a ticket or reply. A new choice replaces the one before. */
export function Attachments({ files, disabled = false, onChange }: AttachmentsProps) {
  return (
    <div className={s.attachments}>
      <DropTarget
        className={s.drop}
        title="选择附件"
        accept="image/*,.pdf,.txt,.log,.zip"
        disabled={disabled}
        onFiles={onChange}
      />
      {files.length > 0 && (
        <p title={files.map(({ name }) => name).join('\n')}>
          已选择 {files.length} 个附件
          <Button kind="quiet" size="xs" danger disabled={disabled} onClick={() => onChange([])}>
            删除
          </Button>
        </p>
      )}
    </div>
  );
}
