/*
 * Translates a template's payload into the field names that the forms use. Normalizing comes
 * first: it lifts compact and older names to the current ones and sets the mode that makes the
 * form show those prompts. Expanding then copies the texts to the remaining aliases, filling blank
 * names only, so a long and a short version that differ both survive. Both work on copies and
 * leave the payload they are given unchanged.
 */
import type { FormParams } from '../../core/base/form-values.ts';
import { promptFieldBaseName } from '../../core/base/prompt-fields.ts';
import { firstNonEmptyField } from '../../core/base/reply-readers.ts';
import { isPromptLikeField } from '../prompts/filled-prompts.ts';
import {
  combinedPromptFields,
  schemePromptFieldName,
  templateCombinedPromptField,
  templateEditableNoteFields,
} from './template-payload.ts';

/** Older clients and the service name the fields of a payload in other ways than the current forms do. */

const promptModeField = 'param_product_prompt_mode_提示词模式';
const detailModeField = 'param_detail_mode_生成方式';
const detailPromptFields = Array.from({ length: 9 }, (_, index) => `详情页方案${index + 1}提示词`);

/**
 * A missing field counts as blank, thanks to the default.
 */
const isBlank = (value = '') => value.trim() === '';

/** The payload in the names of the page's current form. */
export function normalizeTemplatePayloadForForm(page: string, payload: FormParams): FormParams {
  const fields = { ...payload };
  // The check reads `fields`, which grows during the loop: of two names with the same base, the
  // first text stays. A lone `prompt_主图方案2提示词_mini` thus also fills `prompt_主图方案2提示词`.
  for (const [name, value] of Object.entries(payload)) {
    if (!isBlank(value) && isBlank(fields[promptFieldBaseName(name)])) fields[promptFieldBaseName(name)] = value;
  }
  const plainPrompt = firstNonEmptyField(payload, ['prompt', 'user_requirements', 'userRequirements']);
  const hasPrompt = Object.entries(fields).some(([name, value]) => name.startsWith('prompt_') && !isBlank(value));
  // A plain prompt is a last resort: one filled `prompt_` field is enough to keep it out.
  if (plainPrompt && !hasPrompt) {
    fields[page === 'product' ? templateCombinedPromptField : 'prompt_模板提示词'] = plainPrompt;
  }

  // Comes after the plain prompt, which may just have become the combined one: `{ prompt: '极简' }`
  // on the product page ends in the mode 综合填写.
  if (page === 'product') nameProductPrompts(fields);
  if (page === 'detail') nameDetailPrompts(fields);

  // Goes over the payload, not `fields`, so names added by the steps above don't get a prefix
  // here.
  for (const [name, value] of Object.entries(payload)) {
    const isSetting = /^(?:prompt|param|template)_/.test(name);
    if (!isSetting && !isBlank(value) && isPromptLikeField(name)) fields[`prompt_${name}`] = value;
  }
  return fields;
}

function nameProductPrompts(fields: FormParams): void {
  const hasCombined = copyFirst(fields, combinedPromptFields, [templateCombinedPromptField]);
  // The bare note leads, and a compact copy counts only after its full form. Note and prompt field
  // both receive the text found.
  const schemes = templateEditableNoteFields.map((note, index) => {
    const prompt = schemePromptFieldName(index + 1);
    return copyFirst(fields, [note, `prompt_${note}`, `prompt_${note}_mini`, prompt, `${prompt}_mini`], [note, prompt]);
  });
  // A combined prompt sets its mode even over a stored one; scheme texts set theirs only where
  // none is stored.
  if (hasCombined) fields[promptModeField] = '综合填写';
  else if (schemes.includes(true) && isBlank(fields[promptModeField])) fields[promptModeField] = '分开控制';
}

function nameDetailPrompts(fields: FormParams): void {
  // The compact name is a source but no target, so a short text of its own isn't overwritten by
  // the long one.
  const schemes = detailPromptFields.map((name) =>
    copyFirst(fields, [name, `prompt_${name}`, `prompt_${name}_mini`], [name, `prompt_${name}`]),
  );
  if (schemes.includes(true) && isBlank(fields[detailModeField])) fields[detailModeField] = '自由填写提示词';
}

/** Writes the first value among the sources to all targets; false when there is none. */
function copyFirst(fields: FormParams, sources: readonly string[], targets: readonly string[]): boolean {
  const value = firstNonEmptyField(fields, sources);
  if (value) for (const target of targets) fields[target] = value;
  return value !== '';
}

/** Also under every other name that a form may use for the same text. Names that have a text keep it. */
export function expandTemplatePayloadAliases(page: string, payload: FormParams): FormParams {
  const normalized = normalizeTemplatePayloadForForm(page, payload);
  const fields = { ...normalized };
  const fill = (names: readonly string[], value: string) => {
    for (const name of names) if (value && isBlank(fields[name])) fields[name] = value;
  };
  // Reads the normalized fields and writes to the copy, so an alias filled here isn't expanded in
  // its turn.
  for (const [name, value] of Object.entries(normalized)) {
    if (isBlank(value)) continue;
    const baseName = promptFieldBaseName(name);
    if (name.startsWith('prompt_')) fill([baseName, `${baseName}_mini`], value);
    else if (isPromptLikeField(name)) fill([`prompt_${name}`, `prompt_${name}_mini`], value);
  }
  // The first name with a text supplies the blank ones of its group. With 长 under the prefixed
  // name and 短 under the compact one, the bare name gets 长 and 短 stays.
  for (const names of sameTexts[page] ?? []) fill(names, firstNonEmptyField(fields, names));
  return fields;
}

/** Names that stand for one text, the leading one first. */
const sameTexts: Partial<Record<string, string[][]>> = {
  product: [
    [templateCombinedPromptField, `${templateCombinedPromptField}_mini`],
    ...templateEditableNoteFields.map((note, index) => {
      // Schemes count from 1: index 1 gives the field of 方案2.
      const prompt = schemePromptFieldName(index + 1);
      return [note, prompt, `${prompt}_mini`];
    }),
  ],
  detail: detailPromptFields.map((name) => [name, `prompt_${name}`, `prompt_${name}_mini`]),
};
