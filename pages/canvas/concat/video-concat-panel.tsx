/*
 * Lets the seller pick, trim and order clips, then orders their joining. The form is kept in the
 * workspace's screen state, while target, error and progress come from the canvas.concat store.
 * VideoConcatPanel decides which form shows; ConcatFields stores a whole new form on each change
 * and passes its params to submitConcat; ClipFields draws one row and reports changes upwards.
 * When submitConcat makes a card, it writes that card's film key into the form, so the panel
 * doesn't load it anew.
 */
import { ArrowDown, ArrowUp, Plus, Trash2 } from 'lucide-react';
import { useLayoutEffect, useState } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { Button, classes, IconButton, Message, NumberField, Select } from '../../ui/index.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { isNodeBusy, nodeMediaAddress } from '../document/node-reading.ts';
import { FilmFrame } from '../media/film-frame.tsx';
import { CanvasFloatingPanel } from '../panels/canvas-floating-panel.tsx';
import { SpokenLabel } from '../panels/spoken-label.tsx';
import { actionRefusal } from '../video-actions/derivative-spec.ts';
import { useCanvas, useDocument, useScreen } from '../workspace/open-canvas.tsx';
import { type ClipRow, type ConcatForm, concatFormOf, concatParamsOf, firstClips } from './concat-form.ts';
import { concatCandidates, concatSourceDuration, fewestClips, isJoinedFrom, mostClips } from './concat-rules.ts';
import s from './video-concat-panel.module.css';

/** Joins parts of the board's videos into one. What is filled in gives way only to the clips of another joined video. */
export function VideoConcatPanel({ onClose }: { onClose: () => void }) {
  const canvas = useCanvas();
  const { targetId, initialParams } = useStore(canvas.concat);
  const filled = useScreen(({ concatForm }) => concatForm);
  // Worked out once per mount, so cards that arrive later don't change the proposed clips.
  const [first] = useState(() => firstClips(concatCandidates(canvas.document.getState().nodes)));
  const filmKey = targetId && canvas.keyOf(targetId);
  // A null key means there is no target, and the form stays as it is. With nothing stored yet, any
  // target counts as another film.
  const isOfOther = filmKey !== null && filmKey !== filled?.filmKey;
  // A layout effect runs before the browser paints, so the previous film's clips don't flash up.
  // An order changes initialParams too, but while the keys are equal nothing is overwritten.
  useLayoutEffect(() => {
    if (isOfOther) canvas.screen.setState({ concatForm: concatFormOf(initialParams ?? first, filmKey) });
  }, [canvas, isOfOther, filmKey, initialParams, first]);
  // Without a target, this proposal isn't stored until the first change or submit.
  const form = filled ?? concatFormOf(first);
  return <ConcatFields key={form.filmKey} form={form} onClose={onClose} />;
}

function ConcatFields({ form, onClose }: { form: ConcatForm; onClose: () => void }) {
  const canvas = useCanvas();
  const { rows, transition, isEdited } = form;
  const { isBusy, error, notice, targetId } = useStore(canvas.concat);
  const candidates = useDocument(useShallow(({ nodes }) => concatCandidates(nodes)));
  const refusal = useDocument(({ models }) => actionRefusal(models, 'video_concat', '视频拼接能力尚未确认'));
  const isLoading = useDocument(({ loading }) => loading);
  // The filter builds a new array each time; useShallow hands back the earlier one while it holds
  // the same cards, which spares redraws.
  const working = useDocument(
    useShallow(({ nodes, recoveryNodeIds }) =>
      nodes.filter((node) => isNodeBusy(node) || recoveryNodeIds.has(node.id)),
    ),
  );
  const isWorking = working.some(({ id }) => id === targetId);
  const isSent = useDocument(({ submittingNodeIds }) => submittingNodeIds.has(targetId ?? ''));
  /** Reading the canvas again closes no field: somebody may be typing in it. */
  const isOff = isBusy || isSent || isWorking;
  // A target that is itself a clip is kept, and the order gets a new card. With target A, clips A
  // and B replace nothing; clips B and C replace A's video.
  const isReplaced = useDocument(({ nodeById }) => {
    const target = nodeById.get(targetId ?? '');
    const isClip = rows.some(({ sourceId }) => nodeById.get(sourceId) === target);
    return target !== undefined && !isClip && nodeMediaAddress(target) !== '';
  });
  // Warns without blocking. The target isn't working here, so a match is another card busy with
  // the same clips.
  const isRepeated = !isOff && working.some((node) => isJoinedFrom(node, concatParamsOf(form)));

  // While isUnordered is set, selecting another joined video doesn't take over the form. The given
  // changes come last so that submit can clear isEdited.
  const change = (changes: Partial<ConcatForm>) =>
    canvas.screen.setState({ concatForm: { ...form, isEdited: true, isUnordered: true, ...changes } });

  function submit(): void {
    // Has to precede submitConcat: it stores a proposal that nobody touched, and a new card's film
    // key can go only into a stored form. Clearing isEdited lets the order's error or notice show.
    change({ isEdited: false });
    void canvas.submitConcat(concatParamsOf(form));
  }

  return (
    <CanvasFloatingPanel
      title="视频拼接"
      closeLabel="关闭视频拼接"
      onClose={onClose}
      foot={
        <>
          {error && !isEdited && <Message tone="danger">{error}</Message>}
          {!error && notice && !isEdited && <Message>{notice}</Message>}
          {isRepeated && <Message tone="warning">这些片段正在拼接，再次提交会重新扣点</Message>}
          {isReplaced && !isOff && (
            <Message tone="warning">已有的拼接视频会被替换；要另做一个，请先点击画布空白处</Message>
          )}
          <Button
            kind="spend"
            busy={isOff && '处理中…'}
            disabled={refusal !== '' || isLoading || candidates.length === 0}
            onClick={submit}
          >
            提交拼接
          </Button>
          <p className="hint">转场须小于每段时长的一半；总时长不超过 180 秒。关闭面板不会停止已提交的处理。</p>
        </>
      }
    >
      <p className={classes('hint', s.intro)}>按顺序拼接 2–8 段，可重复选择同一视频。结束留空表示视频结尾。</p>
      {refusal && <Message tone="warning">{refusal}</Message>}
      {isWorking && <Message busy>拼接正在处理中</Message>}
      <ol className={s.clips}>
        {rows.map((row, index) => (
          <ClipFields
            key={row.key}
            row={row}
            number={index + 1}
            candidates={candidates}
            disabled={isOff}
            isLast={index === rows.length - 1}
            onChange={(changes) => change({ rows: rows.with(index, { ...row, ...changes }) })}
            onMove={(step) => change({ rows: rows.with(index, rows[index + step] ?? row).with(index + step, row) })}
            onRemove={rows.length > fewestClips ? () => change({ rows: rows.toSpliced(index, 1) }) : undefined}
          />
        ))}
      </ol>
      <div className={s.more}>
        <Button
          size="s"
          icon={Plus}
          disabled={isOff || rows.length >= mostClips || candidates.length === 0}
          onClick={() => {
            // One above the highest key, not the row count: keys 0 and 2, left after removing 1,
            // give 3, while the count would repeat 2 and React would confuse the rows.
            const key = Math.max(...rows.map((row) => row.key)) + 1;
            change({ rows: [...rows, { key, sourceId: candidates[0]?.id ?? '', start: null, end: null }] });
          }}
        >
          添加片段
        </Button>
        <span>转场（0–2 秒）</span>
        <NumberField
          optional
          allowOutOfRange
          aria-label="转场秒数"
          min={0}
          max={2}
          step={0.1}
          placeholder="0"
          disabled={isOff}
          value={transition}
          onChange={(next) => change({ transition: next })}
        />
      </div>
    </CanvasFloatingPanel>
  );
}

