import { useState } from 'react';
import { haveTemplatesBeenRead } from '../../forms/templates/template-store.ts';
import { syncTemplatesFromCloud } from '../../forms/templates/template-sync.ts';
import { useWhenShown } from '../../forms/use-when-shown.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';

/** On a new computer all templates still lie with the service: until they were read once, an empty list says nothing. */
export function useFirstSync({ active, apiClient }: Pick<WorkspacePageProps, 'active' | 'apiClient'>) {
  const [state, setState] = useState<'reading' | 'unread' | 'unstored'>('reading');
  useWhenShown(active, async () => {
    if (haveTemplatesBeenRead()) return;
    setState('reading');
    // What the service doesn't answer is asked again another time. A sync fails only when the page store is full.
    const end = await syncTemplatesFromCloud(apiClient).then(
      () => 'unread' as const,
      () => 'unstored' as const,
    );
    setState(end);
  });
  return haveTemplatesBeenRead() ? 'read' : state;
}
