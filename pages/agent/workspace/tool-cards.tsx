import { Check, Minus, TriangleAlert } from 'lucide-react';
import { publicStatusText } from '../../core/api/error-texts/customer-message.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { publicTaskCode } from '../../core/tasks/public-texts.ts';
import { Button, Icon, Message, Progress, Skeleton, Spinner } from '../../ui/index.ts';
import { agentReferencesFromWire } from '../runtime/records.ts';
import { type AgentToolStep, type AgentTurnState, isTurnOver } from '../stream/turn.ts';
import { AgentMediaThumb } from './media-thumb.tsx';
import { stepLabel, toolLabel, turnLabel } from './step-labels.ts';
import s from './tool-cards.module.css';
import { type ToolMedium, toolResultMedia } from './tool-media.ts';
import { heldInPlace } from './use-log-end.ts';

type AgentToolCardsProps = {
  turn: AgentTurnState;
  onStop: () => void;
  /** The next message speaks of this asset. */
  onUse: (assetId: string) => void;
};

/** What the agent does about a message: one card for each step, and how the turn goes. */
export function AgentToolCards({ turn, onStop, onUse }: AgentToolCardsProps) {
  return (
    <>
      {turn.tools.map((step) => (
        <ToolCard key={step.callId} step={step} status={statusOf(turn, step)} onUse={onUse} />
      ))}
      {!isTurnOver(turn.status) && (
        <p className={s.live}>
          <span>{`${turnLabel(liveStatus(turn))} · 可以继续发送消息`}</span>
          <Button size="xs" paid {...heldInPlace} onClick={onStop}>
            停止后续步骤
          </Button>
        </p>
      )}
      <TurnEnd status={turn.status} />
    </>
  );
}

/** No event tells that this computer has done its part: its step does. */
const liveStatus = ({ status, tools }: AgentTurnState): string =>
  status === 'awaiting_local' && !tools.some((step) => step.status === 'awaiting_local') ? 'running' : status;

/** What was under way when the turn ended is so no longer, and nobody tells its end: it shares that of the turn. */
function statusOf({ status }: AgentTurnState, step: AgentToolStep): string {
  if (!isTurnOver(status) || step.status === 'done' || step.status === 'failed') return step.status;
  return status === 'completed' ? 'done' : status;
}

function TurnEnd({ status }: Pick<AgentTurnState, 'status'>) {
  if (status === 'stopped') {
    return <p className={s.end}>已停止后续步骤，已经受理的生成任务仍按原任务状态处理。</p>;
  }
  if (status === 'max_rounds') return <p className={s.end}>本轮已达到执行上限，已有结果已保留，可以发送新消息继续。</p>;
  if (status !== 'failed') return null;
  return (
    <Message bare tone="danger" className={s.end}>
      本轮未完成，已有记录已保留。可以检查步骤结果或补充要求后继续。
    </Message>
  );
}

/** Steps that have the service make something new. It lists that at home, also for a seller across the border. */
const making = ['image_generate', 'video_generate', 'outfit_generate'];

type ToolCardProps = Pick<AgentToolCardsProps, 'onUse'> & { step: AgentToolStep; status: string };

function ToolCard({ step, status, onUse }: ToolCardProps) {
  const { name, note, error, percent } = step;
  const media = toolResultMedia(step);
  // What the service had taken before the seller stopped is made and paid for, and nobody brings it here any more.
  const isInHistory = making.includes(name) && (status === 'stopped' || (status === 'done' && media.length > 0));
  return (
    <section className={s.card} data-status={status} aria-label={toolLabel(name)}>
      <p className={s.title}>
        {status === 'done' && <Icon of={Check} size={14} />}
        {status === 'failed' && <Icon of={TriangleAlert} size={14} />}
        {(status === 'stopped' || status === 'max_rounds') && <Icon of={Minus} size={14} />}
        {(status === 'running' || status === 'awaiting_local') && <Spinner />}
        <b>{toolLabel(name)}</b>
        <span>{stepLabel(status)}</span>
      </p>
      {note && <p className="muted">{publicStatusText(note)}</p>}
      {error && (
        <p role="alert" className={s.error}>
          {publicStatusText(error)}
        </p>
      )}
      {countsOf(step).map((line) => (
        <p key={line}>{line}</p>
      ))}
      {percent !== undefined && status === 'running' && <Progress value={percent} aria-label="步骤进度" />}
      {media.length > 0 && (
        <div className={s.media}>
          {media.map((medium) => (
            <MadeMedium key={medium.url} medium={medium} onUse={onUse} />
          ))}
          {status === 'running' && <Skeleton className={s.coming} />}
        </div>
      )}
      {isInHistory && <p className="hint">{`可在国内电商的历史记录中保存到文件夹${tasksOf(step)}`}</p>}
    </section>
  );
}

/**
 * The tasks of a finished step, as the history calls them. One that was cut short has made others, too, and the seller
 * would look for the named ones only.
 */
function tasksOf({ status, result }: AgentToolStep): string {
  const references = status === 'done' ? agentReferencesFromWire(result?.references) : [];
  const ids = new Set(references.map(({ sourceTaskId = '' }) => sourceTaskId));
  return ids.size === 0 || ids.has('') ? '' : `：${publicTaskCode([...ids])}`;
}

/** What a step says of its numbers, and its warnings. */
function countsOf({ name, result = {} }: AgentToolStep): string[] {
  const lines: string[] = [];
  const { total, warnings } = result;
  if (name === 'outfit_prepare' && typeof total === 'number') {
    lines.push(`已准备 ${total} 张换装计划，生成结果会逐项显示。`);
  }
  if (name === 'outfit_generate' && typeof total === 'number') lines.push(outfitCounts(total, result));
  if (!Array.isArray(warnings)) return lines;
  return [...lines, ...warnings.filter((warning) => typeof warning === 'string').map(publicStatusText)];
}

function outfitCounts(total: number, { completed, failed, not_started: waiting }: Fields): string {
  const counts = `共 ${total} 张 · 已完成 ${completed ?? 0} 张 · 失败 ${failed ?? 0} 张`;
  return Number(waiting) > 0 ? `${counts} · 尚未提交 ${waiting} 张` : counts;
}

function MadeMedium({ medium, onUse }: { medium: ToolMedium } & Pick<AgentToolCardsProps, 'onUse'>) {
  const use = () => onUse(medium.id);
  if (medium.kind === 'video') {
    return (
      <figure className={s.video}>
        {/* biome-ignore lint/a11y/useMediaCaption: nobody has written captions for it */}
        <video src={medium.url} controls preload="metadata" aria-label={medium.name} />
        <Button kind="quiet" size="xs" title="继续使用这段视频" disabled={!medium.id} onClick={use}>
          继续使用
        </Button>
      </figure>
    );
  }
  return (
    <button type="button" className={s.image} title="继续使用这张图片" disabled={!medium.id} onClick={use}>
      <AgentMediaThumb asset={medium} />
      <span>继续使用</span>
    </button>
  );
}
