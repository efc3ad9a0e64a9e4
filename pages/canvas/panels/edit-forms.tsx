/*
 * Collects the settings for keyframes, cuts, crops and single frames, and turns them into the
 * parameters of a video action. Each form keeps its input as typed, with null for an empty field,
 * and fills in defaults only when ordering through onDerive. The keyframe form differs: its
 * settings live in the panel, which shares them among all videos. Derive is imported as a type, so
 * the panel and its forms don't load each other in a circle at run time.
 */
import { ArrowRight } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import { Check, Icon, NumberField, Select } from '../../ui/index.ts';
import { concatSourceDuration } from '../concat/concat-rules.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import type { VideoAction } from '../video-actions/derivative-spec.ts';
import { useVideoActionObstacle, VideoActionButton } from '../video-actions/video-action-button.tsx';
import s from './canvas-edit-panel.module.css';
import type { Derive } from './canvas-edit-panel.tsx';
import { SpokenLabel } from './spoken-label.tsx';

interface EditFormProps {
  node: CanvasNode;
  onDerive: Derive;
}

const gridSizes = [1, 2, 3, 4, 5, 6, 7, 8];

/**
 * The strategy is what gets ordered; the label is just the text on its button.
 */
const splitStrategies = [
  { strategy: 'core_keyframes', label: '关键帧' },
  { strategy: 'per_second', label: '逐秒' },
  { strategy: 'edit_cuts', label: '剪辑切点' },
  { strategy: 'complete_shots', label: '首尾帧' },
];

/**
 * Exported because the panel holds this state and hands it to whichever row is open.
 */
export interface KeyframeGrid {
  images: number;
  timestamps: boolean;
}

type KeyframeFormProps = EditFormProps & { grid: KeyframeGrid; onChange: (grid: KeyframeGrid) => void };

/**
 * Has no separate button to confirm: pressing a strategy orders at once with the present grid
 * settings.
 */
export function KeyframeForm({ node, onDerive, grid, onChange }: KeyframeFormProps) {
  // Where the other forms are locked, this one disappears as long as something stands in the way.
  // The hook sits in the condition but still runs on every render.
  if (useVideoActionObstacle(node, 'video_keyframe_grid')) return null;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would need its own legend
    <div role="group" aria-label="抽帧方式" className={s.keyframes}>
      <Select
        size="s"
        aria-label="网格图"
        value={grid.images}
        options={gridSizes.map((value) => ({ value, label: `网格图 ${value} 张` }))}
        onChange={(images) => onChange({ ...grid, images })}
      />
      <Check checked={grid.timestamps} onChange={(timestamps) => onChange({ ...grid, timestamps })}>
        时间戳
      </Check>
      <div className={s.actions}>
        {splitStrategies.map(({ strategy, label }) => (
          <VideoActionButton
            key={strategy}
            kind="plain"
            node={node}
            action="video_keyframe_grid"
            description="按关键帧切成网格分镜图"
            onClick={() =>
              onDerive('video_keyframe_grid', {
                split_strategy: strategy,
                max_grid_images: grid.images,
                include_timestamps: grid.timestamps,
              })
            }
          >
            {label}
          </VideoActionButton>
        ))}
      </div>
    </div>
  );
}

type ActionLineProps = ComponentProps<'fieldset'> & { node: CanvasNode; action: VideoAction };

/** What an action is told, and its button. While it can't be had, nothing here can be changed. */
function ActionLine({ node, action, ...line }: ActionLineProps) {
  // A disabled fieldset locks all the controls inside it, so the forms needn't pass the state to
  // every field. The children arrive through the spread; class and disabled come after it and
  // can't be overridden.
  return <fieldset {...line} className={s.line} disabled={useVideoActionObstacle(node, action) !== ''} />;
}

/** Why nothing can be made from this second on; '' when it can, or when only the service knows how long the film is. */
const behindEnd = (node: CanvasNode, second: number | null): string =>
  Number(second) >= (concatSourceDuration(node) || Number.POSITIVE_INFINITY) ? '超出视频时长' : '';

/**
 * The half-second step is shared by start, end and frame time. Optional lets a field be emptied.
 */
const time = { optional: true, min: 0, step: 0.5, unit: '秒' } as const;

/**
 * Orders a cut from start to end. With start 3, an end of 3 is refused, 3.5 is ordered as it is,
 * and an empty end goes out as 0, meaning the end of the film.
 */
