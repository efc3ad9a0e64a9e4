/*
 * Turns a seller's text, pictures and settings into an order for a film, and shows the video tasks
 * with the form. One draft is the state behind it: fields, pasted pictures and an applied script
 * write to it, while the model, the price and the number warning are derived from it on render.
 * Materials stay in the draft in full and are cut to what the chosen model takes only when read,
 * through `materialsFor`. The button hands the draft to `press` together with `readOffer`. While
 * `stage` isn't '', the page is locked and pasting does nothing.
 */
import { useState } from 'react';
import { isTaskRunning } from '../../core/tasks/store/task-records.ts';
import { OutputFolderRow } from '../../forms/fields/output-folder-row.tsx';
import { usePastedPictures } from '../../forms/images/pasted-files.ts';
import { pictureAccept } from '../../forms/images/picked-pictures.ts';
import { takeFiles } from '../../forms/images/take-files.ts';
import { OwnThingsLine } from '../../forms/own-things-line.tsx';
import { useToolOutputDir } from '../../forms/use-tool-output-dir.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { TaskMediaWaterfall } from '../../tasks/cards/task-media-waterfall.tsx';
import { useStoredTasks } from '../../tasks/cards/use-stored-tasks.ts';
import { Badge, Button, LinkButton, Message, Points, Select, Skeleton, TextArea, WorkPage } from '../../ui/index.ts';
import { materialsOf } from '../materials/material.ts';
import { useNumberWarning } from '../materials/picture-numbers.ts';
import { firstModel } from '../models/read-models.ts';
import type { VideoModel } from '../models/video-model.ts';
import s from './create.module.css';
import { MaterialFields } from './material-fields.tsx';
import { SettingFields } from './setting-fields.tsx';
import { useFilmButton } from './use-film-button.ts';
import { useFilmPrice } from './use-film-price.ts';
import { type ScriptInputs, useScript } from './use-script.ts';
import { useVideoModels } from './use-video-models.ts';
import {
  emptyDraft,
  freePlaces,
  materialsFor,
  modeForMaterials,
  orderedFilm,
  referenceRole,
  type VideoDraft,
  withPictures,
} from './video-draft.ts';

export type VideoCreationProps = Omit<WorkspacePageProps, 'onNavigate'> & ScriptInputs & { onTaskSettled: () => void };

