import { safeUserMessage } from '../core/api/error-texts/technical-text.ts';
import { desktopBridge } from '../core/base/desktop.ts';
import { hostErrorMessage } from '../core/base/error-message.ts';
import { localTimeText } from '../core/base/local-time.ts';
import { looseField, looseNumberField } from '../core/base/loose-fields.ts';
import { collectorReplyData } from '../core/base/reply-readers.ts';
import type { useConfirm } from '../ui/index.ts';
import type { HotProduct, HotProductBatch } from './collector-records.ts';
import { type CollectorLibrary, pullFailed } from './create-collector-library.ts';
import { cloudQuery, type LibraryFilters, localQuery, withDates } from './library-view.ts';
import { hotCollectorExportFileName, hotProductsCsv, hotProductsJson } from './product-export.ts';
import { readAllForExport } from './read-products.ts';

const signInFirst = '请先登录Pelorin';
const pulling = '正在从云端同步爆款数据到本地';

/** All that changes the library or takes something out of it. The cloud goes first: if it fails, everything stays. */
export function libraryActions(library: CollectorLibrary, confirm: ReturnType<typeof useConfirm>) {
  const { accessToken, local, cloud, view, say, whileBusy, loadLibrary, isCurrent } = library;
  const close = { openProduct: undefined };

  /** Another account may have signed in while the cloud was at work. */
  function stopUnlessCurrent(): void {
    if (!isCurrent()) throw new Error('账号已切换，请重新操作');
  }

  /** Another one that was chosen meanwhile stays, unless all are gone. */
  function withoutBatch(gone?: HotProductBatch): void {
    view.setState(({ filters }) => {
      const isLeft = gone && filters.batch?.id !== gone.id;
      return isLeft ? close : { ...close, filters: { ...filters, batch: undefined } };
    });
  }

  return {
    syncFromCloud: () =>
      whileBusy(pullFailed, async () => {
        if (!accessToken) return say(signInFirst);
        say(pulling);
        const pulled = await library.pullFromCloud();
        say(pulled);
        // What was read before a failure is shown too, but the failure must not vanish behind it.
        await loadLibrary(1, view.getState().pull === 'failed' ? pulled : '');
      }),

    retryCloudSync: () =>
      whileBusy('云端同步重试失败，本地数据已保留', async () => {
        const { batch } = view.getState().filters;
        if (!accessToken) return say(signInFirst);
        if (!batch) return say('请先在批次下拉框选择需要重试云端同步的批次');
        say('正在重试云端同步，本地数据会继续保留');
        say(retrySummary(await local.retryCloudSync(batch.batchId)));
        await loadLibrary();
      }),

    async deleteCurrentBatch(): Promise<void> {
      const { batch } = view.getState().filters;
      if (!accessToken) return say(signInFirst);
      if (!batch) return say('请先在批次下拉框选择要删除的批次');
      const title = `确定要删除批次「${batchLabel(batch)}」吗？`;
      const body = '这会同时删除云端和本地该批次数据。';
      if (!(await confirm({ title, body, action: '确认删除', danger: true }))) return;
      await whileBusy('删除批次失败', async () => {
        const wasInCloud = await deletedFromCloud(batch);
        stopUnlessCurrent();
        await local.deleteBatch(batch.batchId);
        withoutBatch(batch);
        say(wasInCloud ? '当前批次已从云端和本地删除' : '当前批次云端无记录，本地已删除');
        await loadLibrary(1);
      });
    },

    async clearFiltered(): Promise<void> {
      const { filters } = view.getState();
      if (accessToken) await clear(filters, withDates(filters));
    },

    async clearAll(): Promise<void> {
      if (!accessToken) return;
      const title = '确定要清空当前账号的全部爆款采集库吗？';
      const body = '这会同时删除云端和本地全部批次，无法在软件内恢复。';
      if (!(await confirm({ title, body, action: '确认清空', danger: true }))) return;
      await whileBusy('清空全部失败，请稍后重试', async () => {
        const reply = await cloud.clearAllProducts();
        stopUnlessCurrent();
        await local.clearAllProducts();
        withoutBatch();
        say(`全部爆款库已从云端和本地清空，${cloudDeleteSummary(reply)}`);
        await loadLibrary(1);
      });
    },

    async deleteProduct({ id }: HotProduct): Promise<void> {
      if (!accessToken) return;
      const title = '确定要删除这条本地爆款商品记录吗？';
      const body = '云端仍有这条商品时，下次同步会重新出现';
      if (!(await confirm({ title, body, action: '确认删除', danger: true }))) return;
      await whileBusy('删除商品记录失败', async () => {
        await local.deleteProduct(id);
        if (view.getState().openProduct?.id === id) view.setState(close);
        say('商品记录已删除');
        await loadLibrary();
      });
    },

    exportHotProducts: (format: 'csv' | 'json') =>
      whileBusy('导出失败', async () => {
        if (!accessToken) return say(signInFirst);
        const fileName = hotCollectorExportFileName(format);
        say('正在导出当前筛选条件下的全部爆款数据');
        const products = await readAllForExport(local, localQuery(view.getState(), 1));
        if (products.length === 0) return say('当前筛选条件下暂无可导出的爆款数据');
        const content = format === 'json' ? hotProductsJson(products) : hotProductsCsv(products);
        const reply = await desktopBridge()
          ?.hotCollectorExportContent?.({ content, format, fileName })
          .catch((error) => {
            // Mostly the file is open in a spreadsheet, and the seller can close it.
            throw new Error(hostErrorMessage(error));
          });
        say(reply?.ok ? `已导出 ${products.length} 条到 ${reply.path}` : '导出已取消');
      }),
  };

  /** Asks about all that matches the filters, then deletes it. `dated` are the same by their dates: he may answer after midnight. */
  async function clear(filters: LibraryFilters, dated: LibraryFilters): Promise<void> {
    // Also what only the cloud has so far will go.
    if (!(await showAllOf(dated))) return;
    const { total, filters: later } = view.getState();
    const title = '确定要清空当前筛选条件下的爆款商品记录吗？';
    const body = `共 ${total} 条。这会同时删除云端和本地匹配数据。`;
    // What was chosen since the press comes back after the question, which isn't about it.
    view.setState({ filters });
    const isSure = await confirm({ title, body, action: '确认清空', danger: true });
    view.setState({ filters: later });
    if (!isSure) return;
    const asked = { ...view.getState(), filters: dated };
    await whileBusy('清空失败，请稍后重试', async () => {
      // The extension may have delivered more while the question stood there.
      if ((await local.listProducts(localQuery(asked, 1))).total > total) return clear(filters, dated);
      const reply = await cloud.clearProducts(cloudQuery(asked, 1));
      stopUnlessCurrent();
      await local.clearProducts(localQuery(asked, 1));
      view.setState(close);
      const { batch } = dated;
      if (batch && !(await hasProducts(batch))) withoutBatch(batch);
      say(`当前筛选结果已从云端和本地清空，${cloudDeleteSummary(reply)}`);
      await loadLibrary(1);
    });
  }

  /** Brings what the cloud has under these filters to this computer, and all of them into the table. */
  async function showAllOf(filters: LibraryFilters): Promise<boolean | undefined> {
    return whileBusy(pullFailed, async () => {
      say(pulling);
      const pulled = await library.pullFromCloud(filters);
      if (view.getState().pull !== 'failed') return loadLibrary(1, '', filters);
      say(pulled, true);
      return false;
    });
  }

  /** A clear removes the batches that it empties. */
  async function hasProducts({ batchId }: HotProductBatch): Promise<boolean> {
    return (await local.listProducts({ batchId, startDate: '1970-01-01', limit: 1 })).total > 0;
  }

  /** False: the batch never got there. */
  async function deletedFromCloud({ clientBatchId, cloudSyncStatus }: HotProductBatch): Promise<boolean> {
    try {
      await cloud.deleteBatch(clientBatchId);
      return true;
    } catch (error) {
      if (cloudSyncStatus === 'success' || !String(error).includes('不存在')) throw error;
      return false;
    }
  }
}

const batchLabel = ({ capturedAt, rankType, category, clientBatchId }: HotProductBatch) =>
  `${localTimeText(capturedAt)} ${rankType || category || clientBatchId}`;

function retrySummary(reply: unknown): string {
  if (looseField(reply, ['cloud_sync_status', 'status']) === 'success') return '云端同步成功';
  return safeUserMessage(looseField(reply, ['message', 'cloud_message']), '云端同步未完成，本地数据已保留');
}

function cloudDeleteSummary(reply: unknown): string {
  const deleted = collectorReplyData(reply);
  const batches = looseNumberField(deleted, ['deleted_batches']);
  const products = looseNumberField(deleted, ['deleted_products']);
  return batches + products > 0 ? `已删除云端 ${batches} 个批次、${products} 条商品` : '云端没有匹配数据';
}
