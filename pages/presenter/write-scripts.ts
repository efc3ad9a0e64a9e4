/*
 * Has the service write or rewrite presenter scripts and puts the results into the drafts of the
 * page. Both paid actions check first whether they may run, then work inside work.during, wait for
 * the reply and hand its text to keep, which updates the list and perhaps the field. All state
 * lives in the view of the page and is changed through work. The two remaining actions only edit
 * the draft list and send nothing.
 */
import { reasonForSeller } from '../core/api/error-texts/cloud-failure.ts';
import { isRefusal, refusedPart } from '../core/api/transport/reply-envelope.ts';
import { Refusal } from '../core/base/refusal.ts';
import { paidText } from '../core/tasks/paid-text.ts';
import { formatExactPoints } from '../core/tasks/points.ts';
import type { AudioBatch } from './audio-batch.ts';
import { presenterErrorText } from './error-text.ts';
import type { PresenterBase } from './presenter-base.ts';
import { isServiceAddress, sentNumbers } from './presenter-form.ts';
import { replyField } from './reply-fields.ts';
import { makeDigitalHumanRequestId } from './request-journal.ts';
import { withDrafts, withFieldAdded, writtenDraft } from './script-list.ts';

const mostSellingPoints = 12;

/** Throws where there is none. */
function scriptOf(reply: unknown, missing: string): string {
  // A reply without text ends as a Refusal. Its message is the reason that the service gave, if
  // the reply is a refusal with a readable one, and otherwise the words of the caller.
  const text = replyField(reply, ['script', 'content', 'text', 'output']);
  if (text) return text;
  throw new Refusal((isRefusal(reply) && reasonForSeller(refusedPart(reply))) || missing);
}

const chargeOf = (reply: unknown) => replyField(reply, ['charged_points', 'chargedPoints']);

/** A comma inside a number, as of ¥1,299, parts nothing. */
const everySellingPoint = (text: string): string[] =>
  text
    .split(/[\r\n，;；]|(?<!\d),|,(?!\d{3}(?!\d))/)
    .map((point) => point.trim())
    .filter(Boolean);

/**
 * Keeps the order typed and cuts after the twelfth. From "¥1,299,防水" come two points, "¥1,299" and
 * "防水": the first comma has exactly three digits after it, the second has none.
 */
const sellingPointList = (text: string): string[] => everySellingPoint(text).slice(0, mostSellingPoints);

/** What the seller reads when the service won't get all of them. */
export const sellingPointNotice = (text: string): string =>
  everySellingPoint(text).length > mostSellingPoints
    ? `最多使用前 ${mostSellingPoints} 个卖点，其余请写在补充要求中`
    : '';

