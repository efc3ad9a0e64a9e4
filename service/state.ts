import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Clock } from './clock.ts';
import { firstRecords } from './first-records.ts';
import type { Account, Charge, GenerationTask, Hundredths, Records } from './records.ts';

/** Everything the service knows, in one place. With a folder of its own it is still known after a restart. */
export class ServiceState {
  readonly records: Records;
  readonly folder: string;
  readonly clock: Clock;
  /** How long a generation takes. */
  taskMs = 4000;
  private isClosed = false;
  private saving: NodeJS.Timeout | undefined;

  private constructor(folder: string, clock: Clock) {
    this.folder = folder;
    this.clock = clock;
    const file = this.file();
    this.records = existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as Records) : firstRecords(clock.iso());
    // Whoever let the time run ahead finds it there again: no task lies in the future.
    const newest = this.records.tasks.at(-1)?.createdAt ?? 0;
    clock.advance(Math.max(0, newest - clock.now()));
  }

  static async open(clock: Clock, folder?: string): Promise<ServiceState> {
    const home = folder ?? (await mkdtemp(path.join(tmpdir(), 'service-')));
    mkdirSync(path.join(home, 'media'), { recursive: true });
    return new ServiceState(home, clock);
  }

  private file(): string {
    return path.join(this.folder, 'state.json');
  }

  /** Nothing is stored after this: whoever stops the service may remove its folder. */
  close(): void {
    if (this.saving) this.store();
    this.isClosed = true;
  }

  /** Each time all records are written, so what many requests change at once is written together. */
  save(): void {
    if (!this.isClosed) this.saving ??= setTimeout(() => this.store(), 50);
  }

  private store(): void {
    clearTimeout(this.saving);
    this.saving = undefined;
    const draft = `${this.file()}.new`;
    writeFileSync(draft, JSON.stringify(this.records));
    renameSync(draft, this.file());
  }

  mediaFile(name: string): string {
    return path.join(this.folder, 'media', name);
  }

  id(prefix = ''): string {
    return prefix + randomBytes(12).toString('hex');
  }

  account(id: number): Account {
    const account = this.records.accounts.find((one) => one.id === id);
    if (!account) throw new Error(`No account ${id}`);
    return account;
  }

  /** Takes the points of an accepted request from the paying account and notes it in the ledger. */
  charge(task: GenerationTask, wallet: 'image' | 'video'): Charge {
    const payer = this.account(this.account(task.accountId).billingId);
    payer[wallet] -= task.points;
    const charge: Charge = {
      clientRequestId: task.clientRequestId,
      taskId: task.id,
      accountId: task.accountId,
      wallet,
      points: task.points,
      at: this.clock.now(),
      refunded: false,
    };
    this.records.charges.push(charge);
    return charge;
  }

  refund(taskId: string): void {
    const charge = this.records.charges.find((one) => one.taskId === taskId && !one.refunded);
    if (!charge) return;
    charge.refunded = true;
    this.account(this.account(charge.accountId).billingId)[charge.wallet] += charge.points;
  }

  /** Points that an account used since midnight, or ever. */
  used(accountId: number, since: 'today' | 'ever'): Hundredths {
    const from = since === 'ever' ? 0 : new Date(this.clock.now()).setHours(0, 0, 0, 0);
    return this.records.charges
      .filter((charge) => charge.accountId === accountId && !charge.refunded && charge.at >= from)
      .reduce((sum, charge) => sum + charge.points, 0);
  }
}
