/*
 * Builds the settings side of a work page from the prompt and images that `useComposerContent`
 * keeps. Files that are picked, dropped or pasted all pass through `addFiles`, which checks them
 * and hands the accepted ones to `storeImages`. Removing an image first asks the user if the
 * prompt cites it, and inserting one goes to the editor when it is mounted. On submit, the form
 * either continues a request the page has prepared or hands prompt, references and parameters to
 * `onSubmit`. Callbacks that may run late read `latest` instead of the values of their render.
 */
import { useRef, useState } from 'react';
import { useConfirm, WorkSettings } from '../../ui/index.ts';
import { pictureAccept } from '../images/picked-pictures.ts';
import { checkPickedFiles, withFiles } from './add-images.ts';
import { ComposerActions } from './composer-actions.tsx';
import type { ComposerImage } from './composer-image.ts';
import { ComposerImages } from './composer-images.tsx';
import { ComposerParameters } from './composer-parameters.tsx';
import { ComposerPrompt } from './composer-prompt.tsx';
import type { MultimodalImageComposerProps } from './composer-props.ts';
import type { PromptEditorHandle } from './editor/prompt-editor.tsx';
import { insertTokenAt, normalizePromptText } from './prompt-text.ts';
import { insertedTokenOf, referenceTokensOf } from './reference-tokens.ts';
import { useComposerContent } from './use-composer-content.ts';
import { usePictureDrops } from './use-picture-drops.ts';

const defaultPlaceholder = '请输入你想生成的图片内容，支持中文描述，也可以引用上方参考图片。';

/**
 * The form of image generation, for the `settings` of a work page: reference images, a prompt that can cite them,
 * parameters, price and main button. Nothing is uploaded here.
 */
