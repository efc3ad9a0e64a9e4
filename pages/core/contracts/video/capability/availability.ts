/*
 * Reads from a model entry whether it can be used, what a second costs and whether it takes a
 * video. Missing facts don't block a model, while price and video input stay undefined when
 * unclear.
 */
import { isRecord } from '../../../base/read-first.ts';
import { firstPresent, readNumber } from './read-record.ts';

/**
 * Matches anywhere in a text, so 'Service Offline' counts too.
 */
const unavailableWords = /disabled|unavailable|closed|offline|suspended|expired|未开放|不可用|not[_-]?configured/i;

/** Whether one of the state texts says that the model can't be used now. */
export function statesUnavailable(capability: unknown): boolean {
  return (
    isRecord(capability) &&
    [capability.availability_status, capability.availabilityStatus, capability.status].some(
      (text) => typeof text === 'string' && unavailableWords.test(text),
    )
  );
}

/**
 * Only a literal false closes a model; null or 'no' leaves it open.
 */
export function isCapabilityUsable(capability: unknown): boolean {
  return (
    isRecord(capability) &&
    capability.enabled !== false &&
    capability.available !== false &&
    !statesUnavailable(capability)
  );
}

const priceKeys = ['points_per_second', 'pointsPerSecond'];

export function capabilityPointsPerSecond(capability: unknown): number | undefined {
  if (!isRecord(capability)) return undefined;
  // The first value present decides: 'abc' gives undefined even if the other spelling holds 3.
  const points = readNumber(firstPresent(capability, priceKeys, capability.limits));
  return Number.isFinite(points) && points >= 0 ? points : undefined;
}

const yesWords = ['true', '1', 'yes', 'enabled', 'supported'];
const noWords = ['false', '0', 'no', 'disabled', 'unsupported'];
const videoInputKeys = ['supports_video_input', 'supportsVideoInput'];

/** Nothing when the record doesn't say. */
export function capabilitySupportsVideoInput(capability: unknown): boolean | undefined {
  if (!isRecord(capability)) return undefined;
  const flag = firstPresent(capability, videoInputKeys, capability.limits);
  // Turning the flag into text lets true, 1 and 'Yes' share one list; a missing flag becomes
  // 'undefined', which is in neither.
  const word = String(flag).trim().toLowerCase();
  if (yesWords.includes(word)) return true;
  return noWords.includes(word) ? false : undefined;
}
