/*
 * Draws the floating bar of canvas controls: minimap, automatic arrangement, colour mode and zoom.
 * Buttons call methods of the shared canvas object, and the bar renders again when the stores it
 * selects from change. The zoom percentage goes around React and is written straight into the
 * page. While an earlier arrangement is held in the screen state, a question above the buttons
 * offers to restore it or keep the new one.
 */
import { LayoutGrid, Map as MapIcon, Minus, Moon, Plus, Sun } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import { useStore } from 'zustand';
import { Button, IconButton } from '../../ui/index.ts';
import { zoomStep } from '../board/viewport.ts';
import { CanvasMinimap } from './canvas-minimap.tsx';
import { useMinimapOpen } from './display-choices.ts';
import s from './dock.module.css';
import { Float } from './float.tsx';
import { useCanvas, useDocument, useScreen } from './open-canvas.tsx';

export function Dock({ isDark, onToggleDark }: { isDark: boolean; onToggleDark: () => void }) {
  const canvas = useCanvas();
  // The choice stays on while a panel covers the map, so the button remains pressed and the map
  // returns once the panel closes.
  const [isMapOpen, toggleMap] = useMinimapOpen();
  // Its place belongs to the open panel.
  const isCovered = useScreen(({ panel }) => panel !== null);
  const isArranged = useScreen(({ arrangedFrom }) => arrangedFrom !== null);
  const isArranging = useStore(canvas.flights, ({ arranging }) => arranging);
  const isEmpty = useDocument(({ nodes }) => nodes.length === 0);
  // The map is not mounted while the stage has no width.
  const isMeasured = useStore(canvas.stage, ({ width }) => width > 0);
  return (
    <Float className={s.dock}>
      {isArranged && <KeepArrangement />}
      {isMapOpen && isMeasured && !isCovered && <CanvasMinimap />}
      <div className={s.row}>
        <IconButton icon={MapIcon} size="s" label="小地图" aria-pressed={isMapOpen} onClick={toggleMap} />
        <IconButton
          icon={LayoutGrid}
          size="s"
          label="自动整理卡片"
          disabled={isEmpty}
          busy={isArranging && '正在整理'}
          onClick={() => void canvas.arrangeNodes()}
        />
        <IconButton
          icon={isDark ? Moon : Sun}
          size="s"
          label={isDark ? '深色模式' : '浅色模式'}
          onClick={onToggleDark}
        />
        <hr />
        <IconButton icon={Minus} size="s" label="缩小" onClick={() => canvas.zoomBy(1 / zoomStep)} />
        <ZoomLabel />
        <IconButton icon={Plus} size="s" label="放大" onClick={() => canvas.zoomBy(zoomStep)} />
        <Button kind="quiet" size="s" onClick={canvas.resetViewport}>
          重置
        </Button>
      </div>
    </Float>
  );
}

/**
 * Keeping only clears `arrangedFrom`, which makes `Dock` remove this question; no card is touched
 * here.
 */
function KeepArrangement() {
  const canvas = useCanvas();
  return (
    <div className={s.keep} role="status">
      是否保留此次整理结果？
      <Button paid kind="quiet" size="xs" onClick={canvas.restoreArrangement}>
        还原
      </Button>
      <Button paid size="xs" onClick={() => canvas.screen.setState({ arrangedFrom: null })}>
        保留
      </Button>
    </div>
  );
}

/** Written directly and once in a frame: it changes with every turn of the wheel. */
function ZoomLabel() {
  const { view } = useCanvas();
  const label = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    // Zero means that no frame is waiting; request ids are never zero.
    let frame = 0;
    const show = () => {
      frame = 0;
      const text = `${Math.round(view.getState().zoom * 100)}%`;
      // Panning changes the view too, and the same text would be laid out again.
      if (label.current && label.current.textContent !== text) label.current.textContent = text;
    };
    // Runs before the first paint, so the label never appears empty.
    show();
    const stopFollowing = view.subscribe(() => {
      // Further changes before the frame add no request, as `show` reads the newest zoom when it
      // runs: 1.254 becomes 125%.
      frame ||= requestAnimationFrame(show);
    });
    return () => {
      // Unsubscribing first keeps a late change from asking for a new frame after the cancel.
      stopFollowing();
      cancelAnimationFrame(frame);
    };
  }, [view]);
  // The span has no children in JSX, so a render leaves the written text alone.
  return (
    <div className={s.zoom}>
      <span ref={label} />
    </div>
  );
}
