/*
 * Turns what a seller does on the pose page into calls for the tests and gives them two ways to
 * look at results: the pictures the page has loaded and the files under the program's home. `open`
 * or `turnTo` comes first, then a photo or a folder, then poses or a text, and `order` last.
 * Locators are looked up anew when used, so they can be kept across changes of the page.
 */
import { readdirSync } from 'node:fs';
import path from 'node:path';
import type { Locator, Page } from 'playwright';
import type { RunningProgram } from '../program/launch.ts';
import { ShellPage } from '../program/shell-page.ts';

export const drawings = path.join(import.meta.dirname, '../../service/samples/poses');

/** The page 模特换姿, as a seller uses it. */
export class PosePage {
  readonly shell: ShellPage;
  readonly #program: RunningProgram;

  constructor(program: RunningProgram) {
    this.#program = program;
    this.shell = new ShellPage(program.page);
  }

  get page(): Page {
    return this.shell.page;
  }

  async open(): Promise<void> {
    await this.shell.enter();
    await this.turnTo();
  }

  /**
   * Apart from `open`, so that a test can enter the shell and look at the files before this page
   * is shown.
   */
  async turnTo(): Promise<void> {
    await this.shell.navigation().getByRole('button', { name: '模特换姿', exact: true }).click();
    await this.page.getByRole('heading', { name: '模特换姿' }).waitFor();
  }

  async bringPhoto(photo = 'stand.jpg'): Promise<void> {
    await this.page.getByRole('button', { name: '选择图片来源' }).click();
    // The wait has to begin before the click, or the event could pass unheard; it is awaited only
    // after the click that causes it.
    const chooser = this.page.waitForEvent('filechooser');
    await this.page.getByRole('button', { name: '从电脑上传' }).click();
    await (await chooser).setFiles(path.join(drawings, photo));
  }

  bringFolder = (folder: string): Promise<void> => this.page.getByLabel('选择模特图文件夹').setInputFiles(folder);

  /** Pictures for poses of the seller's own, in the open library. */
  bringPoses = (...pictures: string[]): Promise<void> =>
    this.page
      .getByRole('dialog')
      .getByLabel('选择图片')
      .setInputFiles(pictures.map((name) => path.join(drawings, name)));

  /** 以图换姿, 文字换姿 or 智能换姿. */
  selectMode = (name: string): Promise<void> => this.page.getByText(name, { exact: true }).click();

  /**
   * Expects the library to be closed. The names are clicked in the order given, and each has to be
   * the label of a pose in view.
   */
  async choosePoses(...names: string[]): Promise<void> {
    await this.page.getByRole('button', { name: '打开姿势库' }).click();
    for (const name of names) await this.page.getByRole('button', { name: `${name}，选择姿势` }).click();
    await this.page.getByRole('button', { name: '确认选择' }).click();
  }

  start = (): Locator => this.page.getByRole('button', { name: '立即生成' });

  order = (): Promise<void> => this.shell.press(this.start());

  /** Cards in that state. */
  cards = (state: string): Locator => this.page.getByRole('main').getByRole('listitem').filter({ hasText: state });

  /** Results that the wall really shows. */
  pictures = (): Promise<number> =>
    this.page
      .getByRole('button', { name: '查看该姿势结果' })
      .locator('img')
      .evaluateAll((images: HTMLImageElement[]) => images.filter(({ naturalWidth }) => naturalWidth > 0).length);

  /** Results in the seller's folder. */
  files(): string[] {
    try {
      return readdirSync(path.join(this.#program.home, 'Pictures/Pelorin/domestic/result'));
    } catch {
      // The folder may not exist before the first save; that counts as no results, so tests can
      // poll from the start.
      return [];
    }
  }
}
