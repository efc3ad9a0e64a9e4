/*
 * Offers three ways on from an empty card, and holds no state itself. Two buttons hand the card's
 * id to the canvas, for a local file or a library asset. The third writes the id into the shared
 * screen store, where the inspector reads it and shows the generation fields instead of this
 * panel.
 */
import { Button, ButtonRow } from '../../ui/index.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { FloatAt } from '../workspace/float.tsx';
import { useCanvas } from '../workspace/open-canvas.tsx';
import { underEmptyCard } from '../workspace/placings.ts';
import s from './composer.module.css';

/** Under a selected card without media: bring some, or go on to generating. */
export function MediaSources({ node }: { node: CanvasNode }) {
  const canvas = useCanvas();
  // Every type but video is worded as a picture.
  const kind = node.type === 'video' ? '视频' : '图片';
  return (
    <FloatAt className={s.sources} nodeIds={[node.id]} placing={underEmptyCard} aria-label="添加素材">
      <b>先放入素材</b>
      <span className="hint">上传{kind}，或从资产库选择</span>
      <ButtonRow>
        <Button kind="primary" size="s" onClick={() => canvas.pickReplacementFile(node.id)}>
          从本地上传
        </Button>
        <Button size="s" onClick={() => canvas.openAssetPicker(node.id)}>
          从资产库选择
        </Button>
        <Button size="s" onClick={() => canvas.screen.setState({ directGenerationNodeId: node.id })}>
          直接生成{kind}
        </Button>
      </ButtonRow>
    </FloatAt>
  );
}
