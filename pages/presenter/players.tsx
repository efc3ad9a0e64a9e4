/*
 * Shows a finished audio or video in the browser's own player, or a line of text as long as it
 * can't be played. Both components hand their wrapper element, address and token to `useMediaFile`
 * and draw whichever state it returns; errors of the media element go back to that hook.
 */
import { useRef } from 'react';
import { classes, Message, Picture } from '../ui/index.ts';
import s from './players.module.css';
import { useMediaFile } from './use-media-file.ts';

interface PlayerProps {
  address: string;
  /**
   * May be undefined, but has to be passed explicitly.
   */
  accessToken: string | undefined;
}

/**
 * Looked up by the hook's state: each state but `ready` needs its text here.
 */
const audioTexts = {
  loading: '音频已生成，正在加载播放器。',
  failed: '音频已生成，但本地播放器加载失败，请点击下载音频。',
  unusable: '服务端返回的音频地址暂不可播放，请刷新任务状态。',
};

export function AudioPlayer({ address, accessToken }: PlayerProps) {
  // Sits on the outer div, which is rendered in every state, so the hook has an element before
  // there is a player.
  const place = useRef<HTMLDivElement>(null);
  const { state, url, onError } = useMediaFile(place, address, accessToken);
  return (
    <div ref={place} className={s.audio}>
      {state === 'ready' ? (
        // biome-ignore lint/a11y/useMediaCaption: the card shows the spoken text
        <audio controls src={url} onError={onError} />
      ) : (
        <Message bare busy={state === 'loading'} tone={state === 'loading' ? undefined : 'danger'}>
          {audioTexts[state]}
        </Message>
      )}
    </div>
  );
}

const videoTexts = {
  loading: '视频已生成，正在加载播放器。',
  failed: '视频已生成，但本地播放器加载失败，请点击下载合成视频。',
  unusable: '服务端返回的视频地址暂不可播放，请刷新任务状态。',
};

/** Takes the place of a card's picture; `compact` is for walls. */
export function VideoPlayer({ address, accessToken, compact }: PlayerProps & { compact?: boolean }) {
  const place = useRef<HTMLDivElement>(null);
  const { state, url, onError } = useMediaFile(place, address, accessToken);
  // While loading, the text is a polite `status`; both other states interrupt a screen reader as
  // `alert`.
  return (
    <div ref={place}>
      <Picture alt="" className={classes(s.video, compact ? s.compact : undefined)}>
        {state === 'ready' ? (
          // biome-ignore lint/a11y/useMediaCaption: the service writes the subtitles into the picture
          <video controls src={url} onError={onError} />
        ) : (
          <span className={s.words} role={state === 'loading' ? 'status' : 'alert'}>
            {videoTexts[state]}
          </span>
        )}
      </Picture>
    </div>
  );
}
