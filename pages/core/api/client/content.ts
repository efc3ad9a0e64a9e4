/*
 * Sends a form for written content to the service as one body of trimmed texts.
 */
import type { Fields } from '../../base/read-first.ts';
import { copywritingErrorMessage } from '../error-texts/cloud-failure.ts';
import { type Send, whole } from './send.ts';

const textFields = [
  'content_type',
  'tone',
  'product_name',
  'category',
  'selling_points',
  'target_audience',
  'usage_scene',
  'offer',
  'avoid_terms',
  'client_request_id',
];

export const contentMethods = (send: Send) => ({
  generateContentPackage: async (form: Fields) => {
    // A missing field goes along as an empty text; fields of the form that aren't listed are left
    // out.
    const texts = textFields.map((name) => [name, String(form[name] ?? '').trim()]);
    // Any value but `douyin`, even a missing one, becomes `xiaohongshu`.
    const platform = form.platform === 'douyin' ? 'douyin' : 'xiaohongshu';
    const body = { platform, ...Object.fromEntries(texts) };
    return send.post('/client/content/generate', body, { ...whole, errorMessage: copywritingErrorMessage });
  },
});
