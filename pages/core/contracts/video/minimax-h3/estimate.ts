import { decimalText } from '../../decimal-points.ts';
import { h3Durations } from '../../generation-v2/choices.ts';
import { h3PointsPerSecond, isMinimaxH3Capability } from './capability.ts';

/** What a video will probably cost; the service's quote decides. */
export function h3EstimatedPoints(capability: unknown, duration: number): number | null {
  if (!isMinimaxH3Capability(capability) || !h3Durations.includes(duration)) return null;
  const perSecond = h3PointsPerSecond(capability);
  // 1.1 × 6 is 6.6000000000000005 in binary fractions.
  return perSecond === null ? null : Number((perSecond * duration).toPrecision(12));
}

export function videoEstimateText(capability: unknown, duration: number): string {
  const points = h3EstimatedPoints(capability, duration);
  return points === null
    ? '暂不可估算，最终消耗以服务端确认为准'
    : `预计消耗 ${decimalText(points)} 点，最终消耗以服务端确认为准`;
}
