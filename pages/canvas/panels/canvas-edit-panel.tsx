/*
 * Lists the board's videos, with quick actions and three forms for each, and a button below that
 * leads to joining them. The panel keeps what the rows share: which row has its keyframe form
 * open, and the grid settings. A row reads its own node by id and wraps runDerivative in one
 * function, which its buttons and forms call with an action and parameters. Ordering closes the
 * panel before the work starts. Joining takes another way: it switches the screen to the concat
 * panel.
 */
import { type ReactNode, useState } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { Button, LinkButton, Spinner } from '../../ui/index.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { isFilmNode, isNodeBusy } from '../document/node-reading.ts';
import { FilmFrame } from '../media/film-frame.tsx';
import { canvasNodeAsset } from '../media/node-asset.ts';
import { actionRefusal } from '../video-actions/derivative-spec.ts';
import { useIsOccupied, VideoActionButton } from '../video-actions/video-action-button.tsx';
import { useCanvas, useDocument, useNodeContent } from '../workspace/open-canvas.tsx';
import type { CanvasWorkspace } from '../workspace/workspace.ts';
import s from './canvas-edit-panel.module.css';
import { CanvasFloatingPanel } from './canvas-floating-panel.tsx';
import { CropForm, FrameForm, KeyframeForm, type KeyframeGrid, TrimForm } from './edit-forms.tsx';

/** What a form orders for its video. */
export type Derive = (
  action: Parameters<CanvasWorkspace['runDerivative']>[1],
  params?: Parameters<CanvasWorkspace['runDerivative']>[2],
) => void;

/** Every video of the board, and what the service can make of it. */
export function CanvasEditPanel({ onClose }: { onClose: () => void }) {
  // The selector builds a new array each time; useShallow keeps the former one while the ids are
  // equal, so a change inside a node doesn't redraw the whole list.
  const ids = useDocument(useShallow(({ nodes }) => nodes.filter(isFilmNode).map(({ id }) => id)));
  // The video whose keyframe form is open, '' for none. A single id means that opening one row
  // shuts the other.
  const [openId, setOpenId] = useState('');
  // Kept above the rows, so the settings stay when the form is opened for another video.
  const [grid, setGrid] = useState({ images: 1, timestamps: false });
  return (
    <CanvasFloatingPanel title="剪辑" onClose={onClose} foot={<JoinVideos />}>
      {ids.length === 0 && <p className="hint">画布上还没有视频节点</p>}
      {ids.map((id) => (
        <FilmRow
          key={id}
          id={id}
          onClose={onClose}
          grid={grid}
          onChangeGrid={setGrid}
          isChoosingFrames={id === openId}
          onChooseFrames={() => setOpenId(id === openId ? '' : id)}
        />
      ))}
    </CanvasFloatingPanel>
  );
}

interface FilmRowProps {
  id: string;
  onClose: () => void;
  /** The same for all videos. */
  grid: KeyframeGrid;
  /**
   * Takes the whole grid, not just the setting that changed.
   */
  onChangeGrid: (grid: KeyframeGrid) => void;
  isChoosingFrames: boolean;
  /**
   * Opens the keyframe form of this row, or shuts it if it is open.
   */
  onChooseFrames: () => void;
}

/**
 * Gets an id, not a node, and subscribes to that node's content itself. All hooks come before the
 * early return, as React needs the same hooks on every render.
 */
