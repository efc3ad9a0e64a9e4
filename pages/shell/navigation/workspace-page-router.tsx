import { Hourglass } from 'lucide-react';
import { Suspense, useEffect } from 'react';
import type { PageId } from '../../core/base/page-id.ts';
import { Button, Empty, Message, OverviewPage } from '../../ui/index.ts';
import type { PageInputs } from './page-inputs.ts';
import { fixedInputs, pageComponent, pageName } from './pages.ts';

/** The page of that id. Its code is loaded when it is first opened. While it shows, `entry` is the one that opened it. */
export function WorkspacePageRouter({
  page,
  entry,
  ...inputs
}: PageInputs & { page: PageId; entry: PageId | undefined }) {
  const Page = pageComponent(page);
  const name = pageName(page, inputs.businessMode);
  if (!Page) {
    const openTools = () => inputs.onOpenVideoTools({ tool: 'enhance_fast' });
    return <UnavailablePage title={name} onOpenTools={page === 'video_upscale' ? openTools : undefined} />;
  }
  return (
    <Suspense fallback={<PageLoadingPlaceholder title={name} />}>
      <Page {...inputs} {...fixedInputs(page)} />
      {entry && <PageFocus key={entry} />}
    </Suspense>
  );
}

/**
 * Whoever opens a page goes on in it: at its main control, where it names one, else before its first. It stands behind the
 * page, so that it waits for its code.
 */
function PageFocus() {
  useEffect(() => {
    const page = document.querySelector<HTMLElement>('main');
    const focused = document.activeElement;
    const isTaken = focused?.closest('[role="dialog"]') || (page?.contains(focused) && focused?.checkVisibility());
    if (isTaken) return;
    const controls = page?.querySelectorAll<HTMLElement>('[data-main-control]') ?? [];
    const control = [...controls].find((one) => one.checkVisibility()) ?? page;
    control?.focus({ preventScroll: true });
  }, []);
  return null;
}

type UnavailablePageProps = {
  title: string;
  reason?: string;
  /** The tools for videos can do the same already. */
  onOpenTools?: (() => void) | undefined;
};

/** Stands for a page that can't be used yet. */
function UnavailablePage({ title, reason = '该功能待开放', onOpenTools }: UnavailablePageProps) {
  return (
    <OverviewPage title={title}>
      <Empty icon={Hourglass} title={reason}>
        {onOpenTools ? (
          <>
            {`“视频处理”里的${title}可以直接使用。`}
            <Button onClick={onOpenTools}>打开视频处理</Button>
          </>
        ) : (
          '暂时无法使用，当前不会提交任务或产生扣点。'
        )}
      </Empty>
    </OverviewPage>
  );
}

function PageLoadingPlaceholder({ title }: { title: string }) {
  return (
    <OverviewPage title={title}>
      <Message busy bare>{`正在加载${title && ` ${title}`}...`}</Message>
    </OverviewPage>
  );
}
