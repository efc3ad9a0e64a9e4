import { Image } from 'lucide-react';
import { useState } from 'react';
import { Icon, Picture } from '../ui/index.ts';
import type { HotProduct } from './collector-records.ts';
import { httpUrlOrEmpty } from './product-texts.ts';

type ProductPictureProps = { product: HotProduct; className?: string | undefined; fill?: boolean };

/** Shops take pictures away after a while: then the sign for one stands there. */
export function ProductPicture({ product, className, fill = false }: ProductPictureProps) {
  const [broken, setBroken] = useState('');
  const address = httpUrlOrEmpty(product.imageUrl);
  const name = product.title || '商品图';
  return (
    <Picture alt={name} className={className} fill={fill}>
      {address && address !== broken ? (
        // The shop's server isn't told who looks at its picture.
        <img
          src={address}
          alt={name}
          referrerPolicy="no-referrer"
          loading="lazy"
          decoding="async"
          draggable={false}
          onError={() => setBroken(address)}
        />
      ) : (
        <span>
          <Icon of={Image} size={16} />
        </span>
      )}
    </Picture>
  );
}