function FilmRow({ id, onClose, grid, onChangeGrid, isChoosingFrames, onChooseFrames }: FilmRowProps) {
  const canvas = useCanvas();
  const node = useNodeContent(id);
  // The node can be gone while its id is still being drawn.
  if (!node) return null;
  // Closes the panel first and doesn't wait for the result, so the forms have no progress or
  // outcome to show.
  const derive: Derive = (action, params) => {
    onClose();
    void canvas.runDerivative(id, action, params);
  };
  // Spread into the quick actions and all four forms, so they order for the same video.
  const form = { node, onDerive: derive };
  return (
    <section className={s.film} aria-label={node.title}>
      <header className={s.name}>
        <FilmFrame node={node} />
        <LinkButton className="cut" title={node.title} onClick={() => canvas.select(id)}>
          {node.title}
        </LinkButton>
      </header>
      <QuickActions {...form} onChooseFrames={onChooseFrames}>
        {isChoosingFrames && <KeyframeForm {...form} grid={grid} onChange={onChangeGrid} />}
      </QuickActions>
      <TrimForm {...form} />
      <CropForm {...form} />
      <FrameForm {...form} />
    </section>
  );
}

interface QuickActionsProps {
  node: CanvasNode;
  onDerive: Derive;
  onChooseFrames: () => void;
  /**
   * The keyframe form, or false while it is shut.
   */
  children: ReactNode;
}

/** None of them while one is at work, nor what one of them has opened. */
function QuickActions({ node, onDerive, onChooseFrames, children }: QuickActionsProps) {
  // Leaving out the children takes the keyframe form away, but its row stays the chosen one in the
  // panel, so the form returns when the work is done.
  if (useIsOccupied(node)) {
    return (
      <p className={s.working} role="status">
        <Spinner />
        处理中
      </p>
    );
  }
  // The first button just opens or shuts the form given as children; the other three order at
  // once, without parameters.
  return (
    <>
      <div className={s.actions}>
        <VideoActionButton
          node={node}
          action="video_keyframe_grid"
          description="按关键帧切成网格分镜图"
          onClick={onChooseFrames}
        >
          抽帧
        </VideoActionButton>
        <VideoActionButton
          node={node}
          action="video_shot_clips"
          description="识别画面切点，每个镜头生成独立视频并保留原声；渐变转场可能无法识别"
          onClick={() => onDerive('video_shot_clips')}
        >
          按镜头拆分
        </VideoActionButton>
        <VideoActionButton
          node={node}
          action="video_audio_separate"
          description="把音轨抽出来单独成节点"
          onClick={() => onDerive('video_audio_separate')}
        >
          分离音轨
        </VideoActionButton>
        <VideoActionButton
          node={node}
          action="video_script_breakdown"
          description="把这个视频拆成脚本"
          onClick={() => onDerive('video_script_breakdown')}
        >
          拆解
        </VideoActionButton>
      </div>
      {children}
    </>
  );
}

/**
 * Offers joining when the service allows it and the board has at least one usable video. Pressing
 * sets the screen's panel to 'concat'; the clips are not chosen here.
 */
function JoinVideos() {
  const canvas = useCanvas();
  const refusal = useDocument(({ models }) => actionRefusal(models, 'video_concat', '视频拼接暂不可用'));
  // Uploads are kept in a store apart from the document, so they need a subscription of their own.
  const uploadingNodeId = useStore(canvas.flights, (state) => state.uploadingNodeId);
  // One video is enough. It must have a file, not be at work, and not be the node now uploading.
  const hasVideo = useDocument(({ nodes }) =>
    nodes.some((node) => isFilmNode(node) && canvasNodeAsset(node) && !isNodeBusy(node) && node.id !== uploadingNodeId),
  );
  // Empty when nothing stands in the way. A refusal for the action goes before the lack of a
  // video, and the same text both disables the button and becomes its title.
  const obstacle = refusal || (hasVideo ? '' : '请等待处理完成或添加可用视频素材');
  return (
    <>
      <Button
        title={obstacle || '选择视频片段进行拼接'}
        disabled={obstacle !== ''}
        onClick={() => canvas.screen.setState({ panel: 'concat' })}
      >
        拼接视频
      </Button>
      <p className="hint">功能按服务器当前能力开放。已受理的任务暂不支持停止。处理可能扣点，以实际扣点为准。</p>
    </>
  );
}
