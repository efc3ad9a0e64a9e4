/*
 * Assembles the presenter page's work from its parts and returns one object for the page to use.
 * The base made from `setup` comes first, because every other part is built on it; requests,
 * queries and history follow, since the batches, the recovery and the follower of ended tasks are
 * handed them. The methods written out here load the options, estimate a video's price and change
 * the form. They read `view` and put their results back into it, and after each wait they check
 * whether the reply still matters before they write.
 */
import { newestOnly } from '../core/base/newest-only.ts';
import { createAudioBatch } from './audio-batch.ts';
import { chosenRatio, chosenStyle } from './choices.ts';
import { optionsErrorText, presenterErrorText, reportsClosedChannel } from './error-text.ts';
import { createVideoHistory } from './history.ts';
import { readPresenterOptions } from './options.ts';
import { createPaidRequests } from './paid-requests.ts';
import { createPresenterBase, type PresenterSetup, type PresenterView } from './presenter-base.ts';
import { type PresenterForm, sentNumbers } from './presenter-form.ts';
import { createRequestRecovery } from './recover-requests.ts';
import { followEndedTasks } from './tasks/ended-tasks.ts';
import { createTaskQueries } from './tasks/query-tasks.ts';
import { createImageUploads } from './upload-images.ts';
import { createVideoBatch } from './video-batch.ts';
import { createScriptWriting } from './write-scripts.ts';

/**
 * The work of the presenter page. A batch goes on while the page is hidden; queries and the search for lost requests
 * rest meanwhile (`use-presenter-work.ts`).
 */
export function createPresenterWork(setup: PresenterSetup) {
  const work = createPresenterBase(setup);
  const { apiClient, view, isWanted } = work;
  const requests = createPaidRequests(work);
  const queries = createTaskQueries(work);
  const history = createVideoHistory(work, requests, queries);
  const audioBatch = createAudioBatch(work, requests, queries);
  // Each load of the options asks this for its own check, which tells later whether another load
  // has begun since.
  const beginOptions = newestOnly();
  followEndedTasks(work, requests, history.refreshVideoHistory);

  return {
    view,
    apiClient,
    show: work.show,
    availability: work.availability,
    selectAudios: work.selectAudios,
    voiced: work.voiced,
    ...createScriptWriting(work, audioBatch),
    ...createImageUploads(work),
    ...history,
    ...audioBatch,
    ...createVideoBatch(work, requests, queries, history),
    recoverDigitalHumanPending: createRequestRecovery(work, requests, queries),
    queryUnfinished: queries.queryUnfinished,
    queryCurrentVideo: queries.queryCurrentVideoTask,

    /** A failure speaks of the form as it was. */
    change(changes: Partial<PresenterForm>): void {
      work.change(changes);
      // Only a notice with the tone `danger` goes; one with another tone stays while the seller
      // types.
      if (view.getState().notice?.tone === 'danger') view.setState({ notice: undefined });
    },
    clearNotice: (): void => view.setState({ notice: undefined }),
    /** The limits of a number apply when its field is left: 0.8 begins with a 0. */
    settleNumbers: (): void => work.change(sentNumbers),

    async loadOptions(): Promise<void> {
      if (!work.isSignedIn()) {
        view.setState({ options: undefined, optionsError: '请先登录后使用数字人口播。' });
        return;
      }
      view.setState({ isLoadingOptions: true, optionsError: '' });
      const isNewest = beginOptions();
      try {
        const options = readPresenterOptions(await apiClient.getDigitalHumanOptions());
        if (!isWanted()) return;
        view.setState({ options, optionsError: '' });
        const { notice } = view.getState();
        // A notice about a closed channel is contradicted once the options allow videos and at
        // least one voice is enabled, so it is taken down.
        const isOutdated = options.makesVideos && options.voices.some(({ enabled }) => enabled);
        if (isOutdated && notice && reportsClosedChannel(notice.text)) view.setState({ notice: undefined });
        const lists = [history.refreshVideoHistory(), history.refreshAudioHistory({ quietly: true })];
        // Not awaited: the loading mark falls without the lists. `readMissing` runs only after
        // both of them have come.
        void Promise.all(lists).then(history.readMissing);
      } catch (error) {
        // A failure of an older load must not wipe out what a newer one has brought.
        if (isWanted() && isNewest()) view.setState({ options: undefined, optionsError: optionsErrorText(error) });
      } finally {
        // An older load leaves the mark alone, because the newer one is still running and takes it
        // down itself.
        if (isNewest()) view.setState({ isLoadingOptions: false });
      }
    },

    /** What a video of the current text would cost. A reply that comes after the next question is dropped. */
    async estimatePresenterVideo(ended: AbortSignal): Promise<void> {
      // The form is read once, before the request, so body and text belong to the same moment even
      // if the seller goes on typing.
      const form = view.getState();
      const script = form.script.trim();
      if (!work.availability().mayEstimate || !script) return;
      try {
        const estimate = await apiClient.estimateDigitalHumanTask(estimateBody(form, script));
        if (!ended.aborted) view.setState({ estimate });
      } catch (error) {
        const estimateError = presenterErrorText(error, '扣点预估失败，请稍后重试。');
        if (!ended.aborted) view.setState({ estimateError });
      }
    },
  };
}

/**
 * A ratio or style that is empty is left out of the body altogether, and without subtitles no
 * style is sent. The length is the settled one, not what the field shows: an empty field gives 30,
 * and 200 gives 120.
 */
function estimateBody(view: PresenterView, script: string) {
  const ratio = chosenRatio(view);
  const style = chosenStyle(view);
  return {
    script,
    estimated_duration_seconds: sentNumbers(view).seconds,
    ...(ratio && { aspect_ratio: ratio }),
    subtitle_enabled: view.hasSubtitles,
    ...(view.hasSubtitles && style && { subtitle_style: style }),
  };
}

export type PresenterWork = ReturnType<typeof createPresenterWork>;
