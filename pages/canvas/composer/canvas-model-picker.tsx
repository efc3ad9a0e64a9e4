/*
 * Draws the floating list of models for the node that the screen state names, and nothing while it
 * names none. Choosing a model hands its key to the canvas; that and a press outside both close
 * the list by setting modelPicker to null.
 */
import { Check } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { isAudioNode } from '../document/node-reading.ts';
import { FloatMenu, MenuItemButton } from '../workspace/float-menu.tsx';
import { useCanvas, useDocument, useNode, useScreen } from '../workspace/open-canvas.tsx';
import type { NodeMenu } from '../workspace/workspace.ts';
import s from './canvas-model-picker.module.css';
import { modelPriceLabel } from './model-price.ts';

const titles = { text: '文本模型', image: '图片模型', video: '视频模型' };

export function CanvasModelPicker() {
  const menu = useScreen(({ modelPicker }) => modelPicker);
  // The key mounts a new picker when the menu moves to another node.
  return menu && <Picker key={menu.nodeId} {...menu} />;
}

/** At the card whose model it changes. */
function Picker({ nodeId, x, y }: NodeMenu) {
  const canvas = useCanvas();
  const node = useNode(nodeId);
  const error = useDocument(({ modelsError }) => modelsError);
  const isLoading = useDocument(({ models, modelsError }) => !models && !modelsError);
  // Markdown and audio cards take text models. Without a node the title falls back to images, and
  // the list is empty.
  const category = !node ? 'image' : node.type === 'markdown' || isAudioNode(node) ? 'text' : node.type;
  const routes = node ? canvas.routesOf(node) : [];
  const current = node && canvas.draftOf(node).payload.model;
  // When the current model isn't offered, the first entry takes the focus instead.
  const firstFocused = routes.find(({ key }) => key === current) ?? routes[0];
  const panel = useRef<HTMLElement>(null);

  useEffect(() => {
    const closeOutside = ({ target }: PointerEvent) => {
      if (!panel.current?.contains(target as Node)) canvas.screen.setState({ modelPicker: null });
    };
    // Listens in the capture phase, so a press still closes the list when an element under it
    // stops the event.
    window.addEventListener('pointerdown', closeOutside, { capture: true });
    return () => window.removeEventListener('pointerdown', closeOutside, { capture: true });
  }, [canvas]);

  // Leaves room for the panel at the right and bottom edges: in a window 1000 wide, an x of 900
  // becomes 688.
  const place = { left: Math.min(x, window.innerWidth - 312), top: Math.min(y, window.innerHeight - 320) };
  return (
    <FloatMenu ref={panel} className={s.picker} style={place} label={titles[category]}>
      {error || routes.length === 0 ? (
        <p className="hint">{error || (isLoading ? '正在加载模型…' : '该分类暂无可用模型')}</p>
      ) : (
        routes.map((route) => (
          <MenuItemButton
            key={route.key}
            icon={Check}
            label={route.display_name ?? route.key}
            hint={modelPriceLabel(route)}
            checked={route.key === current}
            first={route === firstFocused}
            onClick={() => {
              void canvas.pickNodeModel(route.key);
              canvas.screen.setState({ modelPicker: null });
            }}
          />
        ))
      )}
    </FloatMenu>
  );
}
