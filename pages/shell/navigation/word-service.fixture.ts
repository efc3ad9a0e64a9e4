/*
 * Gives tests a seller's text and a service object with fixed replies. The calls that write or
 * answer pass their body to `take`, so a test can check what would be sent, while the option,
 * history, task and JSON calls report nothing.
 */
import type { Fields } from '../../core/base/read-first.ts';
import { buildEcommerceSetAnalyzeBody } from '../../core/contracts/ecommerce-set/analyze-body.ts';

/** What a seller asks for, with all that a program may take for something else. */
export const sellerWords = `面向美国市场，文案语言：English，标题 "SLOW MORNINGS"，木桌，晨光
满 ¥1,299 减 20
5 折起；尺寸：40x60cm，高宽比例 3:4，蜂蜜与水按1:1冲泡`;

/** What writes for the seller, or answers him. `take` gets the bodies. */
export function wordService(take: (body: Fields) => void) {
  // Binds a fixed reply to a method; `take` has run by the time the caller holds the promise.
  const answer =
    (reply: Fields) =>
    async (body: Fields): Promise<Fields> => {
      take(body);
      return reply;
    };
  const conversation = { id: 'c1', context: {} };
  return {
    getDigitalHumanOptions: async () => ({
      voice_list: [
        { id: 'v1', name: '少女音色' },
        { id: 'v2', name: '播报男声' },
      ],
    }),
    listDigitalHumanHistory: async () => ({}),
    listDigitalHumanTtsTasks: async () => ({}),
    generateDigitalHumanScript: answer({ script: '开场' }),
    rewriteDigitalHumanScript: answer({ script: '开场' }),
    generateVideoScript: answer({ scripts: [{ content: '开场' }] }),

    // Gives one item per requested image, numbered from 1: an `image_count` of '3' gives 1, 2 and
    // 3, and a missing one gives no items.
    async analyzeEcommerceSet(form: Fields) {
      take(buildEcommerceSetAnalyzeBody(form));
      const places = Array.from({ length: Number(form.image_count) }, (_, place) => place + 1);
      const items = places.map((index) => ({ index, prompt: `第 ${index} 屏，放在窗边` }));
      return { status: 'completed', data: { analysis_id: 'a1', items } };
    },

    // A path with a query is answered as a list, another as a single conversation.
    async agentRuntimeJson(path: string) {
      if (path.endsWith('/skills')) return { ready: true };
      return path.includes('?') ? { items: [conversation] } : conversation;
    },
    async agentRuntimeStream(_path: string, { body = {} }: { body?: Fields }) {
      take(body);
      return new Response('');
    },
  };
}
