import { publicText } from '../core/api/error-texts/customer-message.ts';
import { publicTaskCode } from '../core/tasks/public-texts.ts';
import { OutputFolderRow } from '../forms/fields/output-folder-row.tsx';
import { OwnThingsLine } from '../forms/own-things-line.tsx';
import { PendingRequests } from '../forms/pending-requests.tsx';
import { Badge, Button, WorkMessage } from '../ui/index.ts';
import type { ImageOrders } from './use-image-orders.ts';

/** Beside the title: whether something is under way, else which task the page speaks of. */
export function OrderState({ orders: { workflow, isBusy, isWorking, shown } }: { orders: ImageOrders }) {
  const word = workflow.busy ? '正在处理原请求' : isBusy ? '正在提交' : isWorking && '生成中';
  return (
    <span role="status" aria-label="图片任务状态">
      <Badge state={word ? 'run' : 'none'}>{word || publicTaskCode(shown.taskId) || '等待生成'}</Badge>
    </span>
  );
}

type OrderDockProps = {
  orders: ImageOrders;
  /** What the button is called that saves the pictures of the chosen card again. */
  saveLabel?: string;
};

/** What stands above the main button, which so keeps its place. */
export function OrderDock({ orders, saveLabel = '重新保存所选结果' }: OrderDockProps) {
  const { workflow, outputDir, notice, button } = orders;
  // The way past a locked button comes before the news of the requests that lock it.
  const isOldNews = !notice.hasFailed && notice.about.some((id) => button.lostIds.includes(id));
  const news = isOldNews ? '' : notice.message;
  // Other news may stay for good, so the way stands beside it. A failure comes first.
  const sentText = news && (notice.hasFailed || button.lostIds.length === 0) ? '' : button.sentText;
  return (
    <>
      <PendingRequests
        requests={workflow.pending}
        busy={workflow.busy}
        ofOtherForms={orders.ofOtherForms}
        onCancel={() => void workflow.cancelPending()}
      />
      <WorkMessage message={publicText(news)} hasFailed={notice.hasFailed} />
      <WorkMessage message={publicText(sentText)} hasFailed={false} />
      <OutputFolderRow folder={outputDir} chooseLabel="选择保存位置" onChoose={orders.chooseFolder}>
        {orders.shown.canSaveAgain && (
          <Button size="xs" disabled={workflow.busy} onClick={() => void workflow.saveSelected()}>
            {saveLabel}
          </Button>
        )}
      </OutputFolderRow>
      <OwnThingsLine {...orders.own} />
    </>
  );
}
