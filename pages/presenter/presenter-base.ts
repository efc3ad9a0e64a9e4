import type { ApiClient } from '../core/api/client/create-client.ts';
import { type AccountScopeSnapshot, accountScopeOf, isAccountScopeCurrent } from '../core/base/account-scope.ts';
import type { LoginSession } from '../core/base/login-session.ts';
import type { TextStore } from '../core/base/page-storage.ts';
import type { uploadFiles } from '../core/tasks/uploads/upload-files.ts';
import { createSellerForm } from '../forms/seller-form.ts';
import type { useConfirm } from '../ui/index.ts';
import { availabilityOf } from './availability.ts';
import type { PresenterOptions } from './options.ts';
import { firstForm, type PresenterForm } from './presenter-form.ts';
import {
  type DigitalHumanPendingRecord,
  readDigitalHumanPending,
  removeDigitalHumanPending,
  writeDigitalHumanPending,
} from './request-journal.ts';
import { listedDrafts } from './script-list.ts';
import { readHiddenTaskIds } from './tasks/hidden-tasks.ts';
import {
  hasEnded,
  hasFailed,
  isReadyAudio,
  requestIdOf,
  spokenTextOf,
  type TaskRecord,
  taskIdOf,
  voiceIdOf,
} from './tasks/task-record.ts';

/** What the work stands on. Tests hand in their own. */
interface PresenterParts {
  store: TextStore;
  now: () => number;
  upload: typeof uploadFiles;
  copyText: (text: string) => Promise<void>;
  /** Balances are read again. */
  announceQuotaChange: () => void;
}

export interface PresenterSetup {
  account: AccountScopeSnapshot;
  apiClient: ApiClient;
  parts: PresenterParts;
  /** As they are now: the page gives new ones with every rendering. */
  page: () => { session: LoginSession | null; confirm: ReturnType<typeof useConfirm> };
}

/** What the page is doing, one thing at a time. */
type PresenterAction = 'script' | 'rewrite' | 'product_image' | 'tts' | 'avatar' | 'avatar_check' | 'video' | 'history';

/** `busy`: what it speaks of goes on by itself. */
type NoticeTone = 'success' | 'info' | 'busy' | 'danger';

export interface Notice {
  text: string;
  tone: NoticeTone;
}

/** The video that was ordered last. Its id is '' until the service has named it. */
interface CurrentVideo {
  id: string;
  record: TaskRecord;
}

/** All that the page shows, besides what the seller fills in. */
interface PresenterState {
  busy: PresenterAction | undefined;
  notice: Notice | undefined;
  options: PresenterOptions | undefined;
  optionsError: string;
  isLoadingOptions: boolean;

  audios: readonly TaskRecord[];
  /** Ticked for videos; only finished audios can be. */
  selectedAudioIds: readonly string[];
  /** The seller wants another video of it: however the last batch has ended, its next order is a new one. */
  audioToRemake: string;
  videos: readonly TaskRecord[];
  currentVideo: CurrentVideo | undefined;
  /** The videos of the account, as far as they were read. */
  history: readonly TaskRecord[];
  /** Which lists go on beyond what was read of them. They are read on together. */
  older: { audios: boolean; videos: boolean; loading: boolean; hasFailed: boolean };
  hiddenTaskIds: readonly string[];

  /** What the service thinks of the portrait. */
  portraitCheck: { hasPassed: boolean } | undefined;
  estimate: unknown;
  estimateError: string;
  /** Rises whenever the tasks of open requests are to be searched anew. */
  journalRevision: number;
}

export type PresenterView = PresenterForm & PresenterState;

/** Its task may turn up in any reply; from then on the page follows that. */
function namedVideo(current: CurrentVideo, videos: readonly TaskRecord[]): CurrentVideo {
  if (current.id) return current;
  const record = videos.find((video) => taskIdOf(video) && requestIdOf(video) === requestIdOf(current.record));
  return record ? { id: taskIdOf(record), record } : current;
}

