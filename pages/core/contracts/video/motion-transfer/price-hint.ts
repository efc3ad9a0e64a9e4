import { decimalPointsProduct } from '../../decimal-points.ts';
import { capabilityPointsPerSecond } from '../capability/availability.ts';

const imagesFree = '参考图不额外扣点（图片免费）';

/** What the motion video will cost, or the price of a second while its length isn't known. */
export function videoPriceHint(capability: unknown, seconds: number | null | undefined): string {
  const perSecond = capabilityPointsPerSecond(capability);
  if (perSecond === undefined) return `扣点以服务端确认为准 · ${imagesFree}`;
  const total = seconds && seconds > 0 ? decimalPointsProduct(perSecond, seconds) : undefined;
  return total === undefined
    ? `${decimalPointsProduct(perSecond, 1)} 点/秒 · ${imagesFree}`
    : `预计消耗 ${total} 点 · ${imagesFree}`;
}
