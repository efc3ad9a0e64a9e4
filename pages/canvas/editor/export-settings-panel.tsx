/*
 * Lets the user choose the resolution, frame rate, quality and sound of an export, and shows its
 * progress and error. The choices live here as state; the output size and the estimate in
 * megabytes are derived from them on each render. Pressing the button hands the settings to
 * `onExport`. Whether an export runs, how far it is and what failed come back as props, so the
 * parent owns the run and this panel only locks its controls meanwhile.
 */
import { useState } from 'react';
import { Button, Check, Message, Progress, Segmented } from '../../ui/index.ts';
import s from './editor.module.css';
import { second } from './editor-tracks.ts';
import { type ExportSettings, estimatedSize, fitWithinEdge } from './export-sizes.ts';

interface ExportSettingsPanelProps {
  sourceWidth: number;
  sourceHeight: number;
  sourceFps?: number;
  durationUs: number;
  exporting: boolean;
  /** From 0 to 1. */
  progress: number;
  error: string;
  onExport: (settings: ExportSettings) => void;
  onCancel?: () => void;
}

/**
 * Each value is the longest edge in pixels, not the height: with 1280, a source of 1080 × 1920
 * becomes 720 × 1280. No edge is longer than infinity, so that choice keeps the source's size as
 * it is.
 */
const resolutions = [
  { value: Number.POSITIVE_INFINITY, label: '原始' },
  { value: 1920, label: '1080p' },
  { value: 1280, label: '720p' },
  { value: 854, label: '480p' },
];
/**
 * The values are crf. The estimate multiplies by 23 and divides by this value, so 18 gives about
 * 1.28 times the picture bits of 23, and 28 about 0.82 times.
 */
const qualities = [
  { value: 18, label: '高画质' },
  { value: 23, label: '标准' },
  { value: 28, label: '小体积' },
];

export function ExportSettingsPanel(props: ExportSettingsPanelProps) {
  const { sourceWidth, sourceHeight, sourceFps = 30, durationUs, exporting, progress, error, onExport } = props;
  const [edge, setEdge] = useState(Number.POSITIVE_INFINITY);
  const [fps, setFps] = useState(sourceFps);
  const [crf, setCrf] = useState(23);
  const [includeAudio, setIncludeAudio] = useState(true);
  const size = fitWithinEdge({ width: sourceWidth, height: sourceHeight }, edge);
  const settings = { ...size, fps, crf, includeAudio };
  const seconds = durationUs / second;
  const choice = { size: 's', disabled: exporting } as const;
  return (
    <section className={s.export} aria-label="导出设置">
      <Segmented {...choice} label="分辨率" value={edge} options={resolutions} onChange={setEdge} />
      <Segmented {...choice} label="帧率" value={fps} options={[24, 25, 30, 60]} onChange={setFps} />
      <Segmented {...choice} label="画质" value={crf} options={qualities} onChange={setCrf} />
      <Check checked={includeAudio} disabled={exporting} onChange={setIncludeAudio}>
        保留音轨
      </Check>
      <div className={s.exportRun}>
        <span className="hint num">
          {size.width}×{size.height} · {seconds.toFixed(1)}s · 约 {estimatedSize(settings, seconds).toFixed(1)} MB
        </span>
        <Button kind="primary" disabled={exporting} onClick={() => onExport(settings)}>
          {exporting ? `导出中 ${Math.round(progress * 100)}%` : '开始导出'}
        </Button>
        {exporting && props.onCancel && <Button onClick={props.onCancel}>取消</Button>}
      </div>
      {exporting && <Progress value={progress * 100} />}
      {error && <Message tone="danger">{error}</Message>}
    </section>
  );
}