export function TrimForm({ node, onDerive }: EditFormProps) {
  const [start, setStart] = useState<number | null>(0);
  // Starts as null, so the field shows its placeholder. A typed 0 means the same.
  const [end, setEnd] = useState<number | null>(null);
  // Without an end the cut goes to that of the film, and so does one that ends later: measured lengths are seldom round.
  const isBackwards = Boolean(end) && Number(end) <= Number(start);

  // The button names a backwards cut first and otherwise checks whether the start lies behind the
  // film's end. The end isn't checked against the length.
  return (
    <ActionLine node={node} action="video_trim">
      <NumberField {...time} aria-label={`${node.title} 裁剪起点（秒）`} value={start} onChange={setStart} />
      <Icon of={ArrowRight} size={14} />
      <NumberField
        {...time}
        aria-label={`${node.title} 裁剪终点（秒）`}
        placeholder="到结尾"
        value={end}
        onChange={setEnd}
      />
      <VideoActionButton
        node={node}
        action="video_trim"
        disabled={isBackwards ? '结束时间必须大于开始时间' : behindEnd(node, start)}
        description="按区间裁剪出新的视频节点"
        onClick={() => onDerive('video_trim', { start_seconds: start ?? 0, end_seconds: end ?? 0 })}
      >
        裁剪
      </VideoActionButton>
    </ActionLine>
  );
}

/**
 * Whole is the value that keeps the full picture, shown as placeholder in an emptied field. The
 * names are also the keys of the crop state.
 */
const cropFields = [
  { name: 'x', label: '左', whole: 0 },
  { name: 'y', label: '上', whole: 0 },
  { name: 'width', label: '宽', whole: 100 },
  { name: 'height', label: '高', whole: 100 },
] as const;

/**
 * Keys come from the table above, so a field added there must also get a starting value in the
 * form.
 */
type Crop = Record<(typeof cropFields)[number]['name'], number | null>;

/**
 * Turns percent into a share between least and 1: 25 gives 0.25 and 150 gives 1. With a least of
 * 0.01, a width of 0.5 percent becomes 0.01 instead of 0.005.
 */
const shareOf = (percent: number, least: number) => Math.min(1, Math.max(least, percent / 100));

/** A frame without width or height means the whole one. */
const cropParams = ({ x, y, width, height }: Crop) => ({
  x: shareOf(x ?? 0, 0),
  y: shareOf(y ?? 0, 0),
  width: shareOf(width || 100, 0.01),
  height: shareOf(height || 100, 0.01),
});

/**
 * Fields hold percent from 0 to 100, while the order takes shares from 0 to 1. An emptied left or
 * top counts as 0; an emptied or zero width or height counts as 100 percent.
 */
export function CropForm({ node, onDerive }: EditFormProps) {
  // Begins with the whole picture, so ordering without a change crops nothing away.
  const [crop, setCrop] = useState<Crop>({ x: 0, y: 0, width: 100, height: 100 });
  return (
    <ActionLine node={node} action="video_crop" data-named>
      <span className="hint">画面</span>
      {cropFields.map(({ name, label, whole }) => (
        <NumberField
          key={name}
          optional
          min={0}
          max={100}
          label={<SpokenLabel name={`${node.title} 画面裁剪 ${label}（%）`}>{`${label} %`}</SpokenLabel>}
          placeholder={String(whole)}
          value={crop[name]}
          onChange={(value) => setCrop({ ...crop, [name]: value })}
        />
      ))}
      <VideoActionButton
        node={node}
        action="video_crop"
        description="按画面区域裁出新的视频节点"
        onClick={() => onDerive('video_crop', cropParams(crop))}
      >
        裁剪画面
      </VideoActionButton>
    </ActionLine>
  );
}

/**
 * The values are sent as the mode; only 'current' needs a time with it.
 */
const frameModes = [
  { value: 'first', label: '首帧' },
  { value: 'last', label: '尾帧' },
  { value: 'current', label: '指定秒' },
];

/**
 * Orders the first frame, the last one or that of a given second. The time is limited by the
 * film's length: at 3.96 seconds, 3.5 passes and 3.96 is refused.
 */
export function FrameForm({ node, onDerive }: EditFormProps) {
  const [mode, setMode] = useState('first');
  // Kept here, not in the field, so a typed time is still there after switching to another mode
  // and back.
  const [seconds, setSeconds] = useState<number | null>(0);
  // Decides three things together: whether the field is shown, whether its time can block the
  // button, and whether position_seconds is sent. A late time left over from before therefore
  // doesn't hinder the first or last frame.
  const isTimed = mode === 'current';
  // Spreading false adds nothing, so the order for a first frame is just its mode. An emptied time
  // is sent as 0.
  return (
    <ActionLine node={node} action="video_frame_capture">
      <Select aria-label={`${node.title} 取帧位置`} value={mode} options={frameModes} onChange={setMode} />
      {isTimed && (
        <NumberField {...time} aria-label={`${node.title} 取帧时间点（秒）`} value={seconds} onChange={setSeconds} />
      )}
      <VideoActionButton
        node={node}
        action="video_frame_capture"
        disabled={isTimed && behindEnd(node, seconds)}
        description="按位置取一帧，生成图片节点"
        onClick={() => onDerive('video_frame_capture', { mode, ...(isTimed && { position_seconds: seconds ?? 0 }) })}
      >
        取一帧
      </VideoActionButton>
    </ActionLine>
  );
}
