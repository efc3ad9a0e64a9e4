import { createStore } from 'zustand/vanilla';
import { fileBaseName } from '../../core/tasks/file-names.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import type { ShowTexts } from './show-choices.ts';

export type BuyerRowStatus =
  | '待生成'
  | '上传中'
  | '提交中'
  | '生成中'
  | '保存中'
  | '已完成'
  | '失败'
  /** Ready to be sent on, as it was: the row can't be ordered anew. */
  | '等待继续生成'
  /** With the service, or perhaps: nor can this one. */
  | '等待恢复';

/** A product of the batch. Its request outlives it: rows are gone with the page. */
export interface BuyerShowBatchRow extends ShowTexts {
  id: string;
  productFile: File;
  /** Of a buyer. */
  referenceFile?: File | undefined;
  status: BuyerRowStatus;
  message: string;
  requestId?: string | undefined;
}

export type RowChanges = Partial<Omit<BuyerShowBatchRow, 'id'>>;

export const isRowOpen = ({ status }: BuyerShowBatchRow): boolean => status === '待生成' || status === '失败';

/** Without a type its photos can't be ordered. */
export const lacksType = (row: BuyerShowBatchRow): boolean => isRowOpen(row) && row.category.trim() === '';

const isNamedByPhoto = ({ productFile, productName }: BuyerShowBatchRow): boolean =>
  productName === fileBaseName(productFile.name);

/** With another photo the name that came with the old one goes, too. */
const withName = (row: BuyerShowBatchRow, changes: RowChanges): RowChanges =>
  changes.productFile && isNamedByPhoto(row)
    ? { ...changes, productName: fileBaseName(changes.productFile.name) }
    : changes;

/** What the seller has written for photos that he hasn't ordered yet. */
export function isWritten(row: BuyerShowBatchRow): boolean {
  const { productName, category, scene } = row;
  const isNamed = productName.trim() !== '' && !isNamedByPhoto(row);
  return isRowOpen(row) && (isNamed || category.trim() !== '' || scene.trim() !== '');
}

/** What an open row becomes when its request was never sent. */
export const waiting = (message = ''): RowChanges => ({ status: '待生成', message, requestId: undefined });

export function createBatchRows() {
  const rows = createStore<readonly BuyerShowBatchRow[]>(() => []);

  /** Rows without news stay the very same, and so does the list when none has any. */
  function changeEach(changesOf: (row: BuyerShowBatchRow) => RowChanges | undefined): void {
    const known = rows.getState();
    const next = known.map((row) => {
      const changes = Object.entries(changesOf(row) ?? {});
      const isNew = changes.some(([name, value]) => row[name as keyof RowChanges] !== value);
      return isNew ? { ...row, ...Object.fromEntries(changes) } : row;
    });
    if (next.some((row, place) => row !== known[place])) rows.setState(next, true);
  }

  const changeWhere = (isMeant: (row: BuyerShowBatchRow) => boolean, changes: RowChanges) =>
    changeEach((row) => (isMeant(row) ? changes : undefined));

  return {
    rows,
    changeEach,
    changeWhere,
    change: (id: string, changes: RowChanges) =>
      changeEach((row) => (row.id === id ? withName(row, changes) : undefined)),

    add(files: readonly File[], category: string, scene: string): void {
      const added = files.map((productFile): BuyerShowBatchRow => {
        const texts = { productName: fileBaseName(productFile.name), category: category.trim(), scene: scene.trim() };
        return { id: makeClientRequestId('buyer-row'), productFile, ...texts, status: '待生成', message: '' };
      });
      rows.setState((known) => [...known, ...added], true);
    },

    /** Rows that say what they are keep their type. */
    fillTypes: (category: string) => changeWhere(lacksType, { category: category.trim() }),

    remove: (id: string) => rows.setState((known) => known.filter((row) => row.id !== id), true),
    clear: () => rows.setState([], true),
  };
}

export type BatchRows = ReturnType<typeof createBatchRows>;
