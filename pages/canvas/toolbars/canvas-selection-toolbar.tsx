/*
 * Draws the bar over the one selected card: running, choosing a model, film tools, copying,
 * deleting and media actions. It keeps no state of its own; the parts read the canvas stores and
 * hand each press back to the canvas. Blocks are kept narrow, so a long download stops only the
 * two save buttons and the rest of the bar stays usable.
 */
import { BookImage, Copy, Download, Eye, FolderPlus, Play, Trash2 } from 'lucide-react';
import { useStore } from 'zustand';
import { Button, IconButton, Spinner } from '../../ui/index.ts';
import { useRunRefusal } from '../composer/use-run-refusal.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { isDeletedNode, isFilmNode, isNodeRunning } from '../document/node-reading.ts';
import { canvasNodeAsset } from '../media/node-asset.ts';
import { replacesOthers } from '../video-actions/keyframe-images.ts';
import { FloatAt } from '../workspace/float.tsx';
import { useCanvas, useDocument, useSelectedNode } from '../workspace/open-canvas.tsx';
import { aboveTitle } from '../workspace/placings.ts';
import { openModelPicker } from './open-model-picker.ts';
import s from './toolbars.module.css';
import { VideoButtons } from './video-buttons.tsx';

/** Over the selected card. */
export function CanvasSelectionToolbar() {
  const canvas = useCanvas();
  const node = useSelectedNode();
  if (!node) return null;
  const isDeleted = isDeletedNode(node);
  // A changed key makes React mount the bar anew, so nothing held inside it passes from one card
  // to the next.
  return (
    <FloatAt
      key={canvas.keyOf(node.id)}
      className={s.bar}
      nodeIds={[node.id]}
      placing={aboveTitle}
      role="toolbar"
      aria-label="节点操作"
    >
      <RunSlot node={node} />
      <Button kind="quiet" size="s" disabled={isDeleted} onClick={() => openModelPicker(canvas, node.id)}>
        模型
      </Button>
      {isFilmNode(node) && (
        <>
          <hr />
          <VideoButtons node={node} />
        </>
      )}
      <hr />
      <IconButton
        icon={Copy}
        size="s"
        label="复制节点"
        disabled={isDeleted}
        onClick={() => void canvas.duplicateNode(node.id)}
      />
      <IconButton icon={Trash2} size="s" label="删除节点" danger onClick={() => void canvas.removeNode(node.id)} />
      <hr />
      <MediaButtons node={node} />
    </FloatAt>
  );
}

/**
 * Shows a status in place of the button while the card runs or is being recovered, so no second
 * run can be started from here. Submitting comes before that: the button stays, but with its busy
 * text.
 */
function RunSlot({ node }: { node: CanvasNode }) {
  const canvas = useCanvas();
  const isRecovering = useDocument(({ recoveryNodeIds }) => recoveryNodeIds.has(node.id));
  const isSubmitting = useDocument(({ submittingNodeIds }) => submittingNodeIds.has(node.id));
  // This only changes the hint, which warns that existing pictures of the group will be replaced.
  const isWholeGrid = useDocument(({ nodes }) => replacesOthers(node, nodes));
  // Empty text means that the card may run; any other text is the reason, shown as the title of
  // the disabled button.
  const refusal = useRunRefusal(node);
  if (isRecovering || isNodeRunning(node)) {
    return (
      <span className={s.working} role="status" title="处理中，已受理的任务暂不支持停止">
        <Spinner />
        处理中
      </span>
    );
  }
  return (
    <Button
      kind="quiet"
      paid
      size="s"
      icon={Play}
      busy={isSubmitting && '提交中…'}
      title={refusal || (isWholeGrid ? '重新生成整组分镜，已有的图片会被替换' : '运行这个节点')}
      disabled={refusal !== ''}
      onClick={() => void canvas.runSelectedNode()}
    >
      运行
    </Button>
  );
}

function MediaButtons({ node }: { node: CanvasNode }) {
  const canvas = useCanvas();
  // Both belong to the whole canvas and name no card. A save begun for one card therefore shows as
  // busy here after another is selected.
  const { savingMedia, settingCover } = useStore(canvas.flights);
  // Without a loaded record this compares undefined with the id and gives false.
  const isCover = useDocument(({ record }) => record?.cover_node_id === node.id);
  // A card without a usable asset turns off all four buttons, preview included. The cover button
  // is also without effect on the card that is the cover already: it stays enabled and pressed but
  // has no click handler.
  const isOff = !canvasNodeAsset(node);
  return (
    <>
      <IconButton
        icon={Download}
        size="s"
        label="下载产出"
        busy={savingMedia === 'download' && '正在下载'}
        disabled={isOff || savingMedia === 'library'}
        onClick={() => void canvas.saveNodeMedia([node], 'download')}
      />
      <IconButton
        icon={FolderPlus}
        size="s"
        label="保存到资产库"
        busy={savingMedia === 'library' && '正在保存'}
        disabled={isOff || savingMedia === 'download'}
        onClick={() => void canvas.saveNodeMedia([node], 'library')}
      />
      <IconButton
        icon={BookImage}
        size="s"
        label="设为画布封面"
        title={isCover ? '当前画布封面' : settingCover ? '设置中' : '设为画布封面'}
        aria-pressed={isCover}
        disabled={isOff || settingCover}
        onClick={isCover ? undefined : () => void canvas.setCanvasCoverNode(node)}
      />
      <IconButton icon={Eye} size="s" label="预览" disabled={isOff} onClick={() => canvas.showMediaPreview(node)} />
    </>
  );
}
