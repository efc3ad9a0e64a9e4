/*
 * Puts the package page together around one set of work and form, which every part receives and
 * reads its own state from. The output folder is held here because the settings, the pending
 * requests and the log all need it.
 */
import { memo } from 'react';
import { useStore } from 'zustand';
import { useToolOutputDir } from '../../forms/use-tool-output-dir.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { BatchPage } from '../../ui/index.ts';
import { ModelBar } from './model-bar.tsx';
import { PackageHistory } from './package-history.tsx';
import { PackageLog } from './package-log.tsx';
import { PackageSettings } from './package-settings.tsx';
import { isLeaving } from './package-work.ts';
import { pageId } from './package-work-base.ts';
import { PendingPackages } from './pending-packages.tsx';
import { ProductList } from './product-list.tsx';
import { ProgressMatrix } from './progress-matrix.tsx';
import { usePackageWork } from './use-package-work.ts';

type ProductPackagePageProps = Pick<WorkspacePageProps, 'businessMode' | 'apiClient' | 'session'>;

/** Photos of many products become a folder of pictures for each of them, with one press. */
export const ProductPackagePage = memo(function ProductPackagePage(props: ProductPackagePageProps) {
  const { businessMode } = props;
  const page = usePackageWork(props);
  const [outputRoot, chooseRoot] = useToolOutputDir(pageId, props);
  // Narrower than `isBusy`: the list and the settings are locked only while a step is sending. A
  // run that is merely being prepared or worked on leaves them open.
  const isLocked = useStore(page.work.view, isLeaving);
  // The folder is part of the order, so a new one voids a quote just as typing does. While a step
  // is sending, `formChanged` leaves the quotes alone.
  const changeRoot = (folder: string) => {
    page.work.formChanged();
    chooseRoot(folder);
  };
  return (
    <BatchPage
      title="一键商品素材包"
      note="左侧批量上传商品图并逐个填写商品名，右侧按主图、白底图、详情页、SKU 图片分步配置后统一执行。"
      bar={<ModelBar {...page} />}
      products={<ProductList {...page} isLocked={isLocked} />}
    >
      <PackageSettings {...page} isLocked={isLocked} outputRoot={outputRoot} onRoot={changeRoot} />
      <PendingPackages {...page} outputRoot={outputRoot} />
      <ProgressMatrix {...page} businessMode={businessMode} />
      <PackageLog {...page} outputRoot={outputRoot} />
      <PackageHistory {...props} {...page} />
    </BatchPage>
  );
});
