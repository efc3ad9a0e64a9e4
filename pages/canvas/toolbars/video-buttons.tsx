/*
 * Draws the film tools of the selection toolbar. Script breakdown, frame grid and shot clips are
 * ordered at one press through runDerivative, which is why their descriptions carry the note on
 * charges. The script assistant and most working menu entries only open a panel or tool, where the
 * work goes on; separating the sound is the one menu entry that orders directly.
 */
import { ChevronDown } from 'lucide-react';
import { Button, Icon, Menu, type MenuItems } from '../../ui/index.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { canvasNodeAsset } from '../media/node-asset.ts';
import { togglePanel } from '../panels/toggle-panel.ts';
import { actionRefusal } from '../video-actions/derivative-spec.ts';
import { useIsOccupied, VideoActionButton } from '../video-actions/video-action-button.tsx';
import { useCanvas, useDocument, useScreen } from '../workspace/open-canvas.tsx';

/** For what is ordered at one press. */
const charged = '处理可能扣点，以实际扣点为准';

/** What can be done with the video of the selected card. */
export function VideoButtons({ node }: { node: CanvasNode }) {
  const canvas = useCanvas();
  const refusal = canvas.scriptAssistRefusal();
  // Without any text work the mode is undefined and the button isn't pressed. The card is compared
  // too, so an assistant opened for another video doesn't mark this one.
  const isAssisting = useScreen(({ textWork }) => textWork?.mode === 'assist' && textWork.nodeId === node.id);
  return (
    <>
      <VideoActionButton
        node={node}
        action="video_script_breakdown"
        description={`把这个视频拆成脚本。${charged}`}
        onClick={() => void canvas.runDerivative(node.id, 'video_script_breakdown')}
      >
        脚本拆解
      </VideoActionButton>
      <Button
        kind="quiet"
        size="s"
        title={refusal || '打开智能编导'}
        aria-pressed={isAssisting}
        disabled={refusal !== ''}
        onClick={() => canvas.openScriptAssist(node)}
      >
        智能编导
      </Button>
      <VideoActionButton
        node={node}
        action="video_keyframe_grid"
        description={`每秒抽一帧，拼成一张大图。${charged}`}
        onClick={() => void canvas.runDerivative(node.id, 'video_keyframe_grid')}
      >
        视频抽帧
      </VideoActionButton>
      <VideoActionButton
        node={node}
        action="video_shot_clips"
        description={`识别画面切点，每个镜头生成一张视频卡片并保留原声；渐变转场可能无法识别。${charged}`}
        onClick={() => void canvas.runDerivative(node.id, 'video_shot_clips')}
      >
        按镜头拆分
      </VideoActionButton>
      <ProcessingMenu node={node} />
    </>
  );
}

/**
 * Entries with this reason stay in the menu but can't be chosen, and their run does nothing.
 */
const unavailable = '视频处理暂不可用';

function ProcessingMenu({ node }: { node: CanvasNode }) {
  const canvas = useCanvas();
  // An occupied video or one without an asset closes the whole menu, whatever the single entries
  // would allow.
  const isOff = useIsOccupied(node) || !canvasNodeAsset(node);
  // Each refusal is empty when the action can be ordered, so the same text decides both whether
  // the entry is off and what its title says.
  const trimRefusal = useDocument(({ models }) => actionRefusal(models, 'video_trim', '当前裁剪能力未开通'));
  const soundRefusal = useDocument(({ models }) =>
    actionRefusal(models, 'video_audio_separate', '当前音轨分离能力未开通'),
  );
  // A refusal comes before the hint, and the hint falls back to the label. With no refusal and no
  // hint, the trim entry is enabled and titled with its own label.
  const entry = (label: string, refusal: string, run = () => {}, hint = label) => ({
    label,
    title: refusal || hint,
    disabled: refusal !== '',
    run,
  });
  // Enhancing and erasing pass an empty refusal, so they are open whenever the menu itself is.
  const items: MenuItems = [
    entry('剪辑', trimRefusal, () => togglePanel(canvas, 'edit')),
    entry('裁剪', unavailable),
    entry(
      '音视频分离',
      soundRefusal,
      () => void canvas.runDerivative(node.id, 'video_audio_separate'),
      `音视频分离。${charged}`,
    ),
    entry('画质增强', '', () => canvas.openVideoTool(node, 'enhance_fast')),
    entry('字幕擦除', '', () => canvas.openVideoTool(node, 'erase_standard')),
    entry('去水印', unavailable),
    entry('换音色', unavailable),
    entry('动作提取', unavailable),
  ];
  return (
    <Menu
      trigger={
        <Button kind="quiet" size="s" disabled={isOff}>
          视频处理
          <Icon of={ChevronDown} size={14} />
        </Button>
      }
      items={items}
    />
  );
}
