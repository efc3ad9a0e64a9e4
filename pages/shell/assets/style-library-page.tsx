/*
 * Shows a fixed title and an empty notice, without props or state.
 */
import { SwatchBook } from 'lucide-react';
import { Empty, OverviewPage } from '../../ui/index.ts';

export function StyleLibraryPlaceholderPage() {
  return (
    <OverviewPage title="风格库">
      <Empty icon={SwatchBook} title="风格库暂未开放" />
    </OverviewPage>
  );
}
