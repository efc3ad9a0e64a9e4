/*
 * Lists the garments with a preview, a place number, a count field and a remove button each. The
 * rows keep no counts themselves: `Count` checks what is typed and reports a whole number from 0
 * to 100 under the garment's id, and the new count comes back through `quantities`.
 */
import { X } from 'lucide-react';
import { memo, useRef } from 'react';
import { smallPreviewAddress } from '../../../bridge/small-previews.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import { tabPastBin } from '../../forms/tab-past-bin.ts';
import { IconButton, NumberField, Picture, SeriesName } from '../../ui/index.ts';
import s from './garment-rows.module.css';
import type { Material } from './materials.ts';

/**
 * `memo` compares these props by identity, so a caller that makes new lists or callbacks with
 * every rendering has all rows drawn again.
 */
type GarmentRowsProps = {
  /** What the page calls them. */
  noun: string;
  /**
   * Their order gives the place shown, the first being 01. Ids must be unique, as they key both
   * the rows and the quantities.
   */
  garments: readonly Material[];
  /**
   * By garment id; one without an entry shows 0.
   */
  quantities: Readonly<Record<string, number>>;
  disabled: boolean;
  onQuantity: (id: string, count: number) => void;
  onRemove: (id: string) => void;
};

/** The pieces of clothing, and how many pictures each gets. What is typed elsewhere leaves the rows alone. */
export const GarmentRows = memo(function GarmentRows({
  noun,
  garments,
  quantities,
  disabled,
  onQuantity,
  onRemove,
}: GarmentRowsProps) {
  return (
    <ol className={s.rows} aria-label="服装图片与生成数量" onKeyDown={tabPastBin}>
      {garments.map(({ id, name, asset }, place) => (
        <li key={id}>
          <Picture
            className={s.picture}
            fill
            src={smallPreviewAddress(asset.thumbnailUrl)}
            alt={`${noun} ${place + 1}：${name}`}
          />
          <span className="num muted">{String(place + 1).padStart(2, '0')}</span>
          {/* The number before the extension. */}
          <SeriesName ending={7}>{name}</SeriesName>
          <Count
            name={`${name} 的生成数量`}
            disabled={disabled}
            count={quantities[id] ?? 0}
            onChange={(count) => onQuantity(id, count)}
          />
          <IconButton
            size="xs"
            icon={X}
            label={`移除${noun} ${name}`}
            disabled={disabled}
            onClick={() => onRemove(id)}
          />
        </li>
      ))}
    </ol>
  );
});

type CountProps = { name: string; disabled: boolean; count: number; onChange: (count: number) => void };

/** Whoever types what can't be keeps the number that stood there before. */
function Count({ name, disabled, count, onChange }: CountProps) {
  // A ref, since remembering the number needs no new rendering. It can't simply follow `count`,
  // which changes with every accepted keystroke.
  const before = useRef(count);
  return (
    <NumberField
      optional
      allowOutOfRange
      aria-label={name}
      unit="张"
      min={0}
      max={100}
      disabled={disabled}
      value={count}
      onFocus={() => {
        // Taken once on entering the field, so it's the number from before any typing there.
        before.current = count;
      }}
      onChange={(typed) => {
        // An emptied field gives no number and counts as 0.
        const next = typed ?? 0;
        // With 4 at focus, typing 150 reports 1, then 15, then 4 again, as 150 is above the limit.
        onChange(isWholeNumber(next, 0, 100) ? next : before.current);
      }}
    />
  );
}
