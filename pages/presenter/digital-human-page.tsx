/*
 * Draws the page on which a text becomes speech and then a video. One hook yields `work`, which
 * acts, and `view`, the state to draw, and both go down to whatever the current step shows. The
 * step is local state: it picks three components from a table, and each gets `onStep` to move the
 * page on. The same pair tells what the service offers, which decides the badge beside the tabs
 * and the message above the results.
 */
import { RefreshCw } from 'lucide-react';
import { type ComponentType, useEffect, useRef, useState } from 'react';
import { useFeaturePermissions } from '../forms/use-feature-permissions.ts';
import type { WorkspacePageProps } from '../forms/workspace-page.ts';
import { Badge, Button, Message, Tabs, WorkPage, WorkSettings } from '../ui/index.ts';
import { AudioResults } from './audio-cards.tsx';
import { HistoryFold } from './history-fold.tsx';
import { releaseOpenedMedia } from './media.ts';
import s from './presenter.module.css';
import type { PresenterView } from './presenter-base.ts';
import type { PresenterWork } from './presenter-work.ts';
import { ScriptDock, ScriptFields, ScriptResults } from './script-step.tsx';
import type { Step, StepProps } from './step-props.ts';
import { usePresenterWork } from './use-presenter-work.ts';
import { VideoDock } from './video-dock.tsx';
import { VideoFields } from './video-fields.tsx';
import { VideoResults } from './video-results.tsx';
import { VoiceDock } from './voice-dock.tsx';
import { VoiceFields } from './voice-fields.tsx';
import { loadVoicePreviews, type VoicePreviews } from './voice-previews.ts';

type StepPart = ComponentType<StepProps & { previews: VoicePreviews; permissions: unknown }>;

/**
 * `Record<Step, …>` makes the compiler ask for an entry per step. The list of tabs below has no
 * such check, so a new step has to be added there by hand.
 */
const parts: Record<Step, { fields: StepPart; dock: StepPart; results: StepPart }> = {
  script: { fields: ScriptFields, dock: ScriptDock, results: ScriptResults },
  tts: { fields: VoiceFields, dock: VoiceDock, results: AudioResults },
  video: { fields: VideoFields, dock: VideoDock, results: VideoResults },
};

const steps = [
  { value: 'script', label: '文案' },
  { value: 'tts', label: '配音' },
  { value: 'video', label: '视频' },
] as const;

type DigitalHumanPageProps = Pick<WorkspacePageProps, 'title' | 'apiClient' | 'session' | 'active'>;

/** Texts are spoken in a chosen voice, and become videos in which a person of the seller's speaks them. */
export function DigitalHumanPage({ title, apiClient, session, active }: DigitalHumanPageProps) {
  const { work, view } = usePresenterWork({ apiClient, session, active });
  const accessToken = session?.access_token;
  const permissions = useFeaturePermissions(apiClient, active && Boolean(accessToken));
  const previews = useVoicePreviews();
  const [step, setStep] = useState<Step>('script');
  // `WorkSettings` is keyed by step and so mounted anew on each change. React sets refs before it
  // runs effects, so the focus goes to the new panel.
  const settings = useRef<HTMLElement>(null);
  // The arrow function returns the release as the effect's cleanup, so it runs when the page
  // unmounts and not when it mounts.
  useEffect(() => releaseOpenedMedia, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each step begins anew
  useEffect(() => {
    // The button that led here is gone, and the next key would meet one that costs points.
    if (document.activeElement === document.body) settings.current?.focus();
  }, [step]);

  const { fields: Fields, dock: Dock, results: Results } = parts[step];
  const props = { work, view, accessToken, previews, permissions, onStep: setStep };
  return (
    <WorkPage
      title={title || '数字人口播'}
      status={<Tabs aria-label="数字人口播步骤" numbered value={step} options={steps} onChange={setStep} />}
      actions={
        <>
          <ServiceState work={work} view={view} accessToken={accessToken} />
          <Button
            icon={RefreshCw}
            size="s"
            aria-label="刷新配置"
            busy={view.isLoadingOptions && '刷新'}
            onClick={work.loadOptions}
          >
            刷新
          </Button>
        </>
      }
      settings={
        <WorkSettings
          key={step}
          ref={settings}
          tabIndex={-1}
          aria-label="口播设置"
          fields={<Fields {...props} />}
          dock={<Dock {...props} />}
        />
      }
    >
      <ClosedReason work={work} view={view} />
      <Results {...props} />
      <HistoryFold work={work} view={view} accessToken={accessToken} />
    </WorkPage>
  );
}

function useVoicePreviews(): VoicePreviews {
  const [previews, setPreviews] = useState<VoicePreviews>(new Map());
  useEffect(() => {
    // Set to false on unmount, so that previews which arrive late no longer touch the state. Until
    // they arrive, the steps get an empty map.
    let isWanted = true;
    void loadVoicePreviews().then((loaded) => {
      if (isWanted) setPreviews(loaded);
    });
    return () => {
      isWanted = false;
    };
  }, []);
  return previews;
}

/** What isn't open, in a word. Where nothing is, videos aren't either. */
function ServiceState({ work, view, accessToken }: Pick<StepProps, 'work' | 'view' | 'accessToken'>) {
  const { options, optionsError, isLoadingOptions } = view;
  const { isClosed, lacksVoices } = work.availability();
  // Only the first load shows nothing. While options are read again, the earlier ones are still
  // there and the badge stays.
  if (isLoadingOptions && !options) return null;
  if (isClosed) return <Badge state="wait">服务未开放</Badge>;
  if (!accessToken || !options) return <Badge state="wait">{optionsError ? '配置未返回' : '等待配置'}</Badge>;
  // Where videos are offered this yields `false`, which React draws as nothing.
  return !options.makesVideos && <Badge state="wait">{lacksVoices ? '音色未配置' : '视频合成未开放'}</Badge>;
}

function ClosedReason({ work, view }: { work: PresenterWork; view: PresenterView }) {
  const { isClosed, closedText } = work.availability();
  // An error from loading the options goes before the general text for a closed service. With
  // neither, the text is empty and no message is drawn.
  const text = view.optionsError || (isClosed ? closedText : '');
  return (
    text && (
      <Message tone="danger" className={s.closed}>
        {text}
      </Message>
    )
  );
}