/** A few words, pictures and settings become a film. What is typed outlives a change of model. */
export function VideoCreation(props: VideoCreationProps) {
  const { title, businessMode, apiClient, session, active } = props;
  const [outputDir, chooseOutputDir] = useToolOutputDir('video', props);
  const [draft, setDraft] = useState(emptyDraft);
  const { models, failure: modelsFailure, reload, readAgain } = useVideoModels({ apiClient, session, active });
  // An id that isn't in the list falls back to the first model, just as the '' of a new draft
  // does. The draft keeps that id, so its model is chosen again as soon as the list holds it.
  const model = models.find(({ id }) => id === draft.modelId) ?? firstModel(models);
  const price = useFilmPrice(
    { apiClient, businessMode, active: active && Boolean(session?.access_token) },
    model,
    draft,
  );
  // '' means open, but it is also what a missing model gives. That is why the button checks
  // `!model` as well.
  const closed = model?.disabledReason ?? '';
  const { press, stage, uploading, notice } = useFilmButton(props, { draft, outputDir, closed });
  // The script hook gets the setter itself, so what it writes doesn't pass through `change`.
  useScript(props, model, [draft, setDraft], (text) => notice.tell(text, false, { fields: ['draft'] }));
  // Only pictures that the model gets as references count here. In frames mode the list is empty,
  // and with room for one picture a second one in the draft isn't counted.
  const photos = model ? materialsFor(model, draft).filter(({ role }) => role === referenceRole('image')) : [];
  const numberWarning = useNumberWarning(draft.prompt, photos);
  const isRunning = useStoredTasks('video', businessMode).some(isTaskRunning);

  usePastedPictures((files) => {
    if (!model || stage !== '') return;
    // The limit is the room left now: with a first frame already there, a model in frames mode
    // takes one more picture, for the last frame.
    const { taken, leftOut } = takeFiles(files, pictureAccept, freePlaces(model, draft).length);
    // `withPictures` returns the whole list, with the materials that this model has no room for,
    // so replacing `materials` loses none of those.
    if (taken.length > 0) change({ materials: withPictures(model, draft, materialsOf(taken, 'image')) });
    if (leftOut) notice.tell(leftOut, true);
  });

  // Merges into the current draft and not the rendered one, so two changes before the next render
  // both hold. `changes` is spread last, which lets the model select override the `modelId` kept
  // here.
  function change(changes: Partial<VideoDraft>) {
    // The model that the seller has seen stays, also when another one opens and comes first.
    setDraft((current) => ({ ...current, modelId: current.modelId || (model?.id ?? ''), ...changes }));
  }

  /** In one round: the seller waits for it. */
  const readOffer = async (chosen: VideoModel) => {
    // Neither answer depends on the other, so both are asked for at once. If one of them rejects,
    // `readOffer` rejects too and gives no half result.
    const [offered, isSameQuote] = await Promise.all([readAgain(chosen), price.isStillRight()]);
    return { offered, isSameQuote };
  };

  // Fields that depend on a model appear once there is one, but the prompt can be typed before
  // that. Choosing another model also resets the mode through `modeForMaterials`: a draft with
  // reference pictures alone goes over as references, one with a frame keeps its mode. The reload
  // link beside `closed` gives way when `modelsFailure` is set, since `ModelsState` then has a
  // button for it.
  return (
    <WorkPage
      title={title}
      status={isRunning && <Badge state="run">生成中</Badge>}
      locked={stage !== ''}
      fields={
        <>
          {model && (
            <Select
              label="模型"
              note={model.pointsPerSecond !== null && <Points>{`${model.pointsPerSecond} 点/秒`}</Points>}
              error={
                closed && (
                  <>
                    {closed} {!modelsFailure && <LinkButton onClick={reload}>重新加载</LinkButton>}
                  </>
                )
              }
              value={model.id}
              options={models.map(({ id, label, disabledReason }) => ({
                value: id,
                label,
                disabled: disabledReason !== '',
                title: disabledReason,
              }))}
              onChange={(modelId) => change({ modelId, materialMode: modeForMaterials(draft) })}
            />
          )}
          <ModelsState
            isShown={model !== undefined}
            failure={session ? modelsFailure : '请先登录后选择视频模型'}
            onReload={reload}
          />
          {model && <MaterialFields {...{ model, draft, uploading }} tell={notice.tell} onChange={change} />}
          <TextArea
            label="提示词"
            rows={4}
            placeholder="写清画面、镜头怎样移动和想要的气氛"
            // A script that waits for the models takes the place of what stands here.
            readOnly={!model && props.smartScriptApplication !== undefined}
            value={draft.prompt}
            onChange={(prompt) => change({ prompt })}
          />
          {model && <SettingFields model={model} draft={draft} onChange={change} />}
        </>
      }
      dock={
        <>
          <Message bare tone={notice.hasFailed ? 'danger' : 'warning'}>
            {notice.message}
          </Message>
          {model && <OwnThingsLine things={[orderedFilm(businessMode, model, draft)]} drawn="视频" />}
          <Message bare tone="warning">
            {stage === '' && numberWarning}
          </Message>
          <OutputFolderRow folder={outputDir} chooseLabel="选择视频保存位置" onChoose={chooseOutputDir} />
          {price.label && <Points>{price.label}</Points>}
          <Button
            kind="spend"
            size="l"
            wide
            busy={stage}
            disabled={!model || closed !== ''}
            onClick={() => press({ model, draft, outputDir, estimatedPoints: price.points }, readOffer)}
          >
            立即生成视频
          </Button>
        </>
      }
    >
      <TaskMediaWaterfall
        apiClient={apiClient}
        businessMode={businessMode}
        page="video"
        emptyTitle="暂无视频生成任务"
        emptyDescription="填写提示词后生成，视频会显示在这里。"
      />
    </WorkPage>
  );
}

interface ModelsStateProps {
  /** At least one model is there. */
  isShown: boolean;
  /**
   * '' when there is nothing to tell.
   */
  failure: string;
  onReload: () => void;
}

/**
 * A failure goes before `isShown`: it is told even while models are there, above fields that can
 * still be used. Without a failure this gives nothing once a model is there, and placeholders
 * until then.
 */
function ModelsState({ isShown, failure, onReload }: ModelsStateProps) {
  if (!failure) {
    // The disabled select has the label of the real one and stands in its place until the models
    // arrive. Its `onChange` has nothing to do.
    return isShown ? null : (
      <>
        <Select label="模型" value="" options={[]} placeholder="正在读取…" disabled onChange={() => {}} />
        <Skeleton className={s.materials} />
      </>
    );
  }
  return (
    <Message
      tone="warning"
      action={
        <Button size="xs" onClick={onReload}>
          重新加载
        </Button>
      }
    >
      {failure}
    </Message>
  );
}
