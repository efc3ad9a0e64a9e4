/*
 * Draws the inputs for a video: the person's picture, the way back to the audios, and the ratio
 * and subtitle settings. No state is kept here: values are read from view, and edits are handed to
 * work. Uploading and checking the picture share one busy value, so while either runs the control
 * of the other is disabled.
 */
import { drawableAddress } from '../core/base/drawable-address.ts';
import { Badge, Button, Check, DropTarget, Fold, LinkButton, SectionHead, Select, Strip, Thumb } from '../ui/index.ts';
import { chosenRatio, chosenStyle, offeredRatios } from './choices.ts';
import { unknownOptions } from './options.ts';
import { PhotoPlace } from './photo-place.tsx';
import { usualStyleId } from './presenter-form.ts';
import type { StepProps } from './step-props.ts';

export function VideoFields({ work, view, onStep }: StepProps) {
  const { busy, portrait, portraitCheck, selectedAudioIds, isAuthorized } = view;
  // The notice belongs to the shared view and would still be there after the step has changed, so
  // it is cleared first.
  const goBack = () => {
    work.clearNotice();
    onStep('tts');
  };
  // The check needs a portrait and leave from availability(). Its own run, 'avatar_check', does
  // not disable the button, which shows its busy text instead; a run such as 'avatar' does disable
  // it.
  return (
    <>
      <SectionHead
        title="人物素材"
        note="单张正面人物图片"
        end={
          <Button
            size="xs"
            busy={busy === 'avatar_check' && '质检中'}
            disabled={
              !work.availability().mayCheckPortrait || !portrait || (busy !== undefined && busy !== 'avatar_check')
            }
            onClick={work.checkAvatarImage}
          >
            图片质检
          </Button>
        }
      />
      <Portrait work={work} view={view} />
      {portraitCheck && (
        <div>
          <Badge state={portraitCheck.hasPassed ? 'done' : 'fail'}>
            {portraitCheck.hasPassed ? '图片可用' : '需更换图片'}
          </Badge>
        </div>
      )}
      <SectionHead
        title="配音"
        note={`已选 ${selectedAudioIds.length} 条可用音频`}
        end={<LinkButton onClick={goBack}>重新选择</LinkButton>}
      />
      <p className="hint">每条生成一个视频</p>
      <VideoSettings work={work} view={view} />
      <Check checked={isAuthorized} onChange={(checked) => work.change({ isAuthorized: checked })}>
        我确认该数字人图片为本人所有或已获得授权使用。
      </Check>
    </>
  );
}

function Portrait({ work, view }: Pick<StepProps, 'work' | 'view'>) {
  const { portrait, busy } = view;
  // Shared by the empty drop area and the replacing tile. Unlike the check button it is disabled
  // during its own upload too, so a second picture cannot be dropped meanwhile.
  const target = {
    accept: 'image/*',
    multiple: false,
    disabled: busy !== undefined,
    onFiles: work.uploadAvatarImage,
  };
  const isUploading = busy === 'avatar';
  if (!portrait) {
    const hint = isUploading ? '正在上传…' : '选择清晰、无遮挡的正面照片';
    return <DropTarget {...target} title="上传人物图片" hint={hint} onPaste={work.uploadAvatarImage} />;
  }
  // The tile gets no onPaste here; PhotoPlace around it receives the upload handler as well.
  return (
    <PhotoPlace view={view} onFiles={work.uploadAvatarImage}>
      <Strip>
        <Thumb src={drawableAddress(portrait.url)} label="已就绪" action="已上传的数字人" />
        <DropTarget {...target} tile title="更换人物图片" />
      </Strip>
      <span className="hint">{isUploading ? '正在上传…' : `数字人图片已就绪：${portrait.name}`}</span>
    </PhotoPlace>
  );
}

function VideoSettings({ work, view }: Pick<StepProps, 'work' | 'view'>) {
  // Until the service's options arrive, unknownOptions keeps the lists below readable.
  const { options = unknownOptions, hasSubtitles } = view;
  const ratio = chosenRatio(view) || offeredRatios(view)[0];
  // Styles that are switched off stay in the list but cannot be picked.
  const styles = options.subtitleStyles.map(({ id, name, enabled }) => ({
    value: id,
    label: name,
    disabled: !enabled,
  }));
  // The fallbacks for ratio and style are for display: nothing is written to work until the user
  // picks something. Without subtitles a ratio of '9:16' gives the summary '9:16 · 无字幕'.
  return (
    <Fold title="视频设置" summary={`${ratio} · ${hasSubtitles ? '开启字幕' : '无字幕'}`}>
      <Select
        label="比例"
        value={ratio}
        options={offeredRatios(view)}
        onChange={(chosen) => work.change({ ratio: chosen })}
      />
      <Select
        label="字幕样式"
        value={chosenStyle(view) || usualStyleId}
        options={styles}
        disabled={!hasSubtitles}
        onChange={(subtitleStyle) => work.change({ subtitleStyle })}
      />
      <Check checked={hasSubtitles} onChange={(checked) => work.change({ hasSubtitles: checked })}>
        开启字幕
      </Check>
    </Fold>
  );
}
