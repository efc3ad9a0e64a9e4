import { createStore } from 'zustand/vanilla';
import { safeUserMessage } from '../core/api/error-texts/technical-text.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../core/base/account-scope.ts';
import { desktopBridge } from '../core/base/desktop.ts';
import { looseNumberField } from '../core/base/loose-fields.ts';
import { recordOrEmpty } from '../core/base/reply-readers.ts';
import { createHotCollectorClient, hotCollectorPageApiBaseUrl } from './collector-client.ts';
import type { HotProduct } from './collector-records.ts';
import { firstView, type LibraryFilters, type LibraryView, localQuery, pageCount } from './library-view.ts';
import { hotProductLocalSortLimit } from './product-query.ts';
import { filterChoicesReader, readAllBatches, readSortedPage } from './read-products.ts';
import { collectorSafeErrorText } from './replies.ts';

export type CollectorLibrary = ReturnType<typeof createCollectorLibrary>;

export const pullFailed = '云端数据同步到本地失败';

/** What the library page knows of the collected products, and how it reads them, for one sign-in. */
export function createCollectorLibrary(accessToken: string) {
  const local = createHotCollectorClient(hotCollectorPageApiBaseUrl, accessToken, true);
  const cloud = createHotCollectorClient(hotCollectorPageApiBaseUrl, accessToken, false);
  const refreshFilterOptions = filterChoicesReader(local);
  const account = currentAccountScope();
  const view = createStore<LibraryView>(firstView);
  let latestReading = 0;
  /** What the table was last asked for: other filters may be set since. */
  let lastAsked = view.getState();

  const say = (status: string, hasFailed = false) => view.setState({ status, hasFailed });

  /** Controls rest meanwhile. A failure is told in the status line. */
  async function whileBusy<Result>(otherwise: string, work: () => Promise<Result>): Promise<Result | undefined> {
    view.setState(({ running }) => ({ running: running + 1 }));
    try {
      return await work();
    } catch (error) {
      say(collectorSafeErrorText(error, otherwise), true);
      return undefined;
    } finally {
      view.setState(({ running }) => ({ running: running - 1 }));
    }
  }

  async function pullFromCloud(filters = view.getState().filters): Promise<string> {
    let pull: LibraryView['pull'] = 'failed';
    view.setState({ pull: 'running' });
    try {
      const reply = await local.syncFromCloud(localQuery({ ...view.getState(), filters }, 1));
      if (recordOrEmpty(reply).ok !== false) pull = 'done';
      return cloudPullSummary(reply);
    } finally {
      view.setState({ pull });
    }
  }

  /**
   * Reads the table's page. The first time, what the cloud has is copied here before. `said` stays in front of what there
   * is to say about the reading. `filters` count in place of those that are set. Gives whether the table now shows what was
   * asked for.
   */
  async function loadLibrary(
    page = view.getState().page,
    said = '',
    filters?: LibraryFilters,
  ): Promise<boolean | undefined> {
    view.setState({ page });
    if (!accessToken) {
      say('请先登录Pelorin');
      return false;
    }
    view.setState({ readFailed: false });
    return whileBusy('', async () => {
      const isFirst = view.getState().pull === 'waiting';
      const pulled = isFirst ? await pullFromCloud().catch((error) => collectorSafeErrorText(error, pullFailed)) : said;
      const asked = view.getState();
      return read({ ...asked, filters: filters ?? asked.filters }, pulled);
    });
  }

  /** Without `pulled` nobody has asked for it: only news is told then, and a failure is none. */
  async function read(asked: LibraryView, pulled?: string): Promise<boolean> {
    const turn = ++latestReading;
    lastAsked = asked;
    const query = localQuery(asked, asked.page);
    try {
      const [batches, { rows, total, isCut }] = await Promise.all([
        readAllBatches(local, query),
        readSortedPage(local, query, asked.page),
      ]);
      // Sorted or turned over again meanwhile: the later reading shows what was asked for last.
      if (turn !== latestReading) return false;
      const lastPage = pageCount(total);
      if (asked.page > lastPage) {
        // What stood on the last page was deleted.
        view.setState({ page: lastPage });
        return await read({ ...asked, page: lastPage }, pulled);
      }
      const { total: known, readFailed, pull } = view.getState();
      view.setState(({ filters }) => ({
        batches,
        rows,
        total,
        readFailed: false,
        filters: { ...filters, batch: batches.find(({ id }) => id === filters.batch?.id) ?? filters.batch },
      }));
      if (pulled !== undefined || total !== known || readFailed) {
        say(readSummary(pulled ?? '', rows.length > 0, isCut), Boolean(pulled) && pull === 'failed');
      }
      void refreshFilterOptions(query).then(
        (choices) => choices && view.setState({ choices }),
        () => {},
      );
      return true;
    } catch (error) {
      if (turn !== latestReading || pulled === undefined) return false;
      const hasRows = view.getState().rows.length > 0;
      view.setState({ readFailed: true });
      say(collectorSafeErrorText(error, hasRows ? '读取爆款库失败，当前列表为上次结果' : '读取爆款库失败'), true);
      return false;
    }
  }

  async function readBridgeStatus(): Promise<void> {
    const state = await desktopBridge()
      ?.hotCollectorBridgeStatus?.()
      .catch(() => undefined);
    view.setState({ bridge: state && 'running' in state ? state : undefined });
  }

  return {
    accessToken,
    local,
    cloud,
    view,
    say,
    whileBusy,
    pullFromCloud,
    loadLibrary,
    /** Whether the account that began a piece of work is still the one that is signed in. */
    isCurrent: () => isAccountScopeCurrent(account),

    refresh(): void {
      void loadLibrary();
      void readBridgeStatus();
    },

    /** For whoever comes back: the extension may have delivered something. No control rests meanwhile. */
    async readAgain(): Promise<void> {
      if (view.getState().running === 0) await read(lastAsked);
    },

    openProduct: (openProduct: HotProduct) => view.setState({ openProduct }),
    closeProduct: () => view.setState({ openProduct: undefined }),

    /** Nothing is read until the seller asks for it. */
    setFilters(filters: Partial<LibraryFilters>): void {
      view.setState((before) => ({ filters: { ...before.filters, ...filters }, page: 1 }));
    },

    sortBy(key: string): void {
      const { sortBy, sortOrder } = view.getState();
      view.setState({ sortBy: key, sortOrder: key === sortBy && sortOrder === 'desc' ? 'asc' : 'desc' });
      void loadLibrary(1);
    },
  };
}

function readSummary(pulled: string, hasRows: boolean, isCut: boolean): string {
  if (!hasRows) return pulled ? `${pulled}；暂无本地爆款商品数据` : '暂无数据，请使用 Chrome 插件采集并同步到本机软件';
  const read = isCut ? `本地爆款库已读取，已按当前筛选前 ${hotProductLocalSortLimit} 条排序` : '本地爆款库已读取';
  return pulled ? `${pulled}；${read}` : read;
}

/** What a pull brought. */
function cloudPullSummary(reply: unknown): string {
  const { ok, message } = recordOrEmpty(reply);
  if (ok === false) return safeUserMessage(String(message ?? ''), pullFailed);
  const count = (name: string) => looseNumberField(reply, [name]);
  const inserted = count('local_inserted_count');
  const duplicates = count('local_duplicate_count');
  const skipped = count('local_skipped_count');
  if (inserted + duplicates + skipped + count('batch_count') === 0) return '云端暂无需要同步到本地的新数据';
  return `从云端同步完成：新增 ${inserted} 条，重复 ${duplicates} 条，跳过 ${skipped} 条`;
}
