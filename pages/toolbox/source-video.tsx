/*
 * Shows the chosen video with its facts or present state, or a drop target while there is none.
 * Files come from the drop target, from a drop onto the shown video or from the hidden input, and
 * all three ways lead through `take`, which asks for one file at most and tells what was left out.
 * The state lives with the caller: the component draws `view` and reports back through `onChoose`
 * and `onRead`.
 */
import { useRef } from 'react';
import { useFileDrops } from '../forms/composer/use-picture-drops.ts';
import { takeFiles } from '../forms/images/take-files.ts';
import { useWholeFile } from '../forms/use-whole-file.ts';
import { filmLength } from '../tasks/cards/film.tsx';
import { Button, DropTarget, Message, Picture, Progress } from '../ui/index.ts';
import type { VideoToolMetadata } from './tool-jobs.ts';
import s from './toolbox.module.css';
import type { VideoToolsState } from './tools.ts';

/**
 * Names endings beside types, since a browser may report no type for a file such as .mkv.
 */
const accept = 'video/mp4,video/quicktime,video/webm,video/x-matroska,.mp4,.mov,.webm,.mkv,.m4v';

type SourceVideoProps = {
  view: VideoToolsState;
  /** The service no longer holds what it has read. */
  isExpired: boolean;
  tell: (sentence: string, hasFailed: boolean) => void;
  onChoose: (file: File) => void;
  onRead: () => void;
};

/** The video that the tools work on. It stays when another tool is chosen. */
export function SourceVideo({ view, isExpired, tell, onChoose, onRead }: SourceVideoProps) {
  const { file, fileName, uploading, reading, canRead, preparation } = view;
  const address = useWholeFile(file);
  const chooser = useRef<HTMLInputElement>(null);
  // `take` is a function declaration and can be used above its own line; as a const it would fail
  // here.
  const drops = useFileDrops(take);
  function take(files: readonly File[]) {
    const { taken, leftOut } = takeFiles(files, accept, 1);
    for (const video of taken) onChoose(video);
    if (leftOut) tell(leftOut, true);
  }
  // Stands after the hooks, which have to run in the same order on every render.
  if (!fileName) {
    return <DropTarget title="上传视频" hint="MP4、MOV、WebM 或 MKV" accept={accept} multiple={false} onFiles={take} />;
  }
  return (
    <div {...drops} className={s.source}>
      <Picture alt={fileName}>{address && <video src={address} muted preload="metadata" />}</Picture>
      <span className={s.about}>
        <span className="cut" title={fileName}>
          {fileName}
        </span>
        <span className="hint num">{preparation ? factsOf(preparation.metadata) : stateOf(view)}</span>
      </span>
      <Button size="xs" onClick={() => chooser.current?.click()}>
        更换
      </Button>
      <input
        ref={chooser}
        type="file"
        hidden
        accept={accept}
        onChange={({ currentTarget: input }) => {
          // The files are copied into an array before the next line empties the input.
          take([...(input.files ?? [])]);
          input.value = ''; // the same file may come again
        }}
      />
      {(uploading || reading) && <Progress aria-label={stateOf(view)} />}
      {canRead && !reading && (isExpired || !preparation) && (
        <Message
          tone="warning"
          action={
            <Button size="xs" onClick={onRead}>
              重新读取
            </Button>
          }
        >
          请重新读取视频
        </Message>
      )}
    </div>
  );
}

function stateOf({ uploading, reading }: VideoToolsState): string {
  // An upload is named first, should both flags be set.
  if (uploading) return '正在上传视频';
  return reading ? '正在读取视频' : '尚未读取';
}

/** Such as 0:24 · 1280×720 · 18.6 MB. */
function factsOf({ seconds, width, height, bytes }: VideoToolMetadata): string {
  // A value of 0 means unknown and turns into false, which the filter below drops. With 19,503,514
  // bytes and no length or size of the picture, what remains is 18.6 MB alone.
  const facts = [
    seconds > 0 && filmLength(seconds),
    width > 0 && `${width}×${height}`,
    bytes > 0 && `${(bytes / 1024 ** 2).toFixed(1)} MB`,
  ];
  return facts.filter(Boolean).join(' · ');
}
