import { Refusal } from '../../base/refusal.ts';
import { refuseMovedFile } from './moved-file.ts';

/** Brings one of several files to the service. When it is refused, the seller has to know which one. */
export async function uploadNamed<Reply>(file: File, upload: () => Promise<Reply>): Promise<Reply> {
  await refuseMovedFile(file);
  return upload().catch(async (error: unknown) => {
    // A film takes minutes, and may have been moved meanwhile.
    await refuseMovedFile(file);
    throw error instanceof Refusal ? new Refusal(`${error.message}：${file.name}`, { cause: error }) : error;
  });
}
