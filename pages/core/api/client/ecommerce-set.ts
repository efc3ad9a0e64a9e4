/*
 * Sends the e-commerce set form in two stages, analysis and generation, each with a body builder
 * and a task route of its own. The builders run inside `async` methods, so a form they throw on
 * reaches the caller as a rejection and nothing is posted.
 */
import type { Fields } from '../../base/read-first.ts';
import { buildEcommerceSetAnalyzeBody } from '../../contracts/ecommerce-set/analyze-body.ts';
import { buildEcommerceSetGenerateBody } from '../../contracts/ecommerce-set/generate-body.ts';
import { path } from './path.ts';
import { type Send, whole } from './send.ts';

export const ecommerceSetMethods = (send: Send) => ({
  getEcommerceSetCapabilities: () => send.get('/client/ecommerce-set/capabilities', whole),
  analyzeEcommerceSet: async (form: Fields) =>
    send.post('/client/ecommerce-set/analyze', buildEcommerceSetAnalyzeBody(form), whole),
  generateEcommerceSet: async (form: Fields) =>
    send.post('/client/ecommerce-set/generate', buildEcommerceSetGenerateBody(form), whole),
  getEcommerceSetAnalysisTask: async (id: string) => send.get(ecommerceSetTaskPath('analysis', id), whole),
  getEcommerceSetTask: async (id: string) => send.get(ecommerceSetTaskPath('generation', id), whole),
});

/**
 * Keeps the two task addresses apart: id `t1` gives `/client/ecommerce-set/analysis/tasks/t1` for
 * an analysis, but `/client/ecommerce-set/tasks/t1` for a generation, with no segment naming the
 * kind.
 */
export function ecommerceSetTaskPath(kind: 'analysis' | 'generation', id: string): string {
  return kind === 'analysis'
    ? path`/client/ecommerce-set/analysis/tasks/${id}`
    : path`/client/ecommerce-set/tasks/${id}`;
}
