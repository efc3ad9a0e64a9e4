import { Check, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { Icon } from '../../ui/index.ts';
import s from './library.module.css';
import { type PoseImage, PosePicture } from './pose-picture.tsx';

type PoseCardProps = {
  name: string;
  image: PoseImage;
  /** Its number in the list. */
  place?: number;
  /** What is to be known of it besides. */
  badge?: ReactNode;
  selected?: boolean;
  /** What a press on it is called. Without a press it only shows. */
  label?: string;
  onPress?: (() => void) | undefined;
  removeLabel?: string;
  onRemove?: (() => void) | undefined;
};

/** One pose of the library. */
export function PoseCard(props: PoseCardProps) {
  const { name, image, place, badge, selected = false, label = name, onPress, removeLabel, onRemove } = props;
  const hasPicture = Boolean(image.file || image.address);
  return (
    <li className={s.pose}>
      <PosePicture image={image} alt={hasPicture ? label : `${name}暂无预览`} selected={selected} onOpen={onPress} />
      {!hasPicture && <span className={s.missing}>暂无预览</span>}
      {selected && (
        <i className={s.tick}>
          <Icon of={Check} size={12} />
        </i>
      )}
      {onRemove && (
        <button type="button" className={s.remove} aria-label={removeLabel} title={removeLabel} onClick={onRemove}>
          <Icon of={X} size={14} />
        </button>
      )}
      <p>
        {place !== undefined && <span className="num muted">{String(place + 1).padStart(2, '0')}</span>}
        <span className="cut" title={name}>
          {name}
        </span>
      </p>
      {badge && <p className="hint">{badge}</p>}
    </li>
  );
}

/** How a card says that a press chooses it. */
export const choiceLabel = (name: string, selectedKeys: readonly string[], key: string): string => {
  const order = selectedKeys.indexOf(key) + 1;
  return order > 0 ? `${name}，第 ${order} 个已选姿势` : `${name}，选择姿势`;
};
