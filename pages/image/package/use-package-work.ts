/*
 * Builds the work and the form of the package page as a pair and ties the running of the work to
 * the life of the component.
 */
import { useLayoutEffect, useMemo } from 'react';
import { currentAccountScope } from '../../core/base/account-scope.ts';
import { desktopBridge } from '../../core/base/desktop.ts';
import { pageParts } from '../../core/tasks/image-requests/page-parts.ts';
import { rememberOutputDir } from '../../core/tasks/output-folders.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { useLatest } from '../../forms/use-latest.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { createPackageForm } from './package-form.ts';
import { createPackageWork } from './package-work.ts';

type PackageWorkOptions = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'>;

/** The page's form and its paid work, for as long as the account and the market stay. */
export function usePackageWork({ apiClient, session, businessMode }: PackageWorkOptions) {
  // The memo depends on this holder and not on the session, which the work can then look up when
  // it needs it.
  const latestSession = useLatest(session);

  const account = currentAccountScope();
  // The work comes first because the form reports its changes to it. Another account, client or
  // market gives a new pair, and with it a new form.
  const page = useMemo(() => {
    const parts = {
      ...pageParts,
      upload: uploadFiles,
      host: desktopBridge() ?? {},
      rememberFolder: rememberOutputDir,
    };
    const work = createPackageWork({ account, apiClient, businessMode, session: latestSession, parts });
    return { work, form: createPackageForm(work.formChanged) };
  }, [account, apiClient, businessMode, latestSession]);

  // When the pair is replaced, React runs the old stop before the new start. Both must work
  // without a receiver, since stop is handed over bare.
  useLayoutEffect(() => {
    page.work.start();
    return page.work.stop;
  }, [page]);

  return page;
}
