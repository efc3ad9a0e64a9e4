import { createStore } from 'zustand/vanilla';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type {
  DirectorScript,
  SmartScriptApplication,
  VideoToolPreset,
  VideoToolsOpenRequest,
} from '../../forms/workspace-page.ts';

interface HandOffs {
  /** By the key of the tab that is to apply it. */
  scripts: Readonly<Record<string, SmartScriptApplication>>;
  videoTools: Readonly<Partial<Record<BusinessMode, VideoToolsOpenRequest>>>;
}

// A page applies each id once, so that no id may return while the program runs, whoever signs in.
let lastScript = 0;
let lastVideoTools = 0;

/** What one page leaves for another to take. Only the latest of each kind counts. */
export function createHandOffs(accountGeneration: number) {
  const state = createStore<HandOffs>(() => ({ scripts: {}, videoTools: {} }));
  return {
    state,

    leaveForVideoTools(businessMode: BusinessMode, preset: VideoToolPreset): void {
      const request = { ...preset, id: ++lastVideoTools, accountGeneration };
      state.setState(({ videoTools }) => ({ videoTools: { ...videoTools, [businessMode]: request } }));
    },

    leaveScript(tabKey: string, script: DirectorScript): void {
      const application = { ...script, id: ++lastScript };
      state.setState(({ scripts }) => ({ scripts: { ...scripts, [tabKey]: application } }));
    },

    /** A script that has taken its place meanwhile stays. */
    clearAppliedScript(tabKey: string, id: number): void {
      const { [tabKey]: applied, ...others } = state.getState().scripts;
      if (applied?.id === id) state.setState({ scripts: others });
    },
  };
}