export function MultimodalImageComposer(props: MultimodalImageComposerProps) {
  const { maxImages = 9, acceptedImageTypes, imageRoleForIndex, defaultImageRole = 'product' } = props;
  const {
    showImageUpload = true,
    uploadFirst = false,
    promptReadOnly = false,
    disabled = false,
    loading = false,
  } = props;
  const content = useComposerContent(props);
  const { prompt, ownImages, images, latest } = content;
  const [notice, setNotice] = useState('');
  const editor = useRef<Pick<PromptEditorHandle, 'insertReference'>>(null);
  const confirm = useConfirm();
  const drops = usePictureDrops(addFiles);

  const locked = disabled || loading;
  const canChangeImages = showImageUpload && !locked;
  // Counts external references too: 7 own images and 2 external ones show as 9/9.
  const imageCount = `${images.length}/${maxImages}`;
  // The list is joined with commas, as a file input expects. An empty list gives an empty string,
  // not the default, because `??` replaces just null and undefined.
  const accept = acceptedImageTypes?.join() ?? pictureAccept;

  function addFiles(files: File[]) {
    if (!canChangeImages || files.length === 0) return;
    const { ownImages: old, images: all } = latest.current;
    const rules = { maxImages, accept, hasOwnTypes: acceptedImageTypes !== undefined };
    const checked = checkPickedFiles(files, all.length, rules);
    setNotice(checked.notice);
    if (checked.accepted.length === 0) return;
    // An image's index is the number of images before it, so with two before it the role is asked
    // for index 2. No answer means the default role.
    const roleOfNext = (before: readonly ComposerImage[]) =>
      imageRoleForIndex?.(before.length, before) ?? defaultImageRole;
    content.storeImages(withFiles(old, checked.accepted, roleOfNext));
  }

  async function removeImage(image: ComposerImage) {
    // An image can be cited by its inserted token or by either form of its label, so each of them
    // is looked for.
    const isCited = referenceTokensOf(image).some((token) => prompt.includes(token));
    const question = {
      title: `删除${image.label}`,
      body: '该参考图已被提示词引用，删除后引用将失效。',
      action: '删除',
      danger: true,
    };
    // An image that is not cited goes without a question. While the question is open the content
    // may change; `content.removeImage` then works on the latest list, not on the one of this
    // render.
    if (isCited && !(await confirm(question))) return;
    setNotice('');
    content.removeImage(image);
  }

  function insertReference(image: ComposerImage) {
    // Without an editor the token goes to the end of the prompt, after a blank if the text ends in
    // a word. That path has to normalize the text itself to keep its length limit.
    if (editor.current) editor.current.insertReference(image);
    // The page shows something else in place of the editor.
    else content.changePrompt(normalizePromptText(insertTokenAt(prompt, insertedTokenOf(image), prompt.length)));
  }

  // A prompt of blanks alone does not count as content, but a single image without any prompt
  // does.
  const hasContent = props.hasExternalPrompt || props.hasExternalImages || images.length > 0 || prompt.trim() !== '';
  // A prepared request is ready whatever the form holds. Otherwise 10 images with a limit of 9
  // block the button, even with a prompt.
  const isReady = props.onContinuePreparedRequest || (images.length <= maxImages && hasContent);

  function submit() {
    setNotice('');
    // A prepared request takes precedence: `onSubmit` is not called and the form's values are not
    // read.
    if (props.onContinuePreparedRequest) {
      props.onContinuePreparedRequest();
      return;
    }
    const { model = '', ratio = '', resolution = '', format = '', count = 1 } = props;
    const params = { ratio, resolution, format, count };
    // The references go without their `File` objects, which the second argument of `onSubmit`
    // still carries for the page to upload. Both hold the composer's own images, not the external
    // ones.
    const image_refs = ownImages.map(({ file: _file, ...reference }) => reference);
    props.onSubmit({ prompt, prompt_text: prompt, image_refs, model, ...params, params }, ownImages);
  }

  // Lists the own images, but is full by the count that includes external ones. With `uploadFirst`
  // it stands above the other fields; otherwise it belongs to the built-in prompt and goes when a
  // `promptSlot` replaces that.
  const imageArea = showImageUpload && (
    <ComposerImages
      images={ownImages}
      count={imageCount}
      isFull={images.length >= maxImages}
      locked={locked}
      uploadFirst={uploadFirst}
      reorderable={props.imageReorderable ?? false}
      cardTitle={props.uploadCardTitle ?? '上传图片'}
      uploadLabel={props.uploadLabel ?? '上传参考图'}
      uploadNote={props.uploadNote ?? 'JPG / PNG / WEBP'}
      accept={accept}
      notice={notice}
      onFiles={addFiles}
      onStore={content.storeImages}
      onRemove={removeImage}
      onInsert={promptReadOnly || disabled ? undefined : insertReference}
    />
  );
  // The drop and paste handlers are attached just while images may be changed. A form with too
  // many images cannot be submitted, yet is not reported as empty.
  return (
    <WorkSettings
      {...(canChangeImages && drops)}
      fields={
        <>
          {uploadFirst && imageArea}
          {props.beforeConfigurationSlot}
          {props.promptSlot ?? (
            <>
              {!uploadFirst && imageArea}
              <ComposerPrompt
                ref={editor}
                prompt={prompt}
                images={images}
                history={content.history}
                placeholder={props.promptPlaceholder ?? defaultPlaceholder}
                readOnly={promptReadOnly}
                disabled={disabled}
                compact={props.compactPrompt ?? false}
                imageCount={showImageUpload && (props.showPromptImageCount ?? true) ? imageCount : undefined}
                expansion={{
                  variant: props.expansionVariant ?? 'default',
                  title: props.title ?? '多模态生图',
                  parameters: props.extraParameterSlot,
                }}
                onChange={content.changePrompt}
                onClear={content.clearPrompt}
              />
            </>
          )}
          <ComposerParameters {...props} />
          {props.extraParameterSlot}
        </>
      }
      dock={
        <ComposerActions
          {...props}
          canSubmit={Boolean(isReady) && !locked && !props.submitDisabled}
          isEmpty={!isReady && !hasContent}
          onSubmit={submit}
        />
      }
    />
  );
}
