import { type Fields, isRecord } from '../../../base/read-first.ts';
import { allowedKeys, isPresent } from '../../record.ts';
import { refuseUnless } from '../../refuse-unless.ts';
import { isWholeNumber } from '../../whole-number.ts';

/** How a picture of several tiles is laid out and cut apart. */
const metadataKeys: readonly string[] = [
  'client_result_flow',
  'display_output_count',
  'slice_cols',
  'slice_rows',
  'tile_ratio',
  'tile_aspect_ratio',
];

/** Keys that belong to one image workflow each. */
export const imageWorkflowKeys: readonly string[] = [
  'reference_roles',
  'user_requirements',
  'sku_quantity',
  'template_id',
  'reference_mode',
  'product_image_ref',
  'reference_image_refs',
  'selling_points',
  'analysis_id',
  'input_mode',
  'assets',
  'mode',
  'items',
  'format',
];

/** A number, or a text of digits, within its limits. */
export function integer(value: unknown, minimum: number, maximum: number, label: string): number {
  const number = typeof value === 'string' && /^\d+$/.test(value) ? Number(value) : value;
  refuseUnless(isWholeNumber(number, minimum, maximum), `${label}必须为 ${minimum}–${maximum} 的整数`);
  return number;
}

export function isChoice<Choice>(value: unknown, choices: readonly Choice[]): value is Choice {
  return choices.some((choice) => choice === value);
}

/** What a quote is known by when its request is submitted. */
export function isQuoteFingerprint(value: unknown): value is string {
  return typeof value === 'string' && /^[0-9a-f]{64}$/.test(value);
}

export function workflowText(value: unknown, label: string, required: boolean): string {
  const text = value ?? (required ? undefined : '');
  const accepted = typeof text === 'string' && (!required || text.trim() !== '');
  refuseUnless(accepted, `${label}必须为${required ? '非空' : ''}字符串`);
  return text.trim();
}

/** The layout of a picture's tiles, copied in the order received; nothing when there is none. */
export function imageMetadata(value: unknown): Record<string, string | number> | undefined {
  if (value === undefined || value === null) return undefined;
  refuseUnless(isRecord(value), '图片工作流参数格式不正确');
  allowedKeys(value, metadataKeys);
  const present = Object.entries(value).filter(([key]) => isPresent(value, key));
  const entries = present.map(([key, entry]): [string, string | number] => {
    refuseUnless(typeof entry === 'string' || typeof entry === 'number', '图片工作流参数必须是字符串或数字');
    refuseUnless(typeof entry === 'string' || Number.isFinite(entry), '图片工作流数字参数无效');
    return [key, entry];
  });
  return Object.fromEntries(entries);
}

/** A tile's ratio may be left out, but not left blank. */
export function checkTileRatios(params: Fields, label: string): void {
  for (const key of ['tile_ratio', 'tile_aspect_ratio']) {
    if (isPresent(params, key)) workflowText(params[key], label, true);
  }
}
