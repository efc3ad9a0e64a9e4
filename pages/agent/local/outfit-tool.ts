import { initialOutputDir } from '../../core/tasks/output-folders.ts';
import { readPublicMediaAsFile } from '../../forms/assets/library-bridge.ts';
import type { LocalTool } from './local-tool.ts';
import { type OutfitPreparationContext, prepareAgentOutfit } from './prepare-outfit.ts';

/** Plans outfit batches by the given rules, which are loaded with the first plan. */
export const outfitTool =
  (loadRules: () => Promise<Pick<OutfitPreparationContext, 'rules' | 'detect'>>): LocalTool =>
  async (args, { runId, session, signal, check }) =>
    prepareAgentOutfit(args, {
      ...(await loadRules()),
      runId,
      session,
      signal,
      check,
      outputDir: initialOutputDir('outfit_batch', 'domestic'),
      read: readPublicMediaAsFile,
    });
