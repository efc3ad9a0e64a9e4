import type { Fields } from '../../base/read-first.ts';
import { scalarText } from '../../base/reply-readers.ts';
import { type ImageModelSelection, validateImageModelSelection } from '../../contracts/image-models/selection.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { numberField, paramTextContaining } from '../../contracts/request-rules/parameters.ts';

/** Pages leave a field out or empty when they have nothing to say. Blanks are something. */
export function isGiven(value: unknown): boolean {
  return value !== undefined && value !== null && value !== '';
}

export function firstGiven(...values: unknown[]): unknown {
  return values.find(isGiven);
}

/** The named fields of a request that are given, in the order of the names. */
export function givenFields(request: Fields, names: readonly string[]): Fields {
  return Object.fromEntries(names.filter((name) => isGiven(request[name])).map((name) => [name, request[name]]));
}

export function textOf(value: unknown): string {
  return String(value ?? '');
}

/** Two names for one field must not say different things. */
export function agree(one: unknown, other: unknown): boolean {
  return !isGiven(one) || !isGiven(other) || one === other;
}

export function requirementsOf(request: Fields): string {
  return textOf(firstGiven(request.user_requirements, request.userRequirements));
}

export function promptOf(request: Fields): string {
  return textOf(firstGiven(request.prompt, requirementsOf(request)));
}

export function outputCountOf(request: Fields): number {
  return Math.max(1, numberField(request, 'output_count'));
}

/** The parameter under the first of the words that finds a text. */
export function paramText(parameters: Fields, ...words: string[]): string {
  return words.map((word) => paramTextContaining(parameters, word)).find(Boolean) ?? '';
}

export function productHint(parameters: Fields): string {
  return paramText(parameters, '商品名称', '商品类型', 'product_name', 'product_type');
}

export function assertRequestId(id: unknown): void {
  refuseUnless(scalarText(id) !== '' && scalarText(id) === id, '图片请求编号不能为空');
}

/** What the model makes of the choice, or the customer's sentence why it doesn't. */
export function offeredSelection(model: string, ratio: unknown, resolution: unknown): ImageModelSelection {
  const selection = validateImageModelSelection(model, { ratio, resolution });
  if (!selection.ok) throw new Error(selection.error);
  return selection;
}
