/*
 * Drives the outfit page for the tests, and also its sister page for poses, which is reached by
 * passing another title. `open` enters the program and then shows the page, while `show` alone is
 * for a program that has been entered already. Steps that load materials end with `untilFree`, so
 * the next step meets a page that takes input. Results are read from the disk, not from the page.
 */
import { readdirSync } from 'node:fs';
import path from 'node:path';
import type { Locator, Page } from 'playwright';
import type { RunningProgram } from '../program/launch.ts';
import { ShellPage } from '../program/shell-page.ts';

const samples = path.join(import.meta.dirname, '../../service/samples');
export const samplePhotos = (names: readonly string[]) => names.map((name) => path.join(samples, name));

/** The page 批量换装, as a seller uses it. */
export class OutfitPage {
  readonly shell: ShellPage;
  readonly #program: RunningProgram;

  constructor(program: RunningProgram) {
    this.#program = program;
    this.shell = new ShellPage(program.page);
  }

  get page(): Page {
    return this.shell.page;
  }

  async open(title = '批量换装'): Promise<void> {
    await this.shell.enter();
    await this.show(title);
  }

  async show(title = '批量换装'): Promise<void> {
    await this.shell.navigation().getByRole('button', { name: title, exact: true }).click();
    // The heading proves that the page has changed; the form may still be busy, which is why
    // `untilFree` follows.
    await this.page.getByRole('heading', { name: title }).waitFor();
    await this.untilFree();
  }

  /** While materials are read or stored, no others can be chosen. */
  untilFree = (): Promise<void> => this.page.getByLabel('生成模型').and(this.page.locator(':enabled')).waitFor();

  async add(kind: '衣服' | '模特', names: readonly string[]): Promise<void> {
    await this.page.getByLabel(`本地批量添加${kind}`).setInputFiles(samplePhotos(names));
    // The message tells that the photos are stored, and only then is it worth waiting for the form
    // to be free again.
    await this.page.getByText('素材已保存在本地').waitFor();
    await this.untilFree();
  }

  /** How many pictures a piece gets. */
  count = (piece: string): Locator => this.page.getByRole('textbox', { name: `${piece} 的生成数量` });

  async chooseModel(model: string): Promise<void> {
    await this.page.getByLabel('生成模型').selectOption({ label: model });
  }

  /** The yellow button, whatever it says. */
  submit = (): Locator => this.page.locator('button[data-kind=spend]');

  /**
   * The text may stand anywhere in the card, and an empty state matches all cards.
   */
  cards = (state: string): Locator => this.page.getByRole('main').getByRole('listitem').filter({ hasText: state });

  /** Pictures in the seller's folder. */
  files(folder = 'outfit_batch'): string[] {
    // The folder may not exist before the first picture is saved. That counts as no files, so
    // polling can start early.
    try {
      const names = readdirSync(path.join(this.#program.home, 'Pictures/Pelorin/domestic', folder));
      return names.filter((name) => !name.startsWith('.'));
    } catch {
      return [];
    }
  }
}
