import { LogIn } from 'lucide-react';
import { Empty, OverviewPage } from '../ui/index.ts';

/** Stands for a page that needs a sign-in. */
export function LoginRequiredNotice({ title }: { title: string }) {
  return (
    <OverviewPage title={title} note="请先登录。">
      <Empty icon={LogIn} title="未登录不能进入该页面。" />
    </OverviewPage>
  );
}
