import type { Fields } from '../../base/read-first.ts';
import { finiteNumberOr } from '../../base/reply-readers.ts';
import { withoutKeys } from '../walk-request.ts';

/**
 * Forms name their parameters in Chinese, with more words around them. The first key that contains the word decides,
 * even when its value is no text.
 */
export function paramTextContaining(parameters: Fields, word: string): string {
  const entry = Object.entries(parameters).find(([key]) => key.includes(word));
  return typeof entry?.[1] === 'string' ? entry[1].trim() : '';
}

export function numberField(record: Fields, key: string): number {
  return finiteNumberOr(record[key], 0);
}

/**
 * Removes the line with market and language of the copy that the program writes for buyer shows: pictures are made for
 * both alike. What a seller says of his market and language in words of his own stays.
 */
export function stripMarketLanguageLine(prompt: unknown): string {
  return String(prompt ?? '')
    .trim()
    .replace(/\r?\n?面向(?:跨境电商，文案语言：English|国内电商，文案语言：中文)。/g, '');
}

/** Parameters of a request whose images the service returns one by one. */
export function directMultiOutputParams(parameters: Fields, ratio: string): Fields {
  return {
    ...withoutKeys(parameters, [
      'count',
      'output_count',
      'direct_output_count',
      'display_output_count',
      'legacy_output_count',
      'estimated_points_per_image',
      'estimated_total_points',
      'expected_return_size',
    ]),
    task_type: 'multi_image',
    mode: 'multi_image',
    client_result_flow: 'direct_multi_output',
    aspect_ratio: ratio,
  };
}