/** What all actions of the page share: whose work it is, its journal, and what the page sees of it. */
export function createPresenterBase({ account, apiClient, parts, page }: PresenterSetup) {
  const { store } = parts;
  const actorId = page().session?.actor_user_id;
  const firstState: PresenterState = {
    busy: undefined,
    notice: undefined,
    options: undefined,
    optionsError: '',
    isLoadingOptions: false,
    audios: [],
    selectedAudioIds: [],
    audioToRemake: '',
    videos: [],
    currentVideo: undefined,
    history: [],
    older: { audios: false, videos: false, loading: false, hasFailed: false },
    hiddenTaskIds: readHiddenTaskIds(store),
    portraitCheck: undefined,
    estimate: undefined,
    estimateError: '',
    journalRevision: 0,
  };
  const form = createSellerForm(firstForm, firstState);
  const { view, asked } = form;

  const show = (text: string, tone: NoticeTone) => view.setState({ notice: { text, tone } });
  const journalChanged = () => view.setState(({ journalRevision }) => ({ journalRevision: journalRevision + 1 }));
  const isSignedIn = () => Boolean(page().session?.access_token);
  const readJournal = () => readDigitalHumanPending(store, actorId);
  /** Undefined: it is damaged, which is for an order to say. */
  function shownJournal(): DigitalHumanPendingRecord[] | undefined {
    try {
      return readJournal();
    } catch {
      return undefined;
    }
  }

  return {
    ...parts,
    account,
    apiClient,
    view,
    /** What the seller types, chooses or presses for. The list follows the field. */
    change: (changes: Partial<PresenterForm> | ((state: PresenterView) => Partial<PresenterForm>)): void =>
      form.change((state) => {
        const changed = typeof changes === 'function' ? changes(state) : changes;
        return { ...changed, drafts: listedDrafts({ ...state, ...changed }) };
      }),
    asked,
    show,
    /** Asked before anything is paid for and after every wait. */
    isWanted: () => isAccountScopeCurrent(account) && accountScopeOf(page().session) === account.accountScope,
    isSignedIn,
    availability: () => availabilityOf(view.getState().options, isSignedIn()),
    /** Asks the seller before a task is removed. One that hasn't ended goes on all the same. */
    mayRemove: (title: string, record: TaskRecord) =>
      page().confirm({
        title,
        action: '确认删除',
        danger: true,
        body: hasEnded(record) ? '' : '它还在生成，删除后仍会扣点。',
      }),
    /** The same before another text takes the place of his, unless he has that elsewhere. */
    async mayReplaceScript(): Promise<boolean> {
      const { script, drafts, audios, videos, history } = view.getState();
      const text = script.trim();
      const others = [...drafts.map((draft) => draft.text), ...[...audios, ...videos, ...history].map(spokenTextOf)];
      const body = '它不在文案清单中，也没有配过音，替换后无法找回。';
      const question = { title: '替换当前文案？', body, action: '替换', danger: true };
      return text === '' || others.includes(text) || page().confirm(question);
    },

    /**
     * Texts that have an audio or are being made into one, each with its voice. Without a task id, nobody knows what became
     * of the order.
     */
    voiced(): { text: string; voiceId: string; taskId: string }[] {
      const made = view.getState().audios.filter((audio) => !hasFailed(audio));
      const open = shownJournal()?.flatMap(({ kind, body }) => (kind === 'tts' ? [body] : [])) ?? [];
      return [...made, ...open].map((record) => ({
        text: spokenTextOf(record),
        voiceId: voiceIdOf(record),
        taskId: taskIdOf(record),
      }));
    },

    /** Always that of the account whose page this is, also after it has signed out. */
    journal: {
      /** Begins a new search for the tasks of its requests. */
      searchAgain: journalChanged,
      read: readJournal,
      /** For what the page shows: it never fails. */
      shown: () => shownJournal() ?? [],
      /** The outcome of every request is known. A damaged journal can't tell. */
      isSettled: () => shownJournal()?.length === 0,
      write(entry: DigitalHumanPendingRecord): void {
        writeDigitalHumanPending(store, actorId, entry);
        journalChanged();
      },
      remove(clientRequestId: string): void {
        removeDigitalHumanPending(store, actorId, clientRequestId);
        journalChanged();
      },
    },

    /** Runs one action of the seller; what is pressed meanwhile does nothing. */
    async during(action: PresenterAction, run: () => Promise<void>): Promise<void> {
      if (view.getState().busy) return;
      view.setState({ busy: action, notice: undefined });
      try {
        await run();
      } finally {
        view.setState({ busy: undefined });
      }
    },

    changeAudios(change: (audios: readonly TaskRecord[]) => readonly TaskRecord[]): void {
      const audios = change(view.getState().audios);
      const readyIds = audios.filter(isReadyAudio).map(taskIdOf);
      view.setState(({ selectedAudioIds }) => ({
        audios,
        selectedAudioIds: selectedAudioIds.filter((id) => readyIds.includes(id)),
      }));
    },

    /** The ticked audios from now on. */
    selectAudios(ids: readonly string[]): void {
      const readyIds = view.getState().audios.filter(isReadyAudio).map(taskIdOf);
      view.setState({ selectedAudioIds: readyIds.filter((id) => ids.includes(id)) });
    },

    changeVideos(change: (videos: readonly TaskRecord[]) => readonly TaskRecord[]): void {
      view.setState(({ videos, currentVideo }) => {
        const changed = change(videos);
        return { videos: changed, currentVideo: currentVideo && namedVideo(currentVideo, changed) };
      });
    },
  };
}

export type PresenterBase = ReturnType<typeof createPresenterBase>;
