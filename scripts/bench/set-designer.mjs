/*
 * Measures what a key costs in the prompt of the last row of a full set, compared with an empty
 * page element of the same kind of use. Photos, the number of pictures and a long prompt are put
 * in first, so typing happens with the page at its fullest. The same function then types into the
 * row and into a bare text area on the same page, so the two differ only in what the page does
 * with each key.
 */
import { startService } from '../../service/service.ts';
import { launchProgram } from '../../tests/program/launch.ts';
import { SetDesigner } from '../../tests/sets/set-designer.ts';

const keys = 100;
const longPrompt = '立在浅灰石台中央，占画面六成，平视略俯，左上柔光为主光，右侧窄轮廓光勾出瓶身质感。'.repeat(12);

/** Typing into the last row of a full set, beside the same keys in a bare text area on the same page. */
export async function prepare() {
  const service = await startService({ samples: 'service/samples' });
  const program = await launchProgram({ service, entry: 'dist/host/chromium.js' });
  const sets = new SetDesigner(program);
  const { page } = sets;
  await sets.open();
  await sets.addPhotos('thermos-white.jpg', 'mug-sand.jpg', 'vase-sage.jpg', 'lamp-red.jpg', 'stool.jpg');
  // Row 12 must exist before the next line can write to it.
  await sets.choose('套图数量', '12 张');
  await sets.write(12, `@图片1 ${longPrompt}`);
  await page.evaluate(() => {
    const bare = document.createElement('textarea');
    bare.id = 'bare';
    // The fixed position keeps the text area out of the page's flow, so typing there does not move
    // the rows of the set.
    bare.style.cssText = 'position: fixed; inset: auto 0 0 auto; height: 82px';
    document.querySelector('main').append(bare);
  });

  const type = (selector) =>
    page.evaluate(
      async ({ target, count }) => {
        const field = document.querySelector(target);
        // The command below inserts text wherever the focus is, so the field must have it first.
        field.focus();
        for (let key = 0; key < count; key += 1) {
          // Unlike setting the value, this fires the input events that the page listens to.
          document.execCommand('insertText', false, '字');
          // Lets updates that wait in the microtask queue run before the layout is read.
          await Promise.resolve();
          // Asking for the position makes the browser lay out the page now, so that each key bears
          // the cost of its own layout.
          field.getBoundingClientRect();
        }
      },
      { target: selector, count: keys },
    );
  return {
    measurements: [
      {
        name: `${keys} keys in row 12 of a full set`,
        own: () => type('[aria-label="第 12 张提示词"]'),
        bare: () => type('#bare'),
      },
    ],
    async cleanUp() {
      await program.closeWindow();
      await service.stop();
    },
  };
}