/** Texts that the service writes. They cost points, so each is in the list as soon as it is there. */
export function createScriptWriting(work: PresenterBase, { audiosDue }: Pick<AudioBatch, 'audiosDue'>) {
  const { apiClient, view, show, isWanted } = work;

  // Gives the first reason against generating, or an empty string. A closed channel comes before
  // faults in the form, since no input could help there.
  function refusal(): string {
    const { productName, productImage, sellingPoints } = view.getState();
    const closed = work.availability().refusals.script();
    if (closed) return closed;
    if (productImage && !isServiceAddress(productImage.url)) {
      return '商品图必须是服务端可访问的 http/https 地址，正式任务不支持本地路径或 base64。';
    }
    // With a picture neither a name nor selling points are required, so this has to come before
    // both of those checks.
    if (productImage) return '';
    if (!productName.trim()) return '请填写商品或主题名称，或上传商品图让 AI 识别。';
    return sellingPointList(sellingPoints).length > 0 ? '' : '请至少填写一个卖点，或上传商品图让 AI 识别卖点。';
  }

  /** All go into the list, and the first also into the field, if `fill` may. Gives the words for one that didn't. */
  function keep(texts: readonly string[], fill: ReturnType<PresenterBase['asked']>): string {
    // Without texts neither the list nor the field is touched, as when the first request of a run
    // has failed.
    const [first] = texts;
    if (!first) return '';
    // The list is changed first, because writtenDraft below looks for the text among the drafts.
    work.change((state) => ({ drafts: withDrafts(state, texts, 'ai') }));
    fill({ script: first });
    // The field is read back, since fill may have left it as it was. Then the message has to say
    // where the text is to be found.
    if (view.getState().script !== first) return '，放在文案清单中';
    work.change(({ drafts }) => ({ written: writtenDraft(drafts, first) }));
    return '';
  }

  async function generatePresenterScripts(): Promise<void> {
    const refused = refusal();
    if (refused) return show(refused, 'danger');
    await work.during('script', async () => {
      const form = view.getState();
      // Taken before the first request, so that it belongs to the form as it was when the seller
      // asked.
      const fill = work.asked();
      const typed = form.script.trim();
      // The field may be overwritten if it is empty or holds a text that is also a draft. Words
      // that the seller typed and hasn't added to the list would otherwise be lost.
      const mayReplace = typed === '' || form.drafts.some(({ text }) => text === typed);
      const { seconds, scriptCount } = sentNumbers(form);
      const productImageUrl = form.productImage?.url.trim();
      // Declared outside the try, so that texts received before a failure are still kept: if the
      // third of three requests fails, two go into the list.
      const texts: string[] = [];
      let charged = 0;
      let failure: unknown;
      try {
        // Requests run one after the other, and isWanted is asked before each, so no further one
        // is paid for once the result isn't wanted.
        for (let number = 1; number <= scriptCount && isWanted(); number++) {
          // This is false for a single script, and filter(Boolean) then leaves it out of the
          // requirement. An empty requirement disappears in the same way, without a blank line.
          const angle = scriptCount > 1 && `请生成第 ${number} 条不同角度的口播文案，避免和同批其他文案重复。`;
          const request = apiClient.generateDigitalHumanScript({
            script_type: form.scriptType,
            target_platform: form.platform,
            product_name: form.productName.trim(),
            selling_points: sellingPointList(form.sellingPoints),
            ...(productImageUrl && { product_image_url: productImageUrl }),
            user_requirement: [form.requirement.trim(), angle].filter(Boolean).join('\n'),
            target_duration_seconds: seconds,
            client_request_id: makeDigitalHumanRequestId('dh-script'),
          });
          const reply = await paidText(request);
          texts.push(scriptOf(reply, '服务端未返回口播文案。'));
          // The formatted charge is text, and Number makes the sum add up instead of joining
          // digits.
          charged += Number(formatExactPoints(chargeOf(reply)));
        }
      } catch (error) {
        failure = error;
      }
      if (!isWanted()) return;
      // Runs before the failure is shown, so paid texts are in the list whichever message follows.
      const place = keep(texts, mayReplace ? fill : () => {});
      const cost = charged > 0 ? `，本次消耗 ${formatExactPoints(charged)} 点` : '';
      if (failure) show(presenterErrorText(failure, 'AI 口播文案通道暂未开通，请联系管理员处理。'), 'danger');
      else show(`已生成 ${texts.length} 条文案${place}${cost}。`, 'success');
    });
  }

  async function rewritePresenterScript(): Promise<void> {
    // The script and the instruction are read once here, so the checks, the request and the later
    // comparison all use the same words.
    const { script, rewriteInstruction, platform } = view.getState();
    const closed = work.availability().refusals.script();
    if (closed) return show(closed, 'danger');
    if (!script.trim()) return show('请先填写或生成口播文案。', 'danger');
    if (!rewriteInstruction.trim()) return show('请填写改写要求。', 'danger');
    await work.during('rewrite', async () => {
      const fill = work.asked();
      try {
        const request = apiClient.rewriteDigitalHumanScript({
          current_script: script.trim(),
          rewrite_instruction: rewriteInstruction.trim(),
          target_platform: platform,
          target_duration_seconds: sentNumbers(view.getState()).seconds,
          client_request_id: makeDigitalHumanRequestId('dh-rewrite'),
        });
        const reply = await paidText(request);
        const place = keep([scriptOf(reply, '服务端未返回改写后的完整文案。')], fill);
        const charged = chargeOf(reply);
        const cost = charged && `，本次消耗 ${formatExactPoints(charged)} 点`;
        // A rewrite adds a draft and leaves the old one. If the old text is still due for audio,
        // the seller is told that both will be voiced.
        const isVoicedToo = audiosDue().some((order) => order.text === script.trim());
        show(`文案已改写${place}${cost}。${isVoicedToo ? '原文案仍在文案清单中，会一起配音。' : ''}`, 'success');
      } catch (error) {
        show(presenterErrorText(error, 'AI 改写通道暂未开通，请联系管理员处理。'), 'danger');
      }
    });
  }

  return {
    generatePresenterScripts,
    rewritePresenterScript,

    // Whether there is text is settled before the change, so the message doesn't depend on what
    // the change does to the field.
    addCurrentScriptToDrafts(): void {
      const hasText = view.getState().script.trim() !== '';
      if (hasText) work.change(withFieldAdded);
      if (hasText) show('已加入文案列表。', 'success');
      else show('请先填写或生成口播文案。', 'danger');
    },

    removeDraft: (id: string): void =>
      work.change(({ drafts }) => ({ drafts: drafts.filter((draft) => draft.id !== id) })),
  };
}
