import { smallPreviewAddress } from '../../../bridge/small-previews.ts';
import { PictureDropTarget } from '../../forms/images/picture-drop-target.tsx';
import { Strip, Thumb } from '../../ui/index.ts';
import s from './model-strip.module.css';
import type { OutfitMaterial } from './outfit-form.ts';

type ModelStripProps = {
  models: readonly OutfitMaterial[];
  disabled: boolean;
  /** Asks where the next ones come from. */
  onAdd: () => void;
  onFiles: (files: File[]) => void;
  /** Takes what the seller is told about files that are left out. */
  onNotice: (notice: string) => void;
  onRemove: (id: string) => void;
};

/** The models by their numbers, with the way to add some at their end. */
export function ModelStrip({ models, disabled, onAdd, onFiles, onNotice, onRemove }: ModelStripProps) {
  const target = { title: '添加模特图片', disabled, onPress: onAdd, onFiles, onNotice };
  if (models.length === 0) return <PictureDropTarget {...target} hint="本地上传 / 资产库" />;
  return (
    <div className={s.models}>
      <Strip>
        {models.map(({ id, name, asset }, place) => (
          <Thumb
            key={id}
            src={smallPreviewAddress(asset.thumbnailUrl)}
            label={String(place + 1).padStart(2, '0')}
            action={`模特 ${place + 1}：${name}`}
            hint={name}
            onRemove={disabled ? undefined : () => onRemove(id)}
            removeLabel={`移除模特 ${name}`}
          />
        ))}
        <PictureDropTarget {...target} tile />
      </Strip>
    </div>
  );
}
