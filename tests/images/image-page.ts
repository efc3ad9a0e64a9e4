/*
 * Wraps the image page in the steps a seller takes: sign in, fill the form, order, and look at the
 * results. Elements are found by their visible names and roles, while `files` bypasses the page
 * and reads the folder in the program's home. `open` has to come first, as the other steps expect
 * the image page to be showing.
 */
import { readdirSync } from 'node:fs';
import path from 'node:path';
import type { Locator, Page } from 'playwright';
import type { RunningProgram } from '../program/launch.ts';
import { ShellPage } from '../program/shell-page.ts';

const photos = path.join(import.meta.dirname, '../../service/samples');

interface Order {
  model: string;
  count?: number;
  prompt?: string;
  /** Of the samples. */
  photo?: string;
}

/** The image page, as a seller uses it. */
export class ImagePage {
  readonly shell: ShellPage;
  readonly #program: RunningProgram;

  constructor(program: RunningProgram) {
    this.#program = program;
    this.shell = new ShellPage(program.page);
  }

  get page(): Page {
    return this.shell.page;
  }

  /**
   * Either the folder question or the signed-in account appears, and the wait takes whichever is
   * there; `first` keeps Playwright from failing when both are. `isVisible` answers at once
   * without waiting, so it means something only after that wait.
   */
  async open(password?: string): Promise<void> {
    await this.shell.signIn('demo', password);
    const folderQuestion = this.page.getByRole('button', { name: '使用当前路径' });
    // Asked once for each computer.
    await folderQuestion.or(this.shell.account('演示店铺')).first().waitFor();
    if (await folderQuestion.isVisible()) await folderQuestion.click();
    await this.show();
  }

  async show(): Promise<void> {
    await this.shell.navigation().getByRole('button', { name: '图片生成', exact: true }).click();
    await this.page.getByRole('heading', { name: '图片生成' }).waitFor();
  }

  get prompt(): Locator {
    return this.page.getByRole('textbox', { name: '生成提示词' });
  }

  /**
   * Without a photo the order is made from the text alone. The count must be one the form offers,
   * since it is chosen by its label: 4 becomes '4 张'.
   */
  async fill({ model, count = 4, prompt = '放在晨光里', photo }: Order): Promise<void> {
    if (photo) await this.page.locator('input[type=file]').first().setInputFiles(path.join(photos, photo));
    await this.prompt.fill(prompt);
    await this.page.getByLabel('模型').selectOption({ label: model });
    await this.page.getByLabel('生成张数').selectOption({ label: `${count} 张` });
  }

  /**
   * An arrow function, so that tests can hand it on as a plain callback, for example as the start
   * of a crash point, and it still knows its page.
   */
  generate = (): Promise<void> => this.shell.press(this.page.getByRole('button', { name: '立即生成图片' }));

  /** Cards in that state. */
  cards = (state: string): Locator => this.page.getByRole('main').getByRole('listitem').filter({ hasText: state });

  /** Results that the wall really shows. */
  pictures = (): Promise<number> =>
    this.page
      .getByRole('button', { name: /^图片生成结果/ })
      .locator('img')
      .evaluateAll((images: HTMLImageElement[]) => images.filter(({ naturalWidth }) => naturalWidth > 0).length);

  /** Images in the seller's folder. */
  files(): string[] {
    // Names come back unfiltered, including the hidden ones of writes in progress. Callers that
    // count finished images must leave those out.
    try {
      return readdirSync(path.join(this.#program.home, 'Pictures/Pelorin/domestic/multi_image'));
    } catch {
      // The folder is missing until something has been saved, which counts as no images, so
      // callers can poll from the start.
      return [];
    }
  }
}
