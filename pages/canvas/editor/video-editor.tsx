/*
 * Joins the parts of the editor in one modal: the video, the tool for the chosen mode and the
 * export settings. `useEditorProject` holds the tracks, the kept span and the crop, and
 * `usePlayback` plays the video up to the end of that span. The tools get these values as props
 * and answer through `change`, and the next render shows the result. The mode, the selected clip,
 * the retake range and the state of the export are kept here and are not part of the stored
 * project.
 */
import { useState } from 'react';
import { errorMessage } from '../../core/base/error-message.ts';
import { exportMp4 } from '../../core/tasks/transcoding/export-video.ts';
import { Button, Message, Modal, Segmented } from '../../ui/index.ts';
import { CropOverlay } from './crop-overlay.tsx';
import s from './editor.module.css';
import {
  changeClip,
  exportSegments,
  pixelCrop,
  type RetakeRange,
  replaceByRetake,
  second,
  secondsText,
  splitClip,
  trackDuration,
} from './editor-tracks.ts';
import { ExportSettingsPanel } from './export-settings-panel.tsx';
import type { ExportSettings } from './export-sizes.ts';
import { MultiTrackTimeline } from './multi-track-timeline.tsx';
import { RetakeInspector } from './retake-inspector.tsx';
import { TrimTimeline } from './trim-timeline.tsx';
import { useEditorProject } from './use-editor-project.ts';
import { usePlayback } from './use-playback.ts';

interface VideoEditorProps {
  durationUs: number;
  sourceWidth?: number;
  sourceHeight?: number;
  frameUrls: readonly string[];
  output?: { fps: number };
  /** Without it nothing is kept or exported. */
  sourceFile?: File;
  sourceUrl?: string;
  onClose: () => void;
  onExported: (film: File) => void;
  /**
   * Without it the retake choice is still shown, but disabled and with a label saying that it is
   * not open yet.
   */
  onRetakeGenerate?: (range: RetakeRange, prompt: string) => Promise<unknown>;
}

/**
 * The mode also decides what is exported: the clips in `timeline`, the kept span in the others.
 * Those others all keep the trim strip at the bottom, while `timeline` puts the tracks in its
 * place.
 */
type Mode = 'trim' | 'crop' | 'timeline' | 'retake';

const cropRatios = ['1:1', '16:9', '9:16', '4:3', '3:4'];
/**
 * Half a second, the least that the handles of the trim strip leave.
 */
const shortestSpan = second / 2;

