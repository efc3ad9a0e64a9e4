import { type AccountScopeSnapshot, accountScopedKey } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { TextStore } from '../../core/base/page-storage.ts';
import { Refusal } from '../../core/base/refusal.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';

/** The pictures of the library on this computer. */
export type ListPictures = () => Promise<readonly LibraryAsset[]>;

interface ReadForm<Form> {
  form: Form;
  /** What the seller has to know about it. */
  message: string;
}

/** How a page keeps what its seller arranges. */
export interface FormDraft<Form> {
  key: string;
  first: Form;
  /** What is kept of a form. */
  stored: (form: Form) => object;
  /** Throws for a draft that can't be believed. It is left as it is then. */
  read: (stored: unknown, listPictures: ListPictures) => Promise<ReadForm<Form>>;
  /** Notes on the form what the page's tasks say about it. The same form where that is nothing new. */
  withTasks?: (form: Form, tasks: readonly StoredGenerationTask[]) => Form;
  /** The sentence for a draft that finds no place. */
  unsaved: string;
}

interface Place {
  storage: TextStore;
  account: AccountScopeSnapshot;
  businessMode: BusinessMode;
}

/** One draft for each account and mode. */
export function createDraftStore<Form>(draft: FormDraft<Form>, { storage, account, businessMode }: Place) {
  const key = accountScopedKey(`${draft.key}:${businessMode}`, account);
  return {
    async read(listPictures: ListPictures): Promise<ReadForm<Form> | undefined> {
      const text = storage.getItem(key);
      return text ? draft.read(parsed(text), listPictures) : undefined;
    },

    write(form: Form): void {
      const text = JSON.stringify(draft.stored(form));
      try {
        storage.setItem(key, text);
        refuseUnless(storage.getItem(key) === text, 'the store holds something else');
      } catch (cause) {
        throw new Refusal(draft.unsaved, { cause });
      }
    },
  };
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
