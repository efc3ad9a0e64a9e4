import type { PresenterView } from './presenter-base.ts';
import type { PresenterWork } from './presenter-work.ts';

export type Step = 'script' | 'tts' | 'video';

/** What each part of a step gets. */
export interface StepProps {
  work: PresenterWork;
  view: PresenterView;
  accessToken: string | undefined;
  onStep: (step: Step) => void;
}
