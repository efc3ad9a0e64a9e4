/*
 * Takes the seller's product picture and portrait, uploads them and puts them into the page's
 * state, and has the portrait checked by the service on request. Each action first refuses what it
 * can't use, then works inside `work.during` under its own name, and tells the outcome through
 * `show`. The check works on the portrait that an upload left in the view, so the upload comes
 * first.
 */
import { reasonForSeller } from '../core/api/error-texts/cloud-failure.ts';
import { generalFailure } from '../core/api/error-texts/customer-message.ts';
import { isRefusal, refusedPart } from '../core/api/transport/reply-envelope.ts';
import { Refusal } from '../core/base/refusal.ts';
import { takeFiles } from '../forms/images/take-files.ts';
import { presenterErrorText } from './error-text.ts';
import type { PresenterBase } from './presenter-base.ts';
import { isServiceAddress, type UploadedImage } from './presenter-form.ts';
import { replyField, replyFlag } from './reply-fields.ts';

/** The first picture of what was chosen or dropped. What the seller reads of it also tells that the others weren't taken. */
function onePicture(files: readonly File[]) {
  // With nothing usable `taken[0]` is undefined, which the callers must test before they upload.
  const { taken, leftOut } = takeFiles(files, 'image/*', 1);
  return { file: taken[0], withLeftOut: (text: string) => (leftOut ? `${text}${leftOut}。` : text) };
}

/**
 * This text is also a mark: `removeProductImage` knows its own notice by this beginning.
 */
const productReadyText = '商品图已就绪，AI 生成文案时会识别商品类型、卖点和使用场景。';

/** The seller's pictures: the product for the texts, the person for the videos. */
export function createImageUploads(work: PresenterBase) {
  const { apiClient, view, show } = work;

  async function upload(file: File, failedText: string): Promise<UploadedImage> {
    const [url] = await work.upload(apiClient, [file], 'reference');
    // A reply without an address is turned into an error, so that it takes the same way to the
    // seller as a failed upload.
    if (!url) throw new Error(failedText);
    return { url, name: file.name };
  }

  return {
    async uploadProductImage(files: readonly File[]): Promise<void> {
      const { file, withLeftOut } = onePicture(files);
      if (!file) return show('请上传 JPG、PNG 或 WebP 商品图片。', 'danger');
      await work.during('product_image', async () => {
        // Fetched before the wait for the upload, so it belongs to the moment of the press. The
        // address goes in through it and not straight into the state.
        const fill = work.asked();
        try {
          fill({ productImage: await upload(file, '商品图上传失败，请稍后重试。') });
          show(withLeftOut(productReadyText), 'success');
        } catch (error) {
          show(presenterErrorText(error), 'danger');
        }
      });
    },

    removeProductImage(): void {
      work.change({ productImage: undefined });
      // Compared by its beginning, because a sentence about left-out files may follow. Other
      // notices stay.
      if (view.getState().notice?.text.startsWith(productReadyText)) view.setState({ notice: undefined });
    },

    async uploadAvatarImage(files: readonly File[]): Promise<void> {
      const { file, withLeftOut } = onePicture(files);
      if (!file) return show('请上传 JPG、PNG 或 WebP 图片。', 'danger');
      await work.during('avatar', async () => {
        // The earlier verdict was about the earlier picture, so it goes before the new upload
        // starts.
        view.setState({ portraitCheck: undefined });
        const fill = work.asked();
        try {
          const portrait = await upload(file, '图片上传失败，请稍后重试。');
          fill({ portrait });
          // That of an earlier video may have been taken meanwhile.
          if (view.getState().portrait === portrait) show(withLeftOut('数字人图片已就绪，可进行质检。'), 'success');
        } catch (error) {
          show(presenterErrorText(error), 'danger');
        }
      });
    },

    /** Advice only: a picture that doesn't pass can be used all the same. */
    async checkAvatarImage(): Promise<void> {
      const closed = work.availability().refusals.portraitCheck();
      if (closed) return show(closed, 'danger');
      const { portrait } = view.getState();
      if (!portrait || !isServiceAddress(portrait.url)) return show('请先上传图片后再质检。', 'danger');
      await work.during('avatar_check', async () => {
        try {
          const reply = await apiClient.checkDigitalHumanAvatar({ image_url: portrait.url });
          // A verdict on a picture that was replaced during the check is dropped. The objects are
          // compared, so the same file uploaded again counts as another picture.
          if (view.getState().portrait !== portrait) return;
          const passed = replyFlag(reply, ['passed']);
          // A reply that gives a verdict is never treated as a refusal, even if the verdict is
          // negative. Only one without `passed` is examined for it.
          if (passed === undefined && isRefusal(reply)) {
            throw new Refusal(reasonForSeller(refusedPart(reply)) || generalFailure);
          }
          // A reply with neither a verdict nor a refusal counts as not passed.
          const hasPassed = passed === true;
          view.setState({ portraitCheck: { hasPassed } });
          const text = replyField(reply, ['message'], hasPassed ? '图片可用。' : '图片未通过质检。');
          show(text, hasPassed ? 'success' : 'danger');
        } catch (error) {
          show(presenterErrorText(error), 'danger');
        }
      });
    },
  };
}
