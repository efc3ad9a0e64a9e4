/*
 * Turns a phase into one of three displays: title and advice for unavailable media, a retry button
 * after a failure, or a label for work under way. The counted phases add a percentage and a bar to
 * the label.
 */
import { Button, Progress, Spinner } from '../../ui/index.ts';
import s from './node-operation-overlay.module.css';

const labels = {
  queued: '等待上传',
  uploading: '上传中',
  processing: '处理中',
  editing: '导出中',
  loading: '加载中',
};

/**
 * Keyed by the reason passed in; the empty default and unknown reasons fall back to the general
 * text below.
 */
const reasons: Readonly<Record<string, readonly [title: string, advice: string]>> = {
  unsupported: ['浏览器不支持', '当前浏览器不支持播放此视频'],
  timeout: ['加载超时', '请刷新页面重试'],
};
const otherReason = ['加载失败', '无法加载此视频，请刷新页面重试'] as const;

interface NodeOperationOverlayProps {
  /**
   * The last two have no label because they are drawn in their own way.
   */
  phase: keyof typeof labels | 'failed' | 'unavailable';
  percent?: number;
  unavailableReason?: string;
  /**
   * Without it, a failed phase shows the darkened card and no button.
   */
  onRetry?: () => void;
}

/** Darkens a card and says what is being done with its media. */
export function NodeOperationOverlay({
  phase,
  percent = 0,
  unavailableReason = '',
  onRetry,
}: NodeOperationOverlayProps) {
  const [title, advice] = reasons[unavailableReason] ?? otherReason;
  // Kept within 0 and 100 for both text and bar: 130 shows as 100, -5 as 0 and 49.6 as 50.
  const done = Math.round(Math.min(100, Math.max(0, percent)));
  const isCounted = phase === 'uploading' || phase === 'processing' || phase === 'editing';
  return (
    <div className={s.overlay} data-operation-phase={phase}>
      {phase === 'unavailable' && (
        <>
          <b>{title}</b>
          <span>{advice}</span>
        </>
      )}
      {phase === 'failed' && onRetry && (
        <Button size="s" onClick={onRetry}>
          重新上传
        </Button>
      )}
      {phase !== 'failed' && phase !== 'unavailable' && (
        <>
          {phase !== 'queued' && <Spinner size={20} />}
          <span className="num">{isCounted ? `${labels[phase]} ${done}%` : labels[phase]}</span>
          {isCounted && <Progress value={done} />}
        </>
      )}
    </div>
  );
}
