import { useState } from 'react';
import { haveTemplatesBeenRead } from '../../forms/templates/template-store.ts';
import { syncTemplatesFromCloud } from '../../forms/templates/template-sync.ts';
import { useWhenShown } from '../../forms/use-when-shown.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';

/** On a new computer all templates still lie with the service: until they were read once, an empty list says nothing. */
export function useFirstSync({ active, apiClient }: Pick<WorkspacePageProps, 'active' | 'apiClient'>) {
  const [isReading, setReading] = useState(true);
  useWhenShown(active, async () => {
    if (haveTemplatesBeenRead()) return;
    setReading(true);
    await syncTemplatesFromCloud(apiClient).catch(() => {});
    setReading(false);
  });
  if (haveTemplatesBeenRead()) return 'read';
  return isReading ? 'reading' : 'unread';
}
