/*
 * Connects the pose view to the shared image composer: photo, prompt, model, ratio, resolution and
 * count take their values from the view or its helpers and report changes to work. The mode
 * decides what stands in the place of the prompt: the composer's own field for text, the chosen
 * poses for images, the smart sources otherwise. RunNotice and PictureCount stand by the submit
 * button and ask work on each render what blocks a run and which pictures it has. No state is held
 * here, and the output folder belongs to the caller.
 */
import { imageModelDisplayName } from '../../core/contracts/image-models/catalogue.ts';
import { MultimodalImageComposer } from '../../forms/composer/multimodal-image-composer.tsx';
import { OutputFolderRow } from '../../forms/fields/output-folder-row.tsx';
import { OwnThingsLine } from '../../forms/own-things-line.tsx';
import { Button, Message } from '../../ui/index.ts';
import { poseImageTypes } from '../assets/own-picture.ts';
import { poseOptionLabel } from '../requests/pose-models.ts';
import { selectedModel, selectedOption, shownChoice, usableModels } from '../workspace/model-choices.ts';
import { countChoices, outputCount } from '../workspace/request-input.ts';
import { ModeFields } from './mode-fields.tsx';
import { ChosenPoses, SmartSources } from './pose-sources-fields.tsx';
import type { PoseParts } from './task-cards.tsx';

type PoseSettingsProps = PoseParts & {
  /**
   * When false, it disables the composer and the buttons that open the library, and RunNotice
   * gives no blocking message.
   */
  isSignedIn: boolean;
  outputDir: string;
  onOutputDir: (folder: string) => void;
};

/**
 * For values that are their own label: a ratio such as 3:4 is shown just as it is sent.
 */
const plainOption = (value: string) => ({ value, label: value });

/** Photo, way of posing, model and price. */
export function PoseSettings({ work, view, isSignedIn, outputDir, onOutputDir }: PoseSettingsProps) {
  const { mode, busy } = view;
  // Gives the ratio and the model id for the option labels and the price. The model field itself
  // uses selectedModel, which can be undefined.
  const choice = shownChoice(view);
  const isText = mode === 'text';
  // A folder takes the place of the single photo: the upload field is hidden, and the composer is
  // told of external images once the folder has any photos.
  const isFolder = mode === 'image' && view.folderMode;
  const parts = { work, view, isSignedIn };
  // Without a selected model the list is empty, so the resolution control gets no options and the
  // code below needs no further check.
  const { options = [] } = selectedModel(view) ?? {};
  // Has to be one of the objects in options, because indexOf compares by identity and an equal
  // copy would give -1. The third option is shown as value 2, and changeOption gets that index
  // back as a number.
  const option = selectedOption(view);
  return (
    <MultimodalImageComposer
      title="换姿设置"
      uploadFirst
      showImageUpload={!isFolder}
      maxImages={1}
      acceptedImageTypes={poseImageTypes}
      defaultImageRole="model"
      uploadCardTitle="上传模特图"
      uploadLabel="上传客户模特图"
      uploadNote="20M以下，jpg、jpeg、png、avif等常见格式"
      showPromptImageCount={false}
      imagesValue={view.customerImages}
      onImagesChange={work.changeCustomerImages}
      hasExternalImages={isFolder && view.folderPhotos.length > 0}
      compactPrompt
      promptValue={isText ? view.textPrompt : ''}
      onPromptChange={(prompt) => isText && work.changeTextPrompt(prompt)}
      promptReadOnly={!isText}
      promptPlaceholder="将图中模特调整为一个更具创意和时尚感的姿势。"
      beforeConfigurationSlot={<ModeFields work={work} view={view} />}
      promptSlot={isText ? undefined : mode === 'image' ? <ChosenPoses {...parts} /> : <SmartSources {...parts} />}
      extraParameterSlot={isText && <p className="hint">文字模式只使用客户模特图和输入原文，不附加姿势参考图。</p>}
      parameterLabels={{ model: '现有图片模型', ratio: '画面比例', resolution: '分辨率', count: '成品张数' }}
      model={selectedModel(view)?.modelId}
      modelOptions={usableModels(view).map(({ modelId: id }) => ({ value: id, label: imageModelDisplayName(id) }))}
      modelsBeingRead={view.capabilitiesLoading}
      onModelChange={work.changeModel}
      ratio={choice.aspectRatio}
      ratioOptions={(option?.aspectRatios ?? []).map(plainOption)}
      onRatioChange={work.changeRatio}
      resolution={option && String(options.indexOf(option))}
      resolutionOptions={options.map((size, index) => ({
        value: String(index),
        label: poseOptionLabel(choice.modelId, size),
      }))}
      onResolutionChange={(index) => work.changeOption(Number(index))}
      showFormatControl={false}
      showCountControl={mode !== 'image'}
      count={outputCount(view)}
      countOptions={countChoices(view).map((count) => ({ value: String(count), label: `${count} 张` }))}
      onCountChange={work.changeCount}
      showEstimatedPoints={choice.modelId === 'image_gpt_2_5'}
      estimatedPointsLabel="1.50 点/张"
      submitLabel={view.uploadingCustomer ? '上传模特图中…' : busy ? '处理中…' : '立即生成'}
      disabled={!isSignedIn}
      loading={busy}
      submitDisabled={!work.canSubmit()}
      toolbarActionSlot={
        <>
          <RunNotice {...parts} />
          <OutputFolderRow label="输出目录" folder={outputDir} chooseLabel="选择成品保存位置" onChoose={onOutputDir} />
          <p className="hint">成品自动保存到此目录</p>
          <PictureCount {...parts} />
        </>
      }
      onSubmit={() => void work.submitPoseChange()}
    />
  );
}

