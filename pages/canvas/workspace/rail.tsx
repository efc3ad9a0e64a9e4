/*
 * Draws the column of tool buttons at the side of the canvas. What is active is read from the
 * screen store, and a press writes back to that store or calls the canvas, so the buttons hold no
 * state of their own. The insert button also has to deal with a link that was dropped and still
 * waits for its card.
 */
import {
  CircleQuestionMark,
  Clapperboard,
  Hand,
  History,
  Layers,
  type LucideIcon,
  MousePointer2,
  Plus,
} from 'lucide-react';
import { Icon, type IconSize } from '../../ui/index.ts';
import { togglePanel } from '../panels/toggle-panel.ts';
import { Float } from './float.tsx';
import { useCanvas, useScreen } from './open-canvas.tsx';
import s from './rail.module.css';

/**
 * The name is both the React key and what togglePanel gets; the other fields go to the button as
 * props. The literal types of `as const` keep each name exact.
 */
const panels = [
  { name: 'edit', icon: Clapperboard, label: '剪辑' },
  { name: 'template', icon: Layers, label: '模版' },
  { name: 'history', icon: History, label: '历史' },
] as const;

export function Rail() {
  const canvas = useCanvas();
  const tool = useScreen((state) => state.tool);
  const panel = useScreen((state) => state.panel);
  const isInserting = useScreen(({ insertMenuOpen }) => insertMenuOpen);

  // A waiting drop is cleared instead of flipping the flag: dropPendingLink empties the link store
  // and closes the menu too, while flipping alone would leave the drop behind.
  function toggleInsertMenu(): void {
    if (canvas.link.getState().drop) canvas.dropPendingLink();
    else canvas.screen.setState({ insertMenuOpen: !isInserting });
  }

  return (
    <Float className={s.rail} aria-label="画布工具">
      <RailButton icon={Plus} size={20} label="添加节点" active={isInserting} onClick={toggleInsertMenu} />
      <hr />
      <RailButton
        icon={MousePointer2}
        label="鼠标工具"
        active={tool === 'select'}
        onClick={() => canvas.screen.setState({ tool: 'select' })}
      />
      <RailButton
        icon={Hand}
        label="抓手工具"
        active={tool === 'pan'}
        onClick={() => canvas.screen.setState({ tool: 'pan' })}
      />
      {panels.map(({ name, ...button }) => (
        <RailButton key={name} {...button} named active={panel === name} onClick={() => togglePanel(canvas, name)} />
      ))}
      <hr />
      <RailButton icon={CircleQuestionMark} label="帮助" named disabled />
    </Float>
  );
}

interface RailButtonProps {
  icon: LucideIcon;
  size?: IconSize;
  label: string;
  /** Shows its label under the icon. */
  named?: boolean;
  active?: boolean;
  disabled?: boolean;
  onClick?: () => void;
}

/**
 * The label is drawn only for named buttons, so aria-label and title carry it for the plain ones.
 * Without `active`, aria-pressed is left out, and the button isn't announced as a toggle.
 */
function RailButton({ icon, size = 16, label, named, active, disabled, onClick }: RailButtonProps) {
  return (
    <button
      type="button"
      className={named ? s.named : s.plain}
      aria-label={label}
      title={label}
      aria-pressed={active}
      disabled={disabled}
      onClick={onClick}
    >
      <Icon of={icon} size={size} />
      {named && label}
    </button>
  );
}
