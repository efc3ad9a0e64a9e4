import { readdirSync } from 'node:fs';
import path from 'node:path';
import type { Locator, Page } from 'playwright';
import type { RunningProgram } from '../program/launch.ts';
import { ShellPage } from '../program/shell-page.ts';

const photos = path.join(import.meta.dirname, '../../service/samples');

/** Of the samples. */
export const photo = (name: string): string => path.join(photos, name);

/** Both pages for buyer shows, as a seller uses them. */
export class BuyerShowPages {
  readonly shell: ShellPage;
  readonly #program: RunningProgram;

  constructor(program: RunningProgram) {
    this.#program = program;
    this.shell = new ShellPage(program.page);
  }

  get page(): Page {
    return this.shell.page;
  }

  async open(name: '买家秀生成' | '买家秀批量', market?: '跨境电商'): Promise<void> {
    await this.shell.enter();
    if (market) await this.page.getByRole('banner').getByText(market).click();
    await this.shell.navigation().getByRole('button', { name, exact: true }).click();
    await this.page.getByRole('heading', { name, level: 1 }).waitFor();
  }

  button = (name: string | RegExp): Locator =>
    this.page.getByRole('main').getByRole('button', { name, exact: typeof name === 'string' });

  order = (name: string): Promise<void> => this.shell.press(this.button(name));

  says = (text: string | RegExp): Locator => this.page.getByRole('main').getByText(text).first();

  /** A file into the place that is called so. */
  bring = (place: string, ...files: string[]): Promise<void> =>
    this.page.getByLabel(place, { exact: true }).setInputFiles(files);

  fill = (label: string, text: string): Promise<void> => this.page.getByLabel(label, { exact: true }).fill(text);

  /** Photos that the page really shows, once the seller has come to them. */
  shownPhotos = async (): Promise<number> => {
    const photos = this.page.getByRole('button', { name: /^查看买家秀第/ });
    await photos.last().scrollIntoViewIfNeeded();
    return photos
      .locator('img')
      .evaluateAll((images: HTMLImageElement[]) => images.filter(({ naturalWidth }) => naturalWidth > 0).length);
  };

  /** Number of photos in each folder of a page, by the last part of the folder's name. */
  files(page: string, market = 'domestic'): Record<string, number> {
    const root = path.join(this.#program.home, 'Pictures/Pelorin', market, page);
    const counts: Record<string, number> = {};
    for (const { parentPath, name } of entriesBelow(root)) {
      const folder = path.basename(parentPath);
      // What an interrupted save has left lies hidden.
      if (![folder, name].some((part) => part.startsWith('.'))) counts[folder] = (counts[folder] ?? 0) + 1;
    }
    return counts;
  }
}

function entriesBelow(root: string) {
  try {
    return readdirSync(root, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  } catch {
    return [];
  }
}
