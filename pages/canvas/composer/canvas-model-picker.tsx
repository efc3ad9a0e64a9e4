import { Check } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { Icon } from '../../ui/index.ts';
import { isAudioNode } from '../document/node-reading.ts';
import { Float } from '../workspace/float.tsx';
import { moveFocus, takeFocus } from '../workspace/menu-focus.ts';
import { useCanvas, useDocument, useNode, useScreen } from '../workspace/open-canvas.tsx';
import type { NodeMenu } from '../workspace/workspace.ts';
import s from './canvas-model-picker.module.css';
import { modelPriceLabel } from './model-price.ts';

const titles = { text: '文本模型', image: '图片模型', video: '视频模型' };

export function CanvasModelPicker() {
  const menu = useScreen(({ modelPicker }) => modelPicker);
  return menu && <Picker key={menu.nodeId} {...menu} />;
}

/** At the card whose model it changes. */
function Picker({ nodeId, x, y }: NodeMenu) {
  const canvas = useCanvas();
  const node = useNode(nodeId);
  const error = useDocument(({ modelsError }) => modelsError);
  const isLoading = useDocument(({ models, modelsError }) => !models && !modelsError);
  const category = !node ? 'image' : node.type === 'markdown' || isAudioNode(node) ? 'text' : node.type;
  const routes = node ? canvas.routesOf(node) : [];
  const current = node && canvas.draftOf(node).payload.model;
  const firstFocused = routes.find(({ key }) => key === current) ?? routes[0];
  const panel = useRef<HTMLElement>(null);

  useEffect(() => {
    const closeOutside = ({ target }: PointerEvent) => {
      if (!panel.current?.contains(target as Node)) canvas.screen.setState({ modelPicker: null });
    };
    window.addEventListener('pointerdown', closeOutside, { capture: true });
    return () => window.removeEventListener('pointerdown', closeOutside, { capture: true });
  }, [canvas]);

  const place = { left: Math.min(x, window.innerWidth - 312), top: Math.min(y, window.innerHeight - 320) };
  return (
    <Float
      ref={panel}
      className={s.picker}
      style={place}
      role="menu"
      aria-label={titles[category]}
      onKeyDown={moveFocus}
    >
      <h2>{titles[category]}</h2>
      {error || routes.length === 0 ? (
        <p className="hint">{error || (isLoading ? '正在加载模型…' : '该分类暂无可用模型')}</p>
      ) : (
        routes.map((route) => (
          <button
            ref={route === firstFocused ? takeFocus : undefined}
            key={route.key}
            type="button"
            role="menuitemradio"
            aria-checked={route.key === current}
            title={route.display_name}
            onClick={() => {
              void canvas.pickNodeModel(route.key);
              canvas.screen.setState({ modelPicker: null });
            }}
          >
            <Icon of={Check} size={14} />
            <span className="cut">{route.display_name ?? route.key}</span>
            <small className="num">{modelPriceLabel(route)}</small>
          </button>
        ))
      )}
    </Float>
  );
}
