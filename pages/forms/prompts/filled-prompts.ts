import { compactText, type FormParams } from '../../core/base/form-values.ts';
import { promptFieldBaseName } from '../../core/base/prompt-fields.ts';

/** Fields that hold a prompt or a note to one, under the names of this and older clients. The prompt mode is a setting. */
export function isPromptLikeField(name: string): boolean {
  return name.startsWith('prompt_') || /提示词(?!模式)|补充要求/.test(name);
}

export interface FilledPrompt {
  name: string;
  value: string;
}

/** In Chinese order and each once: a compact copy counts only where the prompt itself is blank. */
export function filledPrompts(fields: FormParams, isWanted: (name: string) => boolean): FilledPrompt[] {
  const { compare } = new Intl.Collator('zh-Hans-CN');
  const prompts = Object.entries(fields)
    .map(([name, value]) => ({ name, baseName: promptFieldBaseName(name), value: compactText(value) }))
    .filter(({ name, value }) => value && isWanted(name))
    .sort((one, other) => compare(one.baseName, other.baseName) || compare(one.name, other.name));
  const byBaseName = new Map<string, FilledPrompt>();
  for (const { name, baseName, value } of prompts) {
    if (name === baseName || !byBaseName.has(baseName)) byBaseName.set(baseName, { name, value });
  }
  return [...byBaseName.values()];
}