/** The photos of a folder are out of sight by the time the seller has come to the price of one picture. */
function PictureCount({ work, view }: PoseParts) {
  // The order matters: a busy view ends the test before work is asked, and a blocked run gives 0
  // without reading its pictures.
  const count = view.busy || work.blockingMessage() ? 0 : work.pictures().things.length;
  // A single picture gets no line of its own; 12 of them read 本次 12 张.
  return count > 1 && <p>{`本次 ${count} 张`}</p>;
}

/** What keeps the next run from starting, and what became of the last action. */
function RunNotice({ work, view, isSignedIn }: PoseParts & { isSignedIn: boolean }) {
  const { notice, busy, capabilities, capabilitiesLoading, capabilitiesFailed } = view;
  // It would be asked for once more.
  const isReadingFolder = view.mode === 'image' && view.folderMode && view.folderReading;
  // Both the blocking message and the reload button depend on this, so neither appears while a run
  // or the reading of a folder is under way.
  const isIdle = isSignedIn && !busy && !isReadingFolder;
  // The other modes are only checked now, and would be called unready.
  const isChecking = capabilitiesLoading && view.mode !== 'image';
  // Stays empty when there is nothing to report; the message box is then drawn only if the reload
  // button needs it.
  const blocked = isIdle && !isChecking ? work.blockingMessage() : '';
  // Undefined capabilities mean that no list has arrived yet, which is no reason to reload. A
  // failed reading is one, and so is a list that arrived without a usable model.
  const lacksModels = capabilitiesFailed || (capabilities !== undefined && usableModels(view).length === 0);
  // The button goes away while capabilities are being read, so a second press cannot start the
  // same reading again.
  const reload = isIdle && !capabilitiesLoading && lacksModels && (
    <Button size="xs" onClick={work.loadMode}>
      重新加载模型
    </Button>
  );
  return (
    <>
      {(blocked || reload) && (
        <Message bare action={reload}>
          {blocked}
        </Message>
      )}
      <OwnThingsLine {...work.pictures()} {...(view.mode === 'image' ? { unit: '张' } : { drawn: '图片' })} />
      {notice && (
        <Message bare busy={notice.tone === 'busy'} tone={notice.tone === 'danger' ? 'danger' : undefined}>
          {notice.text}
        </Message>
      )}
    </>
  );
}
