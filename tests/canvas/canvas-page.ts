import { readdirSync } from 'node:fs';
import path from 'node:path';
import type { Locator, Page } from 'playwright';
import type { RunningProgram } from '../program/launch.ts';
import { ShellPage } from '../program/shell-page.ts';

const samples = path.join(import.meta.dirname, '../../service/samples');

/** The cards of `orderGrid`. */
export const gridTitle = '分镜-关键帧';

/** The canvas, as a seller uses it. */
export class CanvasPage {
  readonly shell: ShellPage;
  readonly #program: RunningProgram;

  constructor(program: RunningProgram) {
    this.#program = program;
    this.shell = new ShellPage(program.page);
  }

  get page(): Page {
    return this.shell.page;
  }

  /** Signs in and shows the list of canvases. */
  async enter(): Promise<void> {
    await this.shell.enter();
    await this.shell.navigation().getByRole('button', { name: '创作画布', exact: true }).click();
    await this.page.getByRole('heading', { name: '我的创作' }).waitFor();
  }

  async create(title: string): Promise<void> {
    await this.page.getByRole('button', { name: '新建' }).click();
    await this.page.getByLabel('画布名称').fill(title);
    await this.page.getByLabel('画布名称').press('Enter');
  }

  /** Signs in and opens the canvas with this title. */
  async open(title: string): Promise<void> {
    await this.enter();
    await this.openFromList(title);
  }

  async openFromList(title: string): Promise<void> {
    await this.page.getByRole('button', { name: `打开画布：${title}` }).click();
    await this.page.getByRole('textbox', { name: '画布名称' }).waitFor();
  }

  async leave(): Promise<void> {
    await this.page.getByRole('button', { name: '打开项目菜单' }).click();
    await this.page.getByRole('menuitem', { name: '全部画布' }).click();
  }

  /** An entry of the menu of new cards. */
  async insert(entry: string): Promise<void> {
    await this.page.getByRole('button', { name: '添加节点' }).click();
    await this.page.getByRole('menuitem', { name: entry, exact: true }).click();
  }

  /** An entry that asks for a file. */
  async insertMedia(entry: string, file?: string): Promise<void> {
    const chooser = this.page.waitForEvent('filechooser');
    await this.insert(entry);
    await (await chooser).setFiles(file ? path.join(samples, file) : []);
  }

  /** A new card for a picture or video. Without a file it stays empty. */
  async addMedia(kind: '图片' | '视频', title: string, file?: string): Promise<void> {
    await this.insertMedia(kind, file);
    await this.rename(`${kind}节点`, title);
    if (file)
      await this.card(title)
        .locator(kind === '图片' ? 'img' : 'video')
        .first()
        .waitFor();
  }

  async addText(title: string, text: string): Promise<void> {
    await this.insert('文本');
    await this.rename('文本节点', title);
    await this.card(title).getByLabel('节点正文').fill(text);
    await this.card(title).getByLabel('节点正文').press('Escape');
  }

  async rename(old: string, title: string): Promise<void> {
    await this.card(old).getByText(old).dblclick();
    await this.page.keyboard.type(title);
    await this.page.keyboard.press('Enter');
    await this.card(title).waitFor();
  }

  card = (title: string): Locator => this.page.getByRole('article', { name: title, exact: true });

  /** In pixels of the window. */
  async placeOf(title: string): Promise<{ x: number; y: number; width: number; height: number }> {
    const box = await this.card(title).boundingBox();
    if (!box) throw new Error(`The card ${title} doesn't show`);
    return box;
  }

  /** Pulls a line out of one card and lets it go over the other. */
  async join(source: string, target: string): Promise<void> {
    const lines = await this.#lines();
    await this.card(source).hover();
    await this.card(source).locator('[data-port=right]').hover();
    await this.page.mouse.down();
    await this.card(target).hover({ force: true });
    await this.page.mouse.up();
    await this.page.waitForFunction((count) => document.querySelectorAll('[data-edge-id]').length > count, lines);
  }

  #lines = () => this.page.locator('[data-edge-id]').count();

  /** Selects the card by its name, which holds no control. */
  select = (title: string): Promise<void> => this.card(title).getByText(title).click();

  /** Writes what an image card is to show, and adds a picture to go by. */
  async instruct(title: string, prompt: string, photo?: string): Promise<void> {
    await this.select(title);
    const direct = this.page.getByRole('button', { name: '直接生成图片' });
    const instruction = this.page.getByPlaceholder('请输入您的指令').last();
    await direct.or(instruction).first().waitFor();
    if (await direct.isVisible()) await direct.click();
    await instruction.fill(prompt);
    if (photo) await this.page.locator('input[type=file]').setInputFiles(path.join(samples, photo));
  }

  /** Takes the card by the sign before its name, and lets go of that at a place in the window. */
  async dragTo(title: string, x: number, y: number): Promise<void> {
    await this.card(title).locator('header svg').hover();
    await this.page.mouse.down();
    await this.page.mouse.move(x, y, { steps: 4 });
    await this.page.mouse.up();
  }

  /** A press on the empty board, below the bar at its top. */
  unselect = (): Promise<void> => this.page.mouse.click(400, 70);

  async run(title: string): Promise<void> {
    await this.select(title);
    await this.tool('运行').click();
  }

  /** Key frames of the board's first video, on so many new cards. */
  async orderGrid(count: number): Promise<void> {
    await this.page.getByRole('button', { name: '剪辑', exact: true }).click();
    const panel = this.page.getByRole('region', { name: '剪辑' });
    await panel.getByRole('button', { name: '抽帧', exact: true }).first().click();
    await panel.getByLabel('网格图').click();
    await this.page.getByRole('option', { name: `网格图 ${count} 张` }).click();
    await panel.getByRole('button', { name: '关键帧', exact: true }).click();
  }

  /** The tools over the selected card. */
  tool = (name: string): Locator => this.page.getByRole('toolbar', { name: '节点操作' }).getByRole('button', { name });

  /** Where every card stands and what it shows. */
  cards(): Promise<{ title: string | null; place: string; media: string }[]> {
    return this.page.getByRole('article').evaluateAll((cards) =>
      cards.map((card) => ({
        title: card.getAttribute('aria-label'),
        place: (card as HTMLElement).style.cssText,
        media: card.querySelector('textarea')?.value ?? card.querySelector<HTMLImageElement>('img, video')?.src ?? '',
      })),
    );
  }

  /** What lies in the seller's folder. */
  files(): string[] {
    try {
      return readdirSync(path.join(this.#program.home, 'Pictures/Pelorin/domestic/result'));
    } catch {
      return [];
    }
  }
}
