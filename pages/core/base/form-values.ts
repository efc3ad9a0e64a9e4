export type FormParams = Record<string, string>;

export interface FormValues {
  params: FormParams;
  /** The texts of all prompt fields, with a blank line between them. */
  prompt: string;
  /** Values that an applied template locked. */
  locked: FormParams;
}

/** A field marked `data-secret`, and password and file fields, never enter a draft and are never filled from one. */
export function isSecretField(field: Element): boolean {
  const secretType = field instanceof HTMLInputElement && (field.type === 'password' || field.type === 'file');
  return secretType || (field instanceof HTMLElement && field.dataset.secret === 'true');
}

export function readFormValue(form: HTMLFormElement | null | undefined, name: string): string {
  const value = form ? new FormData(form).get(name) : null;
  return typeof value === 'string' ? value : '';
}

export function formValues(form: HTMLFormElement): FormValues {
  const secretNames = new Set([...form.elements].filter(isSecretField).map((field) => field.getAttribute('name')));
  const params: FormParams = {};
  const prompts: string[] = [];
  for (const [name, value] of new FormData(form)) {
    if (typeof value !== 'string' || secretNames.has(name)) continue;
    params[name] = value;
    if (name.startsWith('prompt_') && value.trim()) prompts.push(value.trim());
  }
  // A form has no locked values of its own: they come from an applied template, through the draft.
  return { params, prompt: prompts.join('\n\n'), locked: {} };
}

/** The value of the first field whose name contains the word; the names carry a position before the Chinese label. */
export function paramValue(params: FormParams, word: string, fallback = ''): string {
  const name = Object.keys(params).find((candidate) => candidate.includes(word));
  return (name !== undefined && params[name]?.trim()) || fallback;
}

export function compactText(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

export function detailPromptModeFromParams(params: FormParams): 'manual' | 'auto' {
  return paramValue(params, '生成方式', 'AI全自动匹配').includes('自由') ? 'manual' : 'auto';
}

export function productPromptModeFromParams(params: FormParams): 'auto' | 'combined' | 'separate' {
  const mode = paramValue(params, '提示词模式', '分开控制');
  if (mode.includes('AI') || mode.includes('智能')) return 'auto';
  return mode.includes('综合') ? 'combined' : 'separate';
}
