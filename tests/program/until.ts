import { vi } from 'vitest';

/** Resolves once it holds. Looks often: a program that is to die then may be in that state for a moment only. */
export const until = (holds: () => unknown) => vi.waitUntil(holds, { interval: 5, timeout: 200_000 });
