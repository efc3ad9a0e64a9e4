/*
 * Shows the image composer inside the gallery's work page, in a situation picked by one word. That
 * word decides the starting pictures and text, the loading flag, the kind of expansion and what
 * stands in the toolbar and the footer. Pictures, prompt, model, ratio and count are held here and
 * handed down with their setters, so the composer can be operated; submitting sends nothing and
 * only shows the prompt.
 */
import { useEffect, useState } from 'react';
import { type ComposerImage, labelReferenceImages } from '../forms/composer/composer-image.ts';
import { MultimodalImageComposer } from '../forms/composer/multimodal-image-composer.tsx';
import { OutputDirectoryField } from '../forms/fields/output-directory-field.tsx';
import { Button, SavePlace } from '../ui/index.ts';
import { ImagePage } from './image-page.tsx';
import { picture } from './pictures.ts';

const options = (...values: string[]) => values.map((value) => ({ value, label: value }));

/**
 * The role is set here, while label and token go in blank and the list passes through
 * `labelReferenceImages` as a whole. `?? ''` keeps `url` a string when `picture` has no address
 * for a name.
 */
const products = labelReferenceImages(
  ['shoe-white', 'thermos-white', 'lamp-white'].map(
    (name): ComposerImage => ({
      id: name,
      url: picture(name) ?? '',
      fileName: `${name}.jpg`,
      role: 'product',
      label: '',
      insertedToken: '',
    }),
  ),
);
/**
 * The bracketed token names a picture by its label, so this text belongs with `products`: the two
 * are shown together or left out together.
 */
const text = '让[参考图:商品图1]立在薄荷绿的纸背景上，左侧柔光，投影清晰，保留鞋带和缝线细节，画面右上留出标题位置。';

/** The composer in its page. `state` is "filled", "empty", "busy", "expanded", "canvas" or "upload". */
export function ComposerExample({ state }: { state: string }) {
  // Read only for the first values of the two states below. A later change of `state` wouldn't
  // refill or clear them. An unknown word gives the filled composer.
  const isEmpty = state === 'empty' || state === 'upload';
  const [images, setImages] = useState(isEmpty ? [] : products);
  const [prompt, setPrompt] = useState(isEmpty ? '' : text);
  const [model, setModel] = useState('Ombrix2.5');
  const [ratio, setRatio] = useState('1:1');
  // The count is a number but its options carry strings, so 4 is offered as the value "4" with the
  // label "4 张".
  const [count, setCount] = useState(4);
  // Takes the place of the price hint under the composer. A submission with an empty prompt leaves
  // the hint standing.
  const [sent, setSent] = useState('');
  // Expansion is reached through the button that a user would press, found by its exact text 展开.
  // An effect is needed because the button exists only after mounting. The search covers the whole
  // document and takes the first match; without a match nothing happens.
  useEffect(() => {
    const buttons = [...document.querySelectorAll('button')];
    if (state === 'expanded' || state === 'canvas') buttons.find(({ textContent }) => textContent === '展开')?.click();
  }, [state]);
  return (
    <ImagePage
      settings={
        <MultimodalImageComposer
          title="图片生成"
          submitLabel="立即生成图片"
          imagesValue={images}
          onImagesChange={setImages}
          promptValue={prompt}
          onPromptChange={setPrompt}
          imageReorderable
          uploadFirst={state === 'upload'}
          loading={state === 'busy'}
          expansionVariant={state === 'canvas' ? 'canvas' : 'default'}
          model={model}
          modelOptions={options('Ombrix2.0', 'Ombrix2.5', 'Ombrix3.0')}
          onModelChange={setModel}
          ratio={ratio}
          ratioOptions={options('1:1', '3:4', '16:9')}
          onRatioChange={setRatio}
          resolution="2K"
          resolutionOptions={options('1K', '2K')}
          format="JPEG"
          formatOptions={[{ value: 'JPEG', label: 'JPEG', disabled: true, title: '暂不支持选择输出格式' }]}
          count={count}
          countOptions={[1, 2, 3, 4].map((value) => ({ value: String(value), label: `${value} 张` }))}
          onCountChange={setCount}
          onSubmit={(submission) => setSent(submission.prompt)}
          toolbarActionSlot={
            state !== 'upload' && (
              <SavePlace path="D:\素材\Pelorin\domestic\图片生成">
                <Button size="xs" aria-label="选择图片保存位置">
                  选择
                </Button>
                <Button size="xs">保存结果</Button>
              </SavePlace>
            )
          }
          footerSlot={
            state === 'upload' ? (
              <OutputDirectoryField page="pose_studio" businessMode="domestic" hint="成品自动保存到此目录" />
            ) : (
              <p className="hint">{sent || '每成功 1 张 1.00 点，实际扣点以服务端为准'}</p>
            )
          }
          estimatedPointsLabel={state === 'upload' ? '1.50 点/张' : ''}
        />
      }
    />
  );
}
