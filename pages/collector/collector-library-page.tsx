/*
 * Shows the product library of the signed-in seller, with its filters, batch actions, table and
 * detail drawer. The state lives in a library object made for the access token; the page and its
 * table subscribe to its `view` and call its methods, so data comes down through the store and
 * clicks go back to the library. Actions that go beyond reading are built from the library and the
 * confirm dialog. The page reads when a library is made, when it becomes active and when the
 * window gets the focus.
 */
import { CircleAlert, Flame, LogIn, RefreshCw } from 'lucide-react';
import { useEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import type { WorkspacePageProps } from '../forms/workspace-page.ts';
import { Button, ButtonRow, Empty, ListPage, Pager, Skeleton, useConfirm } from '../ui/index.ts';
import s from './collector-library.module.css';
import { type CollectorLibrary, createCollectorLibrary } from './create-collector-library.ts';
import { FilterRow } from './filter-row.tsx';
import { libraryActions } from './library-actions.ts';
import { ConnectionStates, StatusLine } from './library-states.tsx';
import { pageCount } from './library-view.ts';
import { HotProductDetailDrawer } from './product-drawer.tsx';
import { ProductTable } from './product-table.tsx';

type HotCollectorLibraryPageProps = Pick<WorkspacePageProps, 'session' | 'active'>;

/** The ranked products that the browser extension has collected. */
export function HotCollectorLibraryPage({ session, active }: HotCollectorLibraryPageProps) {
  // An empty string stands for signed out, here and in the library.
  const accessToken = session?.access_token ?? '';
  const confirm = useConfirm();
  // Another token gives a new library with a state of its own, so the rows of one account don't
  // carry over to the next. The actions and effects below depend on the library and follow it.
  const library = useMemo(() => createCollectorLibrary(accessToken), [accessToken]);
  const actions = useMemo(() => libraryActions(library, confirm), [library, confirm]);
  // What `refresh` returns goes to React as the cleanup of this effect, so it has to be nothing or
  // a function, never a promise. On the first show it runs before `readAgain`, as effects run in
  // the order in which they are written.
  useEffect(() => library.refresh(), [library]);
  // The seller collects in his browser, and comes back.
  useEffect(() => {
    if (!active) return undefined;
    void library.readAgain();
    // Adding and removing need the very same function, so `readAgain` is passed without a wrapper.
    // It is thus called with the event as its argument and without the library as `this`.
    window.addEventListener('focus', library.readAgain);
    return () => window.removeEventListener('focus', library.readAgain);
  }, [active, library]);

  const view = useStore(library.view);
  // The drawer is keyed by the id of the open product, so another product gets a fresh drawer
  // instead of the state of the last one.
  const { openProduct, filters } = view;
  const isSignedIn = accessToken !== '';
  // `running` is a count, so with two reads under way the buttons wait for both. The button for
  // the cloud sync leaves this rule aside while its own pull runs, and shows as busy instead.
  const rests = !isSignedIn || view.running > 0;
  // Retrying and deleting work on the batch chosen in the filter: signed in and at rest, but
  // without a batch, they stay disabled.
  const needsBatch = rests || !filters.batch;
  return (
    <>
      <ListPage
        title="爆款库"
        note="在浏览器插件中采集，商品将同步到这里。"
        actions={
          <>
            <Button
              icon={RefreshCw}
              busy={view.pull === 'running' && '从云端同步'}
              disabled={rests && view.pull !== 'running'}
              onClick={actions.syncFromCloud}
            >
              从云端同步
            </Button>
            <Button onClick={library.refresh}>刷新</Button>
            <Button disabled={rests} onClick={() => actions.exportHotProducts('csv')}>
              CSV
            </Button>
            <Button disabled={rests} onClick={() => actions.exportHotProducts('json')}>
              JSON
            </Button>
          </>
        }
        tools={
          <div className={s.tools}>
            <div className={s.states}>
              <ConnectionStates view={view} />
              <ButtonRow>
                <Button
                  kind="quiet"
                  size="s"
                  title={filters.batch ? undefined : '请先在批次下拉框选择需要重试云端同步的批次'}
                  disabled={needsBatch}
                  onClick={actions.retryCloudSync}
                >
                  重试云端同步
                </Button>
                <Button
                  kind="quiet"
                  size="s"
                  danger
                  title={filters.batch ? undefined : '请先在批次下拉框选择要删除的批次'}
                  disabled={needsBatch}
                  onClick={actions.deleteCurrentBatch}
                >
                  删除当前批次
                </Button>
                <Button kind="quiet" size="s" danger disabled={rests} onClick={actions.clearFiltered}>
                  清空筛选结果
                </Button>
                <Button kind="quiet" size="s" danger disabled={rests} onClick={actions.clearAll}>
                  清空全部
                </Button>
              </ButtonRow>
            </div>
            <FilterRow view={view} onChange={library.setFilters} onSearch={() => library.loadLibrary(1)}>
              <StatusLine view={view} isSignedIn={isSignedIn} />
            </FilterRow>
          </div>
        }
      >
        <Products library={library} onDelete={actions.deleteProduct} />
      </ListPage>
      {openProduct && (
        <HotProductDetailDrawer
          key={openProduct.id}
          product={openProduct}
          active={active}
          onClose={library.closeProduct}
        />
      )}
    </>
  );
}

/**
 * The order of the checks decides what shows. Loading and failure take the place of the table only
 * while there are no rows: with 20 rows and one read running, the table stays and just the pager
 * is disabled.
 */
function Products({
  library,
  onDelete,
}: { library: CollectorLibrary } & Pick<Parameters<typeof ProductTable>[0], 'onDelete'>) {
  const { rows, running, readFailed, openProduct, sortBy, sortOrder, page, total } = useStore(library.view);
  if (!library.accessToken) {
    return (
      <Empty icon={LogIn} title="请先登录Pelorin">
        登录后查看你的爆款库。
      </Empty>
    );
  }
  // Comes before the check for failure, so a new attempt after a failed one shows the placeholders
  // and not the old error.
  if (rows.length === 0 && running > 0) return <RowsToCome />;
  if (rows.length === 0 && readFailed) {
    return (
      <Empty icon={CircleAlert} title="暂时无法读取爆款库">
        请点击刷新重试；若仍失败，请重启软件。
      </Empty>
    );
  }
  // Reached when nothing is being read and the last read didn't fail, so the library or the filter
  // really gave nothing.
  if (rows.length === 0) {
    return (
      <Empty icon={Flame} title="暂无爆款商品数据">
        请用浏览器插件采集榜单。已有数据时，请放宽筛选条件。
      </Empty>
    );
  }
  // Counted from the total of the search, not from the rows on this page.
  const lastPage = pageCount(total);
  return (
    <>
      <ProductTable
        rows={rows}
        openId={openProduct?.id}
        sortBy={sortBy}
        sortOrder={sortOrder}
        onSort={library.sortBy}
        onOpen={library.openProduct}
        onDelete={onDelete}
      />
      <Pager page={page} pageCount={lastPage} disabled={running > 0} onChange={library.loadLibrary}>
        {`共 ${total} 条，当前第 ${page} / ${lastPage} 页`}
      </Pager>
    </>
  );
}

/**
 * The grey rows say nothing to a screen reader, so the status role and the label tell what goes
 * on.
 */
function RowsToCome() {
  return (
    <div role="status" aria-label="正在加载爆款库" className={s.loading}>
      {Array.from({ length: 10 }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all alike
        <Skeleton key={index} className={s.row} />
      ))}
    </div>
  );
}
