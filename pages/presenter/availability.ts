/*
 * Turns the service's options and the sign-in state into flags for what may be done and into
 * sentences for what may not. Both rest on the same conditions, so a change to one side needs the
 * same change on the other.
 */
import { closedChannelText, closedServiceText, presenterErrorText } from './error-text.ts';
import { type PresenterOptions, unknownOptions } from './options.ts';

export const noVoiceText = '音色暂未开通，请联系管理员配置真实音色后再生成。';

/** What the seller may do now, and the sentence that says why not. */
export function availabilityOf(options: PresenterOptions | undefined, isSignedIn: boolean) {
  const { isOpen, reason, writesScripts, checksPortraits, estimates, makesVideos, voices } = options ?? unknownOptions;
  // False while the options are still undefined, so missing voices aren't reported before the
  // service has answered.
  const lacksVoices = options !== undefined && !voices.some(({ enabled }) => enabled);
  const closedText = reason ? presenterErrorText(reason, closedServiceText) : closedServiceText;
  const videoClosedText = reason ? presenterErrorText(reason, closedChannelText) : closedChannelText;
  const isUsable = isSignedIn && isOpen;

  const base = () => {
    if (!isSignedIn) return '请先登录后使用数字人口播。';
    return isOpen ? '' : closedText;
  };
  return {
    isClosed: !isOpen,
    lacksVoices,
    closedText,
    videoClosedText,
    mayWriteScripts: isUsable && writesScripts,
    mayCheckPortrait: isUsable && checksPortraits,
    mayEstimate: isUsable && estimates,
    mayVoice: isUsable && !lacksVoices,
    mayMakeVideos: isUsable && !lacksVoices && makesVideos,
    /** Each gives the reason that holds its action back, '' when nothing does. */
    refusals: {
      // The first sentence that isn't '' wins: signing in comes before a closed service, and that
      // before what the single action lacks.
      script: () => base() || (writesScripts ? '' : 'AI 口播文案服务暂未开通，请联系管理员配置。'),
      portraitCheck: () => base() || (checksPortraits ? '' : '图片质检服务暂未开通，请联系管理员配置。'),
      audio: () => base() || (lacksVoices ? noVoiceText : ''),
      video: () => base() || (lacksVoices ? noVoiceText : '') || (makesVideos ? '' : videoClosedText),
    },
  };
}
