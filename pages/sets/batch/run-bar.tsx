/*
 * Draws the lower part of the batch page: the folder and price beside the start button, the two
 * kinds of start button, and the messages below. Nothing here keeps state; values come in as props
 * and presses go out through callbacks. The bar takes its button as a ready element, so it needn't
 * know which kind of start it holds.
 */
import type { ReactNode } from 'react';
import { OutputFolderRow } from '../../forms/fields/output-folder-row.tsx';
import { OwnThingsLine } from '../../forms/own-things-line.tsx';
import { PendingRequests } from '../../forms/pending-requests.tsx';
import { Button, WorkMessage } from '../../ui/index.ts';
import s from './batch-page.module.css';
import type { BatchWorkView } from './batch-work.ts';
import type { Sheets } from './use-sheets.ts';

type RunBarProps = {
  /** What else a start needs, in front of the folder. */
  fields?: ReactNode;
  folder: string;
  onFolder: (folder: string) => void;
  note: string;
  price?: ReactNode;
  start: ReactNode;
};

/** Where the results go, what they cost, and the button that spends it. */
export function RunBar({ fields, folder, onFolder, note, price, start }: RunBarProps) {
  return (
    <div className={s.run}>
      {fields}
      <div className={s.place}>
        <OutputFolderRow folder={folder} label="输出目录" chooseLabel="选择输出目录" onChoose={onFolder} />
        <p className="hint">{note}</p>
      </div>
      <div className={s.start}>
        {price}
        {start}
      </div>
    </div>
  );
}

/**
 * Shown as the title of both start buttons, so the text has to hold for both.
 */
const howItRuns =
  '点击开始后按上方输出目录自动保存。每条线路单独显示进度，生成完成一条会自动保存一条，不再显示总任务进度。';

type StartProps = Pick<BatchWorkView, 'isUploading'> & { disabled: boolean; onStart: () => void };

/**
 * The busy text stands only while photos upload. Once they have left, the button can be pressed
 * again although lines are still being made.
 */
export const StartLines = ({ isUploading, disabled, onStart }: StartProps) => (
  <Button
    kind="spend"
    size="l"
    title={howItRuns}
    busy={isUploading && '批量生成中'}
    disabled={disabled}
    onClick={onStart}
  >
    开始批量生成
  </Button>
);

/**
 * While busy the button isn't disabled, even if a new start isn't possible. Requests that are
 * still unsent turn the label into one for going on.
 */
export const StartSheets = ({ sheets: { busy, canStart, unsent, start } }: { sheets: Sheets }) => (
  <Button kind="spend" size="l" title={howItRuns} busy={busy && '处理中'} disabled={!busy && !canStart} onClick={start}>
    {unsent.length > 0 ? '继续生成' : '开始生成'}
  </Button>
);

type RunMessagesProps = {
  said: { message: string; hasFailed: boolean };
  things: readonly string[];
  /**
   * Without sheets, their message and the list of pending requests are both left out.
   */
  sheets: Sheets | undefined;
};

/** What became of the last press, and what the next one would do. */
export function RunMessages({ said: { message, hasFailed }, things, sheets }: RunMessagesProps) {
  return (
    <div className={s.messages}>
      <OwnThingsLine things={things} unit="条" />
      <WorkMessage message={message} hasFailed={hasFailed} />
      {sheets && <WorkMessage message={sheets.message} hasFailed={sheets.hasFailed} />}
      {sheets && <PendingRequests requests={sheets.pending} busy={sheets.busy} onCancel={sheets.cancelUnsent} />}
    </div>
  );
}
