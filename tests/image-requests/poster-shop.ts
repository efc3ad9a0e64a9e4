import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import react from '@vitejs/plugin-react';
import { build } from 'vite';
import { afterAll, beforeAll } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram, type RunningProgram } from '../program/launch.ts';
import { until } from '../program/until.ts';

let folder = '';
beforeAll(async () => {
  folder = mkdtempSync(path.join(os.tmpdir(), 'plrn-poster-'));
  await build({
    root: path.join(import.meta.dirname, 'page'),
    base: './',
    plugins: [react()],
    logLevel: 'error',
    build: { outDir: path.join(folder, 'page'), target: 'chrome140' },
  });
});
afterAll(() => rmSync(folder, { recursive: true }));

interface OpenOptions {
  account?: string;
  /** How far the computer's clock has jumped. */
  ahead?: number;
}

/** A seller with a service and an output folder of their own, whose program shows the poster page of these tests. */
export class PosterShop {
  readonly service: Service;
  readonly #outputFolder: string;
  #program: RunningProgram | undefined;

  private constructor(service: Service, outputFolder: string) {
    this.service = service;
    this.#outputFolder = outputFolder;
  }

  static async open(): Promise<PosterShop> {
    const home = mkdtempSync(path.join(folder, 'shop-'));
    const service = await startService({ folder: path.join(home, 'service') });
    service.state.taskMs = 0;
    return new PosterShop(service, path.join(home, 'pictures'));
  }

  /** Starts the program, signs in and opens the page; after a crash with what that left on the disk. */
  async start({ account = 'demo', ahead = 0 }: OpenOptions = {}): Promise<void> {
    const address = pathToFileURL(path.join(folder, 'page/index.html'));
    address.search = String(new URLSearchParams({ account, folder: this.#outputFolder, ahead: String(ahead) }));
    this.#program = await launchProgram({
      service: this.service,
      environment: { PLRN_DEV_SERVER_URL: address.href },
      ...(this.#program && { home: this.#program.home }),
    });
    await this.page.getByText('点/张').waitFor();
  }

  get page() {
    if (!this.#program) throw new Error('The program has not been started');
    return this.#program.page;
  }

  press = () => this.page.getByRole('button', { name: '生成' }).click();
  statuses = () => this.page.getByRole('listitem').allTextContents();
  message = async () => (await this.page.getByRole('status').textContent()) ?? '';

  /** Whether the text is in what the page keeps beyond its life. */
  hasStored = (text: string) =>
    this.page.evaluate((part) => Object.values(localStorage).some((entry) => entry.includes(part)), text);

  get charges() {
    return this.service.state.records.charges;
  }

  pictures(): string[] {
    try {
      return readdirSync(this.#outputFolder).filter((name) => !name.startsWith('.'));
    } catch {
      return [];
    }
  }

  untilOnDisk = () => this.#program?.untilOnDisk();

  /** Host and browser die at once; the service and the network are in order again afterwards. */
  async crash(): Promise<void> {
    await this.#program?.crash();
    this.service.faults.clear();
  }

  /** Resolves once every paid picture is in the folder and no request is open but one that never arrived. */
  async untilSettled(): Promise<void> {
    await until(async () => (await this.statuses()).every((status) => status === '提交中'));
    await until(() => this.pictures().length === this.charges.length);
  }

  async close(): Promise<void> {
    await this.#program?.crash();
    await this.service.stop();
  }
}
