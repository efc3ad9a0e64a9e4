import type { WorkspacePageProps } from '../forms/workspace-page.ts';

/** What a press knows, whichever pictures it orders. */
export interface ImageOrder extends Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'> {
  outputDir: string;
}

/** What the records of a press share, on both roads. They have one time, so that the wall keeps their order. */
export function fieldsOfPress({ session, businessMode, outputDir }: Omit<ImageOrder, 'apiClient'>) {
  const createdAt = new Date().toISOString();
  const operator = session?.actor_user_name || '当前账号';
  return { businessMode, outputCount: '1', operator, outputDir, createdAt, updatedAt: createdAt };
}
