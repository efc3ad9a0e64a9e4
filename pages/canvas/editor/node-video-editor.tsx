/*
 * Opens the video editor for the node whose id the screen state holds as `editorNodeId`. Length
 * and size come from the attributes of the node's current payload, with defaults where they are
 * missing, and the picture from its media address. Closing sets the id back to null.
 */
import { lazy, Suspense } from 'react';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { nodeMediaAddress } from '../document/node-reading.ts';
import { useCanvas, useNode, useScreen } from '../workspace/open-canvas.tsx';
import { second } from './editor-tracks.ts';

/**
 * The editor's code is fetched only when a video is first opened. `lazy` expects a default export,
 * hence the wrapping object.
 */
const VideoEditor = lazy(async () => ({ default: (await import('./video-editor.tsx')).VideoEditor }));

/** The video of a card in the editor. It has no file on this computer, so nothing of it can be exported yet. */
export function NodeVideoEditor() {
  const canvas = useCanvas();
  const nodeId = useScreen(({ editorNodeId }) => editorNodeId);
  const node = useNode(nodeId ?? '');
  if (!node) return null;
  const {
    duration_seconds: seconds,
    width_px: width,
    height_px: height,
  } = recordOrEmpty(node.current_payload?.attributes);
  // Without an address the `sourceUrl` prop is left out, and the editor shows a note in place of
  // the video.
  const address = nodeMediaAddress(node);
  const close = () => canvas.screen.setState({ editorNodeId: null });
  return (
    <Suspense>
      <VideoEditor
        durationUs={Math.round(Number(seconds ?? 0) * second)}
        sourceWidth={Number(width ?? 1080)}
        sourceHeight={Number(height ?? 1920)}
        frameUrls={[]}
        {...(address && { sourceUrl: address })}
        onClose={close}
        onExported={({ name, size }) => {
          close();
          canvas.sayForAMoment(`已导出剪辑：${name}（${(size / 1_048_576).toFixed(1)} MB）`);
        }}
      />
    </Suspense>
  );
}