/** Cuts one film on this computer: its length, its frame and its clips. */
export function VideoEditor(props: VideoEditorProps) {
  const { durationUs, sourceWidth = 1080, sourceHeight = 1920, frameUrls, output, sourceFile, sourceUrl } = props;
  const { onRetakeGenerate } = props;
  const { tracks, sourceInUs, sourceOutUs, crop, change } = useEditorProject(sourceFile, durationUs);
  const playback = usePlayback({ sourceInUs, sourceOutUs, onChange: change });
  const { playheadUs, isPlaying, player } = playback;
  const [mode, setMode] = useState<Mode>('trim');
  // Empty while no clip is selected.
  const [selectedClipId, setSelectedClipId] = useState('');
  // Null until a range is picked, and again after a retake has succeeded. It is held here, so it
  // survives a change of mode, which the inspector's own prompt does not.
  const [retake, setRetake] = useState<RetakeRange | null>(null);
  const [isRetaking, setRetaking] = useState(false);
  const [exporting, setExporting] = useState({ isRunning: false, progress: 0, error: '' });
  // The length shown in the header, and the one behind the size estimate whenever no clips are to
  // be exported.
  const keptUs = Math.max(0, sourceOutUs - sourceInUs);
  const isTimeline = mode === 'timeline';

  async function exportFilm({ width, height, fps, includeAudio }: ExportSettings): Promise<void> {
    // An export needs the file itself, as `sourceUrl` serves only the video element. A second one
    // cannot start while one is running.
    if (!sourceFile || exporting.isRunning) return;
    setExporting({ isRunning: true, progress: 0, error: '' });
    // The crop is measured in pixels of the source, not of the chosen export size.
    const frame = pixelCrop(crop, { width: sourceWidth, height: sourceHeight });
    // Outside the timeline an empty list goes along with the kept span, so clips left on the
    // tracks do not enter the export.
    const segments = exportSegments(isTimeline ? tracks : [], { sourceInUs, sourceOutUs }, frame);
    // Declared outside the `try`, so that the last line can end the run and show the failure in a
    // single update, whichever way it went.
    let error = '';
    try {
      const film = await exportMp4(
        { tracks: [{ type: 'video', segments }], output: { width, height, fps } },
        {
          inputs: new Map([['source', sourceFile]]),
          outputPath: 'clip.mp4',
          includeAudio,
          // The setter replaces the object and does not merge, so `isRunning` has to be given with
          // every report.
          onProgress: (progress) => setExporting({ isRunning: true, progress, error: '' }),
        },
      );
      // Stands inside the `try`, so an error thrown by this callback is shown as a failed export
      // too.
      props.onExported(film);
    } catch (failure) {
      error = errorMessage(failure, '导出失败');
    }
    setExporting({ isRunning: false, progress: 0, error });
  }

  // Wraps the parent's generator so that `isRetaking` covers the whole run. Errors are passed on
  // to the inspector, which catches and shows them; that includes the one thrown on the next line,
  // as an async function turns it into a rejected promise.
  async function generateRetake(range: RetakeRange, prompt: string): Promise<unknown> {
    if (!onRetakeGenerate) throw new Error('重拍暂未开放');
    setRetaking(true);
    try {
      // The `await` matters: with a bare `return`, `finally` would clear the flag at once, while
      // the take is still being made.
      return await onRetakeGenerate(range, prompt);
    } finally {
      setRetaking(false);
    }
  }

  const retakeLabel = onRetakeGenerate ? '重拍' : '重拍暂未开放';
  return (
    <Modal label="视频编辑" className={s.editor} onClose={props.onClose}>
      <div className={s.sheet} data-scheme="dark">
        <header className={s.head}>
          <Segmented
            aria-label="编辑方式"
            value={mode}
            options={[
              { value: 'trim', label: '裁剪' },
              { value: 'crop', label: '画面' },
              { value: 'timeline', label: '多轨' },
              { value: 'retake', label: retakeLabel, title: retakeLabel, disabled: !onRetakeGenerate },
            ]}
            onChange={setMode}
          />
          <span className="num">{secondsText(keptUs)} s</span>
          <span className="hint num">
            {exporting.isRunning ? `导出中 ${Math.round(exporting.progress * 100)}%` : '参数见底部'}
          </span>
          <Button onClick={props.onClose}>关闭</Button>
        </header>

        <div className={s.stage}>
          {sourceUrl ? (
            <div className={s.picture}>
              <video {...player} src={sourceUrl} playsInline />
              {mode === 'crop' && (
                <CropOverlay
                  rect={crop}
                  sourceWidth={sourceWidth}
                  sourceHeight={sourceHeight}
                  ratios={cropRatios}
                  onChange={(rect) => change({ crop: rect })}
                />
              )}
            </div>
          ) : (
            <p className="muted">没有可编辑的视频</p>
          )}
        </div>
        {exporting.error && <Message tone="danger">{exporting.error}</Message>}

        {mode === 'retake' && (
          <RetakeInspector
            durationUs={durationUs}
            range={retake}
            busy={isRetaking}
            onRangeChange={setRetake}
            onGenerate={generateRetake}
            onReplace={(range) => change({ tracks: replaceByRetake(tracks, range) })}
            onClose={() => setMode('timeline')}
          />
        )}
        {isTimeline ? (
          <>
            <div className={s.trackBar}>
              <span>{tracks.reduce((count, { clips }) => count + clips.length, 0)} 个片段</span>
              <Button
                size="s"
                onClick={() => {
                  // Made from the current time in milliseconds, written in base 36.
                  const id = `audio-${Date.now().toString(36)}`;
                  // Builds a new array instead of adding to the old one, which belongs to the
                  // current state and must not be altered.
                  change({ tracks: [...tracks, { id, type: 'audio', clips: [] }] });
                }}
              >
                + 音轨
              </Button>
            </div>
            <MultiTrackTimeline
              tracks={tracks}
              selectedClipId={selectedClipId}
              playheadUs={playheadUs}
              onSelectClip={setSelectedClipId}
              onTrimClip={(trackId, clipId, from, to) => {
                const trimmed = { sourceInUs: from, sourceOutUs: to };
                // `changeClip` is given a function that answers with a list to stand in for the
                // clip: one clip for a trim, none for a removal, and whatever `splitClip` returns
                // for a split.
                change({ tracks: changeClip(tracks, trackId, clipId, (clip) => [{ ...clip, ...trimmed }]) });
              }}
              onRemoveClip={(trackId, clipId) => {
                change({ tracks: changeClip(tracks, trackId, clipId, () => []) });
                // The id would otherwise go on naming a clip that is gone.
                setSelectedClipId('');
              }}
              onSplitClip={(trackId, clipId, atUs) =>
                change({ tracks: changeClip(tracks, trackId, clipId, (clip) => splitClip(clip, atUs)) })
              }
            />
          </>
        ) : (
          <TrimTimeline
            durationUs={durationUs}
            sourceInUs={sourceInUs}
            sourceOutUs={sourceOutUs}
            playheadUs={playheadUs}
            isPlaying={isPlaying}
            frameUrls={frameUrls}
            minimumDurationUs={shortestSpan}
            maximumDurationUs={durationUs}
            getPlaybackTimeUs={playback.timeUs}
            onDragChange={(from, to, seekToUs) => {
              // The span and the playhead move together, so the video shows the picture at the
              // cut: with the end dragged from 8 s to 6 s, it seeks to 6 s. When the whole span is
              // moved, it shows the new start.
              change({ sourceInUs: from, sourceOutUs: to });
              playback.seek(seekToUs);
            }}
            onPreviewSeek={playback.preview}
            onSeek={playback.seek}
          />
        )}
        <ExportSettingsPanel
          sourceWidth={sourceWidth}
          sourceHeight={sourceHeight}
          {...(output && { sourceFps: output.fps })}
          durationUs={
            isTimeline && tracks.length > 0 ? tracks.reduce((sum, track) => sum + trackDuration(track), 0) : keptUs
          }
          exporting={exporting.isRunning}
          progress={exporting.progress}
          error={exporting.error}
          onExport={(settings) => void exportFilm(settings)}
        />
      </div>
    </Modal>
  );
}
