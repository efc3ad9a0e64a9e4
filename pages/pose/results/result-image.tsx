/*
 * Shows a result on the wall and in a viewer, with a waiting text or an error in its place until
 * there is an address. Both take the address from `useResultAddress` and report load failures back
 * to it, but the wall asks only while the picture is near the visible area.
 */
import { ImageOff } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { PoseSubTask } from '../../core/api/pose/task-view.ts';
import { CardStage, Picture, Viewer } from '../../ui/index.ts';
import type { ResultReader } from './result-address.ts';
import { useResultAddress } from './use-result-address.ts';

interface PoseResult {
  client: ResultReader;
  mainTaskId: string;
  item: PoseSubTask;
}

type PoseResultImageProps = PoseResult & {
  /** What a press on it does. */
  label: string;
  onPreview: () => void;
};

/** One result on the wall. */
export function PoseResultImage({ client, mainTaskId, item, label, onPreview }: PoseResultImageProps) {
  const [box, isSeen] = useInSight();
  // While it is out of sight, an answer that comes in is dropped; an address that is there already
  // stays and isn't asked for again.
  const { address, error, onLoadError } = useResultAddress(client, mainTaskId, item, isSeen);
  return (
    <div ref={box}>
      {address ? (
        <Picture alt={label} onOpen={onPreview}>
          <img src={address} alt={label} decoding="async" draggable={false} onError={onLoadError} />
        </Picture>
      ) : (
        <ResultStage error={error} />
      )}
    </div>
  );
}

const ResultStage = ({ error }: { error: string | undefined }) => (
  <CardStage {...(error && { icon: ImageOff, failed: true })}>{error || '正在获取图片访问地址…'}</CardStage>
);

/** Every address is a question to the service, and a folder has hundreds of results. */
function useInSight() {
  const box = useRef<HTMLDivElement>(null);
  const [isSeen, setSeen] = useState(false);
  useEffect(() => {
    // The effect runs once, so the div with this ref must be there from the first render and stay.
    if (!box.current) return undefined;
    // Entries come oldest first, so the last one holds the present state.
    const observer = new IntersectionObserver((entries) => setSeen(entries.at(-1)?.isIntersecting === true), {
      scrollMargin: '50%',
    });
    observer.observe(box.current);
    return () => observer.disconnect();
  }, []);
  return [box, isSeen] as const;
}

/** One result as large as the window allows. */
export function PoseResultPreviewDialog({ client, mainTaskId, item, onClose }: PoseResult & { onClose: () => void }) {
  const { address, error, onLoadError } = useResultAddress(client, mainTaskId, item);
  return (
    <Viewer title="换姿结果" onClose={onClose}>
      {address ? <img src={address} alt="换姿结果大图" onError={onLoadError} /> : <ResultStage error={error} />}
    </Viewer>
  );
}
