/*
 * Fetches a film, wraps it as a `File`, measures it and only then mounts the editor, which needs
 * file and length together.
 */
import { useEffect, useState } from 'react';
import { VideoEditor } from '../canvas/editor/video-editor.tsx';
import { readVideoDuration } from '../core/tasks/uploads/read-video-duration.ts';

const address = '/tutorials/white-bg.mp4';

/** The video editor with a film of this computer, which no page opens yet. */
export function EditorExample() {
  const [film, setFilm] = useState<{ file: File; durationUs: number }>();
  const [said, setSaid] = useState('');
  useEffect(() => {
    void (async () => {
      const file = new File([await (await fetch(address)).blob()], 'white-bg.mp4', {
        type: 'video/mp4',
        lastModified: 1,
      });
      // The editor takes whole microseconds: a film of 2.5 seconds becomes 2500000.
      setFilm({ file, durationUs: Math.round(Number(await readVideoDuration(file)) * 1_000_000) });
    })();
  }, []);
  // Empty while the film loads. After closing or exporting, the message replaces the editor for
  // good, since nothing clears `said`.
  if (!film || said) return <p>{said}</p>;
  return (
    <VideoEditor
      durationUs={film.durationUs}
      sourceWidth={1280}
      sourceHeight={720}
      frameUrls={[]}
      sourceFile={film.file}
      sourceUrl={address}
      onClose={() => setSaid('已关闭')}
      onExported={({ name, size }) => setSaid(`已导出剪辑：${name}（${(size / 1_048_576).toFixed(1)} MB）`)}
    />
  );
}
