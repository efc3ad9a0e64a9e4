import { newestOnly } from '../../core/base/newest-only.ts';
import type { PoseBase } from './pose-base.ts';

/** One next page at a time, of whatever list the seller asks. */
export function createPaging({ view }: PoseBase) {
  const begin = newestOnly();
  return {
    async during(load: () => Promise<void>): Promise<void> {
      if (view.getState().isPaging) return;
      const isNewest = begin();
      view.setState({ isPaging: true });
      await load();
      if (isNewest()) view.setState({ isPaging: false });
    },
    /** Another list takes the place of the one that is being read. */
    release(): void {
      begin();
      view.setState({ isPaging: false });
    },
  };
}

export type Paging = ReturnType<typeof createPaging>;
