import { type LucideIcon, Plus, Upload } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { classes } from './classes.ts';
import s from './drop-target.module.css';
import { Icon } from './icon.tsx';

type DropTargetProps = {
  title: string;
  hint?: ReactNode;
  icon?: LucideIcon;
  /** As small as a thumb, at the end of a strip; the title is only read aloud and hinted. */
  tile?: boolean;
  accept?: string;
  multiple?: boolean;
  disabled?: boolean;
  onFiles: (files: File[]) => void;
  /** What a press does in place of the system's file dialog. */
  onPress?: () => void;
  /** Takes pasted files while it has the focus. */
  onPaste?: (files: File[]) => void;
  className?: string;
  /** Shown in place of icon and texts. The title is still read aloud. */
  children?: ReactNode;
};

/**
 * Takes files by press, by keyboard and by dropping them on it. `accept` and `multiple` hold for the dialog only: check what
 * was dropped.
 */
export function DropTarget(props: DropTargetProps) {
  const {
    title,
    hint,
    tile,
    icon = tile ? Plus : Upload,
    accept,
    multiple = true,
    disabled,
    onFiles,
    onPress,
    onPaste,
  } = props;
  const { className, children } = props;
  const [over, setOver] = useState(false);
  return (
    <label
      className={classes(s.target, className)}
      title={tile ? title : undefined}
      data-tile={tile || undefined}
      data-over={over || undefined}
    >
      {children ?? (
        <>
          <Icon of={icon} />
          {!tile && <b>{over ? '松开即可添加' : title}</b>}
          {!tile && hint && !over && <span className="hint">{hint}</span>}
        </>
      )}
      {/* The real input lies invisibly over the whole target, so the browser itself brings press, keyboard and drop. */}
      <input
        type="file"
        aria-label={title}
        accept={accept}
        multiple={multiple}
        disabled={disabled}
        onDragEnter={({ currentTarget: input }) => {
          // On a field for one file the browser ignores several that are dropped together.
          input.multiple = true;
          setOver(true);
        }}
        onDragLeave={() => setOver(false)}
        onDrop={() => setOver(false)}
        onClick={(event) => {
          event.currentTarget.multiple = multiple;
          if (!onPress) return;
          event.preventDefault();
          onPress();
        }}
        onPaste={(event) => {
          const files = [...event.clipboardData.files];
          if (!onPaste || files.length === 0) return;
          event.preventDefault();
          onPaste(files);
        }}
        onChange={({ currentTarget: input }) => {
          const files = Array.from(input.files ?? []);
          input.value = ''; // the same file may come again
          if (files.length > 0) onFiles(files);
        }}
      />
    </label>
  );
}
