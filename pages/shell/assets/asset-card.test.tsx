/*
 * Renders one card and follows its picture through showing, failing and showing again; between the
 * first and last render only lastUsedAt differs, which AssetCard uses as the key of the picture.
 */
import { expect, test } from 'vitest';
import type { LocalAssetItem } from '../../../bridge/assets.ts';
import { localAssetFromBridge } from '../../forms/assets/library-asset.ts';
import { box, render } from '../../ui/render.fixture.ts';
import { AssetCard } from './asset-card.tsx';

test('a picture whose file was gone shows again once it is imported anew', async () => {
  const entry = { id: 'a', name: '鞋', kind: 'image', previewUrl: '/service/samples/shoe-white.jpg' } as LocalAssetItem;
  const show = (lastUsedAt: string) =>
    render(<AssetCard asset={localAssetFromBridge({ ...entry, lastUsedAt })} onRemove={() => {}} />);
  const image = () => box.querySelector('img');
  show('2026-01-01');
  await expect.poll(image).not.toBeNull();
  // A synthetic error event stands for the failed load, so the img must give way to the icon.
  image()?.dispatchEvent(new Event('error'));
  await expect.poll(image).toBeNull();
  show('2026-01-02');
  await expect.poll(image).not.toBeNull();
});
