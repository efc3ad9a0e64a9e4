import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Locator, Page } from 'playwright';
import type { RunningProgram } from '../program/launch.ts';
import { ShellPage } from '../program/shell-page.ts';

const samples = path.join(import.meta.dirname, '../../service/samples');
const photo = (name: string) => path.join(samples, `${name}.jpg`);

/** How each page is filled, and what its main button is called. */
const pages = {
  // A best-seller, the own product, and two more best-sellers.
  hot_clone: {
    title: '一键复刻爆款',
    button: '开始生成',
    upload: '上传参考/商品图',
    photos: ['candle', 'thermos-white', 'stool', 'vase-sage'],
  },
  sku_image: {
    title: 'SKU 图片生成',
    button: '生成 SKU 图',
    upload: /^(上传)?商品图$/,
    photos: ['thermos-white'],
  },
  white: {
    title: '白底图',
    button: '开始生成',
    upload: '批量上传商品图',
    photos: ['shoe-amber', 'kettle', 'lamp-red', 'mug-sand', 'stool', 'vase-sage', 'candle'],
  },
};

export type OrderPageName = keyof typeof pages;

/** A page that orders several images with one press, as a seller uses it. */
export class OrderPage {
  readonly shell: ShellPage;
  readonly #program: RunningProgram;
  readonly #name: OrderPageName;

  constructor(program: RunningProgram, name: OrderPageName) {
    this.#program = program;
    this.#name = name;
    this.shell = new ShellPage(program.page);
  }

  get page(): Page {
    return this.shell.page;
  }

  async open(): Promise<void> {
    await this.shell.enter();
    // No entry leads to the page for clones.
    await this.#program.launchAgain(`plrn://navigate?page=${this.#name}`);
    await this.page.getByRole('heading', { name: pages[this.#name].title }).waitFor();
  }

  async fill(): Promise<void> {
    await this.bring(...pages[this.#name].photos.map(photo));
    if (this.#name === 'sku_image') await this.page.getByRole('checkbox', { name: '三支装' }).check();
  }

  /** Picks files in the place for the photos. */
  bring = (...files: string[]): Promise<void> =>
    this.page.getByLabel(pages[this.#name].upload, { exact: true }).setInputFiles(files);

  order = (): Promise<void> => this.shell.press(this.page.getByRole('button', { name: pages[this.#name].button }));

  chooseModel = (label: string): Promise<unknown> => this.page.getByLabel(/模型$/).selectOption({ label });

  /** A line beside the main button. */
  says = (text: string | RegExp): Locator => this.page.getByRole('complementary').getByText(text);

  /** Cards in that state. */
  cards = (state: string): Locator => this.page.getByRole('main').getByRole('listitem').filter({ hasText: state });

  /** Where the page saves. */
  get folder(): string {
    return path.join(this.#program.home, 'Pictures/Pelorin/domestic', this.#name);
  }

  /** Images in the seller's folder. */
  files = (): string[] => {
    try {
      return readdirSync(this.folder).filter((name) => !name.startsWith('.'));
    } catch {
      return [];
    }
  };

  /** Nothing can be saved into the folder until it is given back. */
  takeFolder(): () => void {
    mkdirSync(path.dirname(this.folder), { recursive: true });
    writeFileSync(this.folder, '');
    return () => rmSync(this.folder);
  }
}
