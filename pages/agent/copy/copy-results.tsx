/*
 * Shows what came back for an order: the notice to check it by hand, the copy in panels that can
 * be copied one by one or as a whole, and the steps of the run. It keeps no state of its own; the
 * text, the run and the copy notice come in as props, and edits and copy requests go back out
 * through callbacks. Result and run are shown independently, so an earlier text stays in view
 * while the next one is being written or has failed.
 */
import { Copy, NotebookPen } from 'lucide-react';
import type { ReactNode } from 'react';
import { formatExactPoints } from '../../core/tasks/points.ts';
import { publicTaskCode } from '../../core/tasks/public-texts.ts';
import type { TaskRuntime } from '../../core/tasks/run-steps.ts';
import { WrittenTextArea } from '../../forms/written-text-area.tsx';
import { Button, Empty, Message, Panel, Points, type Step, Steps, Tag } from '../../ui/index.ts';
import s from './copy-results.module.css';
import { hashtagList } from './copy-texts.ts';
import { type SocialCopyKind, socialCopyKinds } from './social-copy-kinds.ts';
import { type SocialCopyResult, socialCopyFullText } from './social-copy-reply.ts';

type CopyResultPanelProps = {
  kind: SocialCopyKind;
  runtime: TaskRuntime;
  result: SocialCopyResult | undefined;
  copyNotice: string;
  /**
   * `label` names the part in the message that follows, as in 标题已复制; `text` is what goes to the
   * clipboard.
   */
  onCopy: (label: string, text: string) => void;
  onBodyChange: (body: string) => void;
};

/**
 * The hint for an empty page needs both no result and an idle run; once a run starts, its steps
 * take that place. Topics are made unique after they have got their mark, so 通勤 and #通勤 become one
 * tag and the tag's text can serve as its key.
 */
export function CopyResultPanel({ kind, runtime, result, copyNotice, onCopy, onBodyChange }: CopyResultPanelProps) {
  const texts = socialCopyKinds[kind];
  // One label serves both the caption and the callback, so button and message name the same part.
  const copyButton = (label: string, text: string) => (
    <Button kind="quiet" size="xs" icon={Copy} onClick={() => onCopy(label, text)}>
      {`复制${label}`}
    </Button>
  );
  return (
    <>
      <div className={s.results}>
        <Message>{texts.reviewNotice}</Message>
        {result && (
          <>
            <div className={s.summary}>
              <span className="muted">{publicTaskCode(result.taskId) || '等待提交文案任务'}</span>
              <PointsLine result={result} />
              <span className="hint" role="status">
                {copyNotice}
              </span>
              <Button
                size="xs"
                icon={Copy}
                onClick={() => onCopy('全部文案', socialCopyFullText(result, kind === 'douyin'))}
              >
                复制全部
              </Button>
            </div>
            <Panel title={texts.titles} actions={copyButton('标题', result.titleOptions.join('\n'))}>
              <CopyLines items={result.titleOptions} emptyText="服务端未返回标题建议" />
            </Panel>
            <Panel title="正文文案" actions={copyButton('正文', result.body)}>
              <WrittenTextArea
                className={s.body}
                aria-label="正文文案"
                placeholder="服务端未返回正文文案"
                value={result.body}
                onChange={onBodyChange}
              />
            </Panel>
            <Panel title={texts.topics} actions={copyButton('话题', hashtagList(result.topics).join(' '))}>
              {result.topics.length > 0 ? (
                <div className={s.tags}>
                  {[...new Set(hashtagList(result.topics))].map((topic) => (
                    <Tag key={topic}>{topic}</Tag>
                  ))}
                </div>
              ) : (
                <CopyLines items={[]} emptyText="服务端未返回话题标签" />
              )}
            </Panel>
            <Panel title={texts.pageTexts}>
              <CopyLines items={result.imageTextSuggestions} emptyText="服务端未返回图片页文字建议" />
            </Panel>
            <Panel title={texts.risks}>
              <CopyLines items={result.riskWarnings} emptyText="暂无风险提示" />
            </Panel>
          </>
        )}
        {runtime.status !== 'idle' && <Steps steps={runtime.logs.map(stepOf)} />}
      </div>
      {!result && runtime.status === 'idle' && (
        <Empty icon={NotebookPen} title="等待生成">
          生成后将在这里展示标题、正文、话题、图片页文字建议和风险提示。
        </Empty>
      )}
    </>
  );
}

/**
 * Points actually charged go before an estimate, and an empty text means that the reply gave none.
 * These are texts, not numbers: '0' is truthy, so a charge of 0 is still shown as a charge.
 */
function PointsLine({ result: { chargedPoints, estimatedPoints } }: { result: SocialCopyResult }) {
  if (chargedPoints) return <Points>{`实际扣点：${formatExactPoints(chargedPoints)} 点`}</Points>;
  if (estimatedPoints) return <Points>{`预计扣点：${formatExactPoints(estimatedPoints)} 点`}</Points>;
  return <span className="muted">扣点以实际结算为准</span>;
}

function CopyLines({ items, emptyText }: { items: readonly string[]; emptyText: string }): ReactNode {
  return (
    <ul className={s.lines}>
      {items.map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the service may say the same twice
        <li key={index}>{item}</li>
      ))}
      {items.length === 0 && <li className="muted">{emptyText}</li>}
    </ul>
  );
}

/**
 * Has an entry for each log status; `undefined` for pending marks a step that has not begun.
 */
const stepStates = { pending: undefined, active: 'run', done: 'done', failed: 'fail' } as const;

function stepOf({ label, status, time, detail }: TaskRuntime['logs'][number]): Step {
  const state = stepStates[status];
  // A pending step gets its label alone, since spreading `undefined` adds nothing. Otherwise
  // detail and time are joined, and an empty one leaves no stray separator: '文案已生成' and '10:00'
  // give '文案已生成 · 10:00'.
  return { label, ...(state && { state, note: [detail, time].filter(Boolean).join(' · ') }) };
}
