import { path } from './path.ts';
import { type Send, whole } from './send.ts';

export const ecommerceSetMethods = (send: Send) => ({
  getEcommerceSetCapabilities: () => send.get('/client/ecommerce-set/capabilities', whole),
  getEcommerceSetAnalysisTask: async (id: string) => send.get(ecommerceSetTaskPath('analysis', id), whole),
  getEcommerceSetTask: async (id: string) => send.get(ecommerceSetTaskPath('generation', id), whole),
});

export function ecommerceSetTaskPath(kind: 'analysis' | 'generation', id: string): string {
  return kind === 'analysis'
    ? path`/client/ecommerce-set/analysis/tasks/${id}`
    : path`/client/ecommerce-set/tasks/${id}`;
}
