/*
 * Lays out an open canvas: the board at the bottom, and toolbars, panels and dialogs as its
 * siblings above it. The workspace comes in as a prop and goes to the provider, from which the
 * parts take it with hooks. The preview and the library picker are driven by fields of the screen
 * store: a value there shows them, and closing sets it back to null.
 */
import { useLayoutEffect } from 'react';
import { Viewer } from '../../ui/index.ts';
import { Board } from '../board/board.tsx';
import { CanvasEmptyPrompt } from '../cards/canvas-empty-prompt.tsx';
import { CanvasModelPicker } from '../composer/canvas-model-picker.tsx';
import { Inspector } from '../composer/inspector.tsx';
import { isAudioNode } from '../document/node-reading.ts';
import { NodeVideoEditor } from '../editor/node-video-editor.tsx';
import { CanvasAssetPicker } from '../media/canvas-asset-picker.tsx';
import { OpenPanel } from '../panels/open-panel.tsx';
import { CanvasMultiSelectionToolbar } from '../toolbars/canvas-multi-selection-toolbar.tsx';
import { CanvasSelectionToolbar } from '../toolbars/canvas-selection-toolbar.tsx';
import s from './canvas-screen.module.css';
import { CanvasTextExpandDialog } from './canvas-text-expand-dialog.tsx';
import { CardMenu } from './card-menu.tsx';
import { useDarkBoard } from './display-choices.ts';
import { Dock } from './dock.tsx';
import { InsertMenu } from './insert-menu.tsx';
import { NoticeBar } from './notice-bar.tsx';
import { OpenCanvasProvider, useCanvas, useNode, useScreen } from './open-canvas.tsx';
import { Rail } from './rail.tsx';
import { ScriptDesk, type ScriptDeskProps } from './script-desk.tsx';
import { TopBar, type TopBarProps } from './top-bar.tsx';
import type { CanvasWorkspace } from './workspace.ts';

interface CanvasScreenProps extends TopBarProps {
  canvas: CanvasWorkspace;
  /** Takes the whole window, in this scheme, until it is told null. */
  onFillWindow: (scheme: 'light' | 'dark' | null) => void;
  /** What the director desk needs. */
  director: ScriptDeskProps;
}

/** The board under everything, and what floats over it. */
export function CanvasScreen({ canvas, onFillWindow, director, ...bar }: CanvasScreenProps) {
  const [isDark, toggleDark] = useDarkBoard();
  const scheme = isDark ? 'dark' : 'light';
  // The cleanup also runs between two schemes, so a switch from light to dark tells the host null
  // and then 'dark', both before the browser paints. A host that passes a new onFillWindow at each
  // rendering would set this off each time.
  useLayoutEffect(() => {
    onFillWindow(scheme);
    return () => onFillWindow(null);
  }, [onFillWindow, scheme]);
  // CardMenu wraps the board alone, so its handling of right clicks doesn't reach the toolbars and
  // panels beside it.
  return (
    <OpenCanvasProvider canvas={canvas}>
      <div className={s.screen} data-scheme={scheme}>
        <CardMenu>
          <Board />
        </CardMenu>
        <CanvasEmptyPrompt />
        <CanvasSelectionToolbar />
        <CanvasMultiSelectionToolbar />
        <TopBar {...bar} />
        <Rail />
        <Dock isDark={isDark} onToggleDark={toggleDark} />
        {/* The small map may lie where the selected card offers its buttons. */}
        <Inspector />
        <OpenPanel />
        <InsertMenu />
        <CanvasModelPicker />
        <NoticeBar />
        <MediaPreview />
        <MediaPicker />
        <CanvasTextExpandDialog />
        <ScriptDesk {...director} />
        <NodeVideoEditor />
      </div>
    </OpenCanvasProvider>
  );
}

/**
 * Shows what screen.preview holds. Any kind other than 'video' is drawn as a picture.
 */
function MediaPreview() {
  const canvas = useCanvas();
  const preview = useScreen((state) => state.preview);
  if (!preview) return null;
  return (
    <Viewer
      label="预览大图"
      closeLabel="关闭预览"
      title="预览"
      onClose={() => canvas.screen.setState({ preview: null })}
    >
      {preview.kind === 'video' ? (
        // biome-ignore lint/a11y/useMediaCaption: the seller's own film has none
        <video src={preview.url} controls autoPlay />
      ) : (
        <img src={preview.url} alt="" />
      )}
    </Viewer>
  );
}

/** Media of the local library for one card. */
function MediaPicker() {
  const canvas = useCanvas();
  const nodeId = useScreen(({ assetPickerNodeId }) => assetPickerNodeId);
  // Hooks must run in the same order at each rendering, so this one stands before the early return
  // and takes an empty id while no card is chosen.
  const node = useNode(nodeId ?? '');
  if (!nodeId) return null;
  const close = () => canvas.screen.setState({ assetPickerNodeId: null });
  // Audio is tested before the card's own type, and a card that can't be found is offered
  // pictures. The key gives another card a fresh picker.
  return (
    <CanvasAssetPicker
      key={nodeId}
      kind={node && isAudioNode(node) ? 'audio' : (node?.type ?? 'image')}
      onClose={close}
      onPick={(asset) => {
        // Closing clears the id in the store, but nodeId here is still the one of this rendering,
        // so the asset reaches the right card.
        close();
        void canvas.placeLibraryAsset(nodeId, asset);
      }}
      onUploadLocal={() => {
        close();
        canvas.pickReplacementFile(nodeId);
      }}
    />
  );
}
