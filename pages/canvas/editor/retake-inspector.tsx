/*
 * Collects a span of the film and a prompt, has the parent generate a new take and passes the
 * result on. The span belongs to the parent and changes through `onRangeChange`; the prompt, the
 * running state and the error are kept here. The button runs `generate`, which awaits
 * `onGenerate`, then calls `onReplace`, clears the span and the prompt, and closes.
 */
import { useState } from 'react';
import { errorMessage } from '../../core/base/error-message.ts';
import { Badge, Button, Message, NumberField, TextArea } from '../../ui/index.ts';
import s from './editor.module.css';
import { type RetakeRange, second, secondsText } from './editor-tracks.ts';

/**
 * `Result` is whatever `onGenerate` resolves to. It goes on to `onReplace` without being looked at
 * here, so it can be of any type.
 */
interface RetakeInspectorProps<Result> {
  durationUs: number;
  range: RetakeRange | null;
  busy: boolean;
  globalBusyReason?: string;
  onRangeChange: (range: RetakeRange | null) => void;
  onGenerate: (range: RetakeRange, prompt: string) => Promise<Result>;
  onReplace: (range: RetakeRange, result: Result) => void;
  onClose: () => void;
}

const longestPrompt = 2000;
const quickSpan = 5 * second;

/**
 * An empty string means no objection, and that includes a missing range, which the button checks
 * for itself. Exactly 2 s and exactly 30 s both pass. An end that lies before the start counts as
 * 0 s and is therefore too short.
 */
function rangeNote(range: RetakeRange | null): string {
  const seconds = range ? Math.max(0, (range.endUs - range.startUs) / second) : 0;
  if (range && seconds < 2) return '片段太短，至少 2 秒';
  return seconds > 30 ? '片段太长，最多 30 秒' : '';
}

/** A span of the film that is to be taken anew, and what it is to show. */
export function RetakeInspector<Result>(props: RetakeInspectorProps<Result>) {
  const { durationUs, range, busy, globalBusyReason, onRangeChange } = props;
  const [prompt, setPrompt] = useState('');
  const [isGenerating, setGenerating] = useState(false);
  const [error, setError] = useState('');
  const fault = rangeNote(range);
  // Covers a run reported by the parent, a reason from elsewhere and a run begun here. The text of
  // `globalBusyReason` also takes the place of the usual hint.
  const isBlocked = busy || Boolean(globalBusyReason) || isGenerating;

  async function generate(): Promise<void> {
    if (!range) return;
    setGenerating(true);
    setError('');
    try {
      // `range` is the one from the moment of the press, so the result goes to the span it was
      // made for, even if the fields were changed during the wait.
      props.onReplace(range, await props.onGenerate(range, prompt.trim()));
      // Reached only on success. After a failure the span and the prompt stay as they are, ready
      // for another try.
      onRangeChange(null);
      setPrompt('');
      props.onClose();
    } catch (failure) {
      setError(errorMessage(failure, '重拍失败'));
    }
    setGenerating(false);
  }

  // Held within the film: at 12 s the last choice runs from 7 s to 12 s, and at 3 s all of them
  // cover the whole film.
  const quickRanges = [
    { label: '前 5s', startUs: 0, endUs: Math.min(quickSpan, durationUs) },
    { label: '整段', startUs: 0, endUs: durationUs },
    { label: '后 5s', startUs: Math.max(0, durationUs - quickSpan), endUs: durationUs },
  ];
  const time = { min: 0, max: durationUs / second, step: 0.1 };
  // Gives the fields the same rounding as the length shown beside them. What is typed is turned
  // back into microseconds, with the start held at 0 or above and the end at the film's length or
  // below; an emptied field counts as 0.
  const rounded = (timeUs: number) => Number(secondsText(timeUs));
  return (
    <section className={s.retake} aria-label="视频片段重拍">
      <header>
        <b>重拍区间</b>
        {busy && <Badge state="run">正在重拍</Badge>}
        {quickRanges.map(({ label, ...span }) => (
          <Button key={label} size="xs" disabled={isBlocked} onClick={() => onRangeChange(span)}>
            {label}
          </Button>
        ))}
      </header>
      {range ? (
        <div className={s.range}>
          <NumberField
            optional
            {...time}
            aria-label="重拍起点（秒）"
            value={rounded(range.startUs)}
            onChange={(value) => onRangeChange({ ...range, startUs: Math.max(0, Math.round((value ?? 0) * second)) })}
          />
          <NumberField
            optional
            {...time}
            aria-label="重拍终点（秒）"
            value={rounded(range.endUs)}
            onChange={(value) =>
              onRangeChange({ ...range, endUs: Math.min(durationUs, Math.round((value ?? 0) * second)) })
            }
          />
          <span className="num">{secondsText(Math.max(0, range.endUs - range.startUs))}s</span>
        </div>
      ) : (
        <p className="hint">点击选择需要重拍的片段</p>
      )}
      <TextArea
        aria-label="重拍提示词"
        rows={2}
        maxLength={longestPrompt}
        placeholder="描述这一段要拍成什么样：动作、景别、光线、节奏"
        hint={`${prompt.length}/${longestPrompt}`}
        value={prompt}
        onChange={setPrompt}
      />
      {fault ? (
        <Message tone="warning">{fault}</Message>
      ) : (
        <p className="hint">{globalBusyReason || '区间 2–30 秒；未选区间时不能重拍'}</p>
      )}
      <Button
        kind="spend"
        busy={isGenerating && '生成中…'}
        disabled={!range || fault !== '' || prompt.trim() === '' || isBlocked}
        onClick={() => void generate()}
      >
        重新生成这段
      </Button>
      {error && <Message tone="danger">{error}</Message>}
    </section>
  );
}
