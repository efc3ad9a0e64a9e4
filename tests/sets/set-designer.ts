import { readdirSync } from 'node:fs';
import path from 'node:path';
import type { Locator, Page } from 'playwright';
import type { RunningProgram } from '../program/launch.ts';
import { ShellPage } from '../program/shell-page.ts';

const photos = path.join(import.meta.dirname, '../../service/samples');

/** The page for product sets, as a seller uses it. */
export class SetDesigner {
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
    await this.shell.navigation().getByRole('button', { name: '商品套图', exact: true }).click();
    await this.prompt(1).waitFor();
  }

  async addPhotos(...names: string[]): Promise<void> {
    const files = names.map((name) => path.join(photos, name));
    await this.page.locator('input[type=file]:visible').first().setInputFiles(files);
    await this.page.getByRole('button', { name: `替换@图片${names.length}` }).waitFor();
  }

  /** Of the whole set, such as 模型. */
  choose = (name: string, label: string | RegExp): Promise<unknown> =>
    this.page.getByLabel(name, { exact: true }).selectOption({ label: String(label) });

  prompt = (index: number): Locator => this.page.getByRole('textbox', { name: `第 ${index} 张提示词`, exact: true });

  async write(count: number, text = '放在晨光里'): Promise<void> {
    for (let index = 1; index <= count; index += 1) await this.prompt(index).fill(`${text}，第 ${index} 屏`);
  }

  button = (name: string): Locator => this.page.getByRole('button', { name, exact: true });

  order = (): Promise<void> => this.shell.press(this.button('生成套图'));

  /** Its button takes no click before the pointer has rested there. */
  async makeAnew(index: number): Promise<void> {
    await this.button(`第 ${index} 张生成结果`).hover();
    await this.button(`重新生成第 ${index} 张图片`).hover();
    await this.button(`重新生成第 ${index} 张图片`).click();
  }

  /** A line above the main button. */
  says = (text: string | RegExp): Locator => this.page.getByRole('main').getByText(text);

  /** What the head says, such as 生成中 5/12. */
  state = (): Locator => this.page.getByRole('status', { name: '套图状态' });

  /** Pictures that the rows really show. */
  pictures = (): Promise<number> =>
    this.page
      .getByRole('button', { name: /^第 \d+ 张生成结果$/ })
      .locator('img')
      .evaluateAll((images: HTMLImageElement[]) => images.filter(({ naturalWidth }) => naturalWidth > 0).length);

  /** Files in the seller's folder, by the folder of their set. */
  files(): string[][] {
    const root = path.join(this.#program.home, 'Pictures/Pelorin/domestic/result');
    const namesIn = (folder: string) => {
      try {
        return readdirSync(folder).filter((name) => !name.startsWith('.'));
      } catch {
        return [];
      }
    };
    return namesIn(root).map((folder) => namesIn(path.join(root, folder)));
  }
}
