/*
 * Drives the package page by its visible labels and reads what the program saved from the disk.
 * Clicks and typing go through a `ShellPage` on the program's window, while results are listed
 * from a folder under the program's home. `open` has to come before the methods that touch the
 * page; the methods that list folders work without it and give empty results until something is
 * saved.
 */
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright';
import type { RunningProgram } from '../program/launch.ts';
import { ShellPage } from '../program/shell-page.ts';

const photos = path.join(import.meta.dirname, '../../service/samples');

/** The package page, as a seller uses it. */
export class PackagePage {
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
    await this.shell.navigation().getByRole('button', { name: '一键商品素材包' }).click();
    await this.page.getByText('当前日志').waitFor();
  }

  /** Products by their photos among the samples. */
  async fill(products: Record<string, string>): Promise<void> {
    // `Object.values` and `Object.keys` share one order, so the nth name meets the nth photo as
    // long as the page lists products in the order of the files.
    const files = Object.values(products).map((photo) => path.join(photos, photo));
    await this.page.getByLabel('批量上传商品图').setInputFiles(files);
    const names = this.page.getByRole('textbox', { name: '商品名', exact: true });
    for (const [index, name] of Object.keys(products).entries()) await names.nth(index).fill(name);
  }

  chooseModel = (label: string) => this.page.getByLabel('图片模型').selectOption({ label });
  openStep = (name: string): Promise<void> => this.page.getByRole('tab', { name }).click();

  start = async (): Promise<void> => {
    await this.openStep('执行');
    await this.shell.press(this.page.getByRole('button', { name: '开始生成' }));
  };

  get #root(): string {
    return path.join(this.#program.home, 'Pictures/Pelorin/domestic/product_package');
  }

  productFolders = (): string[] => entriesOf(this.#root);

  /** Every picture in the folders of the products. */
  pictures = (): string[] =>
    entriesOf(this.#root).flatMap((product) =>
      entriesOf(path.join(this.#root, product)).flatMap((step) => entriesOf(path.join(this.#root, product, step))),
    );

  /** Each product's folders with the number of their pictures, and its reports, by the name of the product. */
  folders(): Record<string, string> {
    const root = this.#root;
    return Object.fromEntries(
      entriesOf(root).map((folder) => {
        // A name with an extension counts as a file and stays as it is; a folder `main` with three
        // pictures becomes `main 3`.
        const parts = entriesOf(path.join(root, folder)).map((entry) =>
          path.extname(entry) ? entry : `${entry} ${entriesOf(path.join(root, folder, entry)).length}`,
        );
        // Cuts at the first underscore that is followed by eight digits and another one:
        // `cup_12345678_a` becomes `cup`.
        return [folder.replace(/_\d{8}_.*$/, ''), parts.sort().join(', ')];
      }),
    );
  }

  /** The text report of a product. */
  report(name: string): string {
    const folder = entriesOf(this.#root).find((entry) => entry.startsWith(`${name}_`)) ?? '';
    return readFileSync(path.join(this.#root, folder, 'report.txt'), 'utf8');
  }
}

/** Without what a save is still writing. */
function entriesOf(folder: string): string[] {
  try {
    return readdirSync(folder).filter((name) => !name.startsWith('.'));
  } catch {
    // A folder that doesn't exist yet counts as empty, so a test can poll before the first save. A
    // plain file ends here too, which lets `pictures` pass over reports.
    return [];
  }
}