interface ClipFieldsProps {
  row: ClipRow;
  number: number;
  candidates: readonly CanvasNode[];
  disabled: boolean;
  isLast: boolean;
  onChange: (changes: Partial<ClipRow>) => void;
  /**
   * Swaps with the neighbour: B moved by -1 turns A, B, C into B, A, C. The first and last row
   * disable the button that leads outside, because `with` takes -1 as the last row and throws
   * beyond the end.
   */
  onMove: (step: -1 | 1) => void;
  onRemove: (() => void) | undefined;
}

function ClipFields({ row, number, candidates, disabled, isLast, onChange, onMove, onRemove }: ClipFieldsProps) {
  // Undefined once the chosen card is no longer a candidate. The row keeps its sourceId, by which
  // the placeholder tells a lost video from none chosen.
  const source = candidates.find(({ id }) => id === row.sourceId);
  const duration = source && concatSourceDuration(source);
  const name = `片段 ${number}`;
  // Shared by both time fields. No maximum is set, even where the duration is known; the order
  // runs validateConcatParams before it saves anything.
  const time = { min: 0, allowOutOfRange: true, disabled };
  return (
    <li>
      <header>
        <b>{name}</b>
        <IconButton
          icon={ArrowUp}
          size="xs"
          label={`${name} 上移`}
          disabled={disabled || number === 1}
          onClick={() => onMove(-1)}
        />
        <IconButton
          icon={ArrowDown}
          size="xs"
          label={`${name} 下移`}
          disabled={disabled || isLast}
          onClick={() => onMove(1)}
        />
        <IconButton
          icon={Trash2}
          size="xs"
          danger
          label={`删除${name}`}
          disabled={disabled || !onRemove}
          onClick={onRemove}
        />
      </header>
      <div className={s.source}>
        <FilmFrame node={source} />
        <Select
          aria-label={`${name} 视频`}
          value={source?.id}
          placeholder={row.sourceId ? '素材已不可用，请重新选择' : '请选择视频素材'}
          options={candidates.map(({ id, title }) => ({ value: id, label: title || id }))}
          disabled={disabled}
          onChange={(sourceId) => onChange({ sourceId })}
        />
        <small className="hint num">
          {duration === undefined ? '实际时长待服务端校验' : `素材时长 ${duration} 秒`}
        </small>
      </div>
      <div className={s.times}>
        <NumberField
          optional
          {...time}
          label={<SpokenLabel name={`${name} 开始秒数`}>开始（秒）</SpokenLabel>}
          placeholder="0"
          value={row.start}
          onChange={(start) => onChange({ start })}
        />
        <NumberField
          optional
          {...time}
          label={<SpokenLabel name={`${name} 结束秒数`}>结束（秒）</SpokenLabel>}
          placeholder="视频结尾"
          value={row.end}
          onChange={(end) => onChange({ end })}
        />
      </div>
    </li>
  );
}
