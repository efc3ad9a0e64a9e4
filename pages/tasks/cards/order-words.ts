import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { readablePrompt } from '../../forms/composer/composer-image.ts';

/** Here the seller writes the prompt. Elsewhere the program does, and it would tell no card from another. */
const pages = ['multi_image', 'video', 'motion_transfer'];

/** What tells a task from the others of its page: its first photo, the film that moves it and its prompt, as far as known. */
export function orderWords({ page = '', details, regenerateRequest }: StoredGenerationTask): string[] {
  if (!pages.includes(page)) return [];
  // Until its photos are uploaded, there is no request.
  const { prompt = details?.prompt ?? '' } = regenerateRequest?.payload ?? {};
  return [details?.photo ?? '', details?.movement ?? '', readablePrompt(String(prompt)).trim()].filter(Boolean);
}
