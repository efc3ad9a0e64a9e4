/*
 * Draws the two floating groups over an open canvas: project menu, title and saving badge on the
 * left, credits and buttons on the right. The loading flag, the stored title and the used credits
 * are read from the canvas document, while the remaining credits and the way back come in as
 * props. A new title goes from the field through canvas.rename, and the field keeps its own draft
 * until that succeeds.
 */
import { ChevronDown, Maximize, MessageCircle } from 'lucide-react';
import { useState } from 'react';
import { Badge, BrandMark, Button, Icon, Menu, onEnter, Points } from '../../ui/index.ts';
import { Float } from './float.tsx';
import { useCanvas, useDocument } from './open-canvas.tsx';
import { canvasPointsText } from './points-text.ts';
import s from './top-bar.module.css';

/**
 * Both the placeholder of an empty title field and the name that is saved when the field is left
 * blank.
 */
const untitled = '未命名画布';

export interface TopBarProps {
  /** Known to the list before the canvas has been read. */
  title: string;
  remainingPoints: unknown;
  onBack: () => void;
  canOpenAgent: boolean;
}

export function TopBar({ title, remainingPoints, onBack, canOpenAgent }: TopBarProps) {
  const canvas = useCanvas();
  // Starts both savings without waiting for either, so the click returns at once.
  function save(): void {
    void canvas.flushLayout();
    void canvas.savePrompts();
  }
  const isLoading = useDocument(({ loading }) => loading);
  // The prop shows until a record has been read. An empty title in the record counts as one, since
  // ?? passes over null and undefined only.
  const savedTitle = useDocument(({ record }) => record?.title) ?? title;
  const used = canvasPointsText(useDocument(({ record }) => record?.total_consumed_credits));
  const remaining = canvasPointsText(remainingPoints);
  return (
    <>
      <Float className={s.left}>
        <Menu
          heading="画布"
          trigger={
            <Button kind="quiet" aria-label="打开项目菜单" className={s.project}>
              <BrandMark size={22} />
              <Icon of={ChevronDown} size={14} />
            </Button>
          }
          items={[
            { label: '回到主页', run: onBack },
            { label: '全部画布', run: onBack },
            'line',
            { label: '创建新画布', run: onBack },
            { label: '删除画布', run: onBack, danger: true },
          ]}
        />
        <TitleField title={savedTitle} onRename={canvas.rename} />
        {isLoading && (
          <Badge state="run" bare>
            保存中
          </Badge>
        )}
      </Float>
      <Float className={s.right}>
        <span className={s.spent} title={`本画布消耗积分：${used}，剩余积分：${remaining}`}>
          <Points>已用 {used}</Points>
          <i>·</i>
          剩余 {remaining}
        </span>
        <Button kind="quiet" size="s" icon={Maximize} onClick={canvas.fitToView}>
          整理视图
        </Button>
        {canOpenAgent && (
          <Button
            kind="quiet"
            size="s"
            icon={MessageCircle}
            aria-label="打开画布对话"
            onClick={canvas.openAgentHandoff}
          >
            对话
          </Button>
        )}
        <Button kind="primary" size="s" onClick={save}>
          保存
        </Button>
      </Float>
    </>
  );
}

function TitleField({ title, onRename }: { title: string; onRename: (title: string) => Promise<boolean> }) {
  // Undefined means that nothing is being typed and the title from outside shows. An emptied field
  // is '' instead, so it stays empty under the cursor.
  const [typed, setTyped] = useState<string>();

  async function commit(): Promise<void> {
    if (typed === undefined) return;
    const name = typed.trim() || untitled;
    // The draft takes the trimmed form, so that the comparison at the end can match: "杯子 " would
    // never equal the saved "杯子", and the draft would go on covering the title.
    setTyped(name);
    // What couldn't be saved stays, and is sent again when the field is left.
    if (name !== title && !(await onRename(name))) return;
    // Typing may have gone on while it was being saved.
    setTyped((now) => (now === name ? undefined : now));
  }

  return (
    <input
      className={s.title}
      aria-label="画布名称"
      placeholder={untitled}
      value={typed ?? title}
      onChange={(event) => setTyped(event.currentTarget.value)}
      onBlur={() => void commit()}
      onKeyDown={(event) => onEnter(() => event.currentTarget.blur())(event)}
    />
  );
}
