import { Volume2 } from 'lucide-react';
import { Icon } from '../../ui/index.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import {
  isAudioNode,
  isDeletedNode,
  isNodeRunning,
  nodeDocumentText,
  nodeMediaAddress,
} from '../document/node-reading.ts';
import type { UnsavedText } from '../document/unsaved-texts.ts';
import { nodeDurationText } from './duration-text.ts';
import s from './node-card.module.css';
import { NodeImageBody } from './node-image-body.tsx';
import type { MediaSources } from './node-media-fallback.tsx';
import { NodeTextEditor, type NodeTextEditorProps } from './node-text-editor.tsx';
import { NodeVideoBody } from './node-video-body.tsx';

export type NodeBodyProps = MediaSources & {
  node: CanvasNode;
  /** What it is busy with; '' while it isn't. */
  busyLabel: string;
  isUploadingAny: boolean;
  /** It was just added to be written in. */
  isNewText: boolean;
  /** Typed earlier. */
  unsavedText: () => UnsavedText | undefined;
  onEditText: NodeTextEditorProps['onCommit'];
  onDimensions: (width: number, height: number) => void;
  onDuration: (seconds: number) => void;
};

export function NodeBody(props: NodeBodyProps) {
  const { node, busyLabel, isUploadingAny, onDimensions, onDuration, onUpload, onPickAsset } = props;
  // A text stays in its field: a run of the card must not take what is being typed.
  if (node.type === 'markdown') {
    return (
      <>
        <NodeTextEditor
          text={nodeDocumentText(node)}
          readOnly={isUploadingAny || isDeletedNode(node)}
          autoFocus={props.isNewText}
          unsaved={props.unsavedText}
          onCommit={props.onEditText}
        />
        {busyLabel && <NodeLoadingOverlay label={busyLabel} />}
      </>
    );
  }
  if (busyLabel || isNodeRunning(node)) return <NodeLoadingOverlay label={busyLabel || '正在生成…'} />;
  if (isAudioNode(node)) return <NodeAudioPanel title={node.title} />;
  const address = nodeMediaAddress(node);
  const media = { address, onDimensions, onUpload, onPickAsset };
  // The length of a film can be saved only once the service has made its card.
  return node.type === 'video' ? (
    <NodeVideoBody key={`${node.id} ${address}`} {...media} duration={nodeDurationText(node)} onDuration={onDuration} />
  ) : (
    <NodeImageBody key={address} {...media} />
  );
}

function NodeLoadingOverlay({ label }: { label: string }) {
  return (
    <div className={s.wait} role="status">
      <span className={s.dots}>
        <i />
        <i />
        <i />
      </span>
      {label}
    </div>
  );
}

function NodeAudioPanel({ title }: { title: string }) {
  return (
    <div className={s.audio}>
      <span>
        <Icon of={Volume2} size={20} />
      </span>
      <b className="cut">{title || '音频'}</b>
    </div>
  );
}
