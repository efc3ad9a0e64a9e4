/*
 * Shows the output folder, a summary of the order and the button that starts it. The order comes
 * from the form's store, while busyness, the last folder and the workflows come from the work's
 * store. On a press the two meet: the order is joined with the current `outputRoot` and handed to
 * `work.submit`. The line of own things is asked with the same joined order, so it speaks of
 * exactly what the press would send.
 */
import { useStore } from 'zustand';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { desktopBridge } from '../../core/base/desktop.ts';
import { OutputFolderRow } from '../../forms/fields/output-folder-row.tsx';
import { OwnThingsLine } from '../../forms/own-things-line.tsx';
import { Button, Tag } from '../../ui/index.ts';
import { enabledSteps, filesPerProduct } from './package-options.ts';
import s from './package-page.module.css';
import type { PackageParts } from './package-parts.ts';
import { packageSteps } from './package-steps.ts';
import { isBusy } from './package-work.ts';

type RunPanelProps = PackageParts & { outputRoot: string; onRoot: (folder: string) => void };

/** The folder, what one press will make, and the press. */
export function RunPanel({ work, form, outputRoot, onRoot }: RunPanelProps) {
  const order = useStore(form.state);
  // The selector narrows the store to one value, so other changes of the view alone do not redraw
  // the panel.
  const busy = useStore(work.view, isBusy);
  const lastRoot = useStore(work.view, (view) => view.lastRoot);
  const workflows = useStore(work.view, (view) => view.workflows);
  const { options, products } = order;
  const steps = enabledSteps(options);
  // `every` holds for an empty list, so without the length check an order with no step would count
  // as open.
  const areStepsOpen = steps.length > 0 && steps.every((step) => workflows[step].capability.available);
  // Orders with the `legacy` model do not depend on the workflows' capability, so an unavailable
  // workflow does not block them.
  const isOpen = options.model === 'legacy' || areStepsOpen;
  const labels = steps.map((step) => packageSteps[step].label).join('、');

  const openRoot = async () => {
    try {
      // The folder of the last run wins; an empty `lastRoot` falls back to the chosen one. Without
      // a desktop bridge the click does nothing, and a failed opening is told through `work.show`.
      await desktopBridge()?.openPath?.(lastRoot || outputRoot);
    } catch (error) {
      work.show(messageForSeller(error), true);
    }
  };
  return (
    <>
      <div className={s.run}>
        <div>
          <OutputFolderRow
            label="输出根目录"
            folder={outputRoot}
            action="选择输出目录"
            chooseLabel="选择输出目录"
            disabled={busy}
            onChoose={onRoot}
          >
            <Button size="xs" onClick={openRoot}>
              打开根目录
            </Button>
          </OutputFolderRow>
          <p className={s.facts}>
            <Tag>商品 {products.length} 张</Tag>
            <Tag>启用步骤：{labels || '未选择'}</Tag>
            <Tag>预计 {products.length * filesPerProduct(options)} 个文件</Tag>
            <Tag>{options.enabled.sku_images && 'SKU '}扣点以实际结算为准</Tag>
          </p>
          <p className="hint">按当前商品列表和参数并行生成，真实扣点以服务端结算为准。</p>
        </div>
        <Button
          kind="spend"
          size="l"
          busy={busy && '处理中'}
          disabled={!isOpen}
          onClick={() => void work.submit({ ...order, outputRoot })}
        >
          开始生成
        </Button>
      </div>
      {/* Below the button, which so keeps its place. */}
      <OwnThingsLine things={work.thingsOfPress({ ...order, outputRoot })} unit="项" />
    </>
  );
}
