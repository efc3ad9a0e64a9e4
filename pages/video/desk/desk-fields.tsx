/*
 * Shows the form that scripts are written from, and the button that has them written. Both
 * components work on the same `DirectorDeskWork`: `DeskFields` passes each edit to `change` as a
 * partial form, and `WriteScripts` reads the same prompt and pictures for its warning and calls
 * `write`. The form's values live with the caller; only the notice about files left out is kept
 * here.
 */
import { useState } from 'react';
import { PictureDropTarget } from '../../forms/images/picture-drop-target.tsx';
import {
  Button,
  Check,
  FieldGrid,
  Message,
  NumberField,
  SectionHead,
  Segmented,
  Select,
  Strip,
  TextArea,
} from '../../ui/index.ts';
import { materialsOf } from '../materials/material.ts';
import { MaterialThumb } from '../materials/material-thumb.tsx';
import { useNumberWarning } from '../materials/picture-numbers.ts';
import {
  deskRatios,
  deskResolutions,
  longestScript,
  mostDeskPictures,
  pictureName,
  shortestScript,
} from './desk-form.ts';
import type { DirectorDeskWork } from './use-director-desk.ts';

export function DeskFields({ form, change, pictureWarning }: DirectorDeskWork) {
  const { prompt, pictures, durationSeconds, aspectRatio, resolution, generateAudio } = form;
  const [leftOut, setLeftOut] = useState('');
  // With seven pictures there is room for two more. At nine the drop target disappears, and a form
  // that opened with more than nine gives a negative number, which hides it too.
  const room = mostDeskPictures - pictures.length;
  // Pictures are changed by way of new arrays, since the form's own is read-only. Their labels
  // come from the position: once the first of three is removed, the former second is called 商品图1,
  // and a number written in the prompt then means another picture. The keys are ids, so each thumb
  // stays with its picture when the others move up.
  return (
    <>
      <SectionHead title="参考图" end={`${pictures.length}/${mostDeskPictures}`} />
      <Strip>
        {pictures.map((picture, index) => (
          <MaterialThumb
            key={picture.id}
            material={picture}
            label={pictureName(index)}
            onRemove={() => change({ pictures: pictures.toSpliced(index, 1) })}
          />
        ))}
        {room > 0 && (
          <PictureDropTarget
            tile
            title="上传参考图"
            room={room}
            onNotice={setLeftOut}
            onFiles={(files) => change({ pictures: [...pictures, ...materialsOf(files, 'image')] })}
          />
        )}
      </Strip>
      <Message bare tone="warning">
        {leftOut}
      </Message>
      <Message bare tone="warning">
        {pictureWarning}
      </Message>
      <TextArea
        label="想拍什么"
        rows={7}
        placeholder="写清商品、卖点、给谁看和想要的语气"
        value={prompt}
        onChange={(text) => change({ prompt: text })}
      />
      <FieldGrid>
        <NumberField
          label="时长"
          note={`${shortestScript}–${longestScript}`}
          unit="秒"
          min={shortestScript}
          max={longestScript}
          whole
          value={durationSeconds}
          onChange={(seconds) => change({ durationSeconds: seconds })}
        />
        <Select
          label="画面比例"
          options={deskRatios}
          value={aspectRatio}
          onChange={(ratio) => change({ aspectRatio: ratio })}
        />
      </FieldGrid>
      <Segmented
        label="分辨率"
        options={deskResolutions}
        value={resolution}
        onChange={(chosen) => change({ resolution: chosen })}
      />
      <Check checked={generateAudio} onChange={(on) => change({ generateAudio: on })}>
        生成声音
      </Check>
    </>
  );
}

/**
 * The number warning is held back while scripts are being written, but a failure is shown whenever
 * there is one. `busy` is either false or the label to show.
 */
export function WriteScripts({ form, isWriting, failure, write }: DirectorDeskWork) {
  const numberWarning = useNumberWarning(form.prompt, form.pictures);
  return (
    <>
      <Message bare tone="danger">
        {failure}
      </Message>
      <Message bare tone="warning">
        {!isWriting && numberWarning}
      </Message>
      <Button kind="spend" size="l" wide busy={isWriting && '生成中'} onClick={write}>
        生成脚本
      </Button>
      <p className="hint">扣点以实际结算为准</p>
    </>
  );
}
