import { createStore } from 'zustand/vanilla';
import { fileBaseName } from '../../core/tasks/file-names.ts';
import { pictureAccept } from '../../forms/images/picked-pictures.ts';
import { takeFiles } from '../../forms/images/take-files.ts';
import { mostSkuReferences } from '../sku/sku-choices.ts';
import { firstPackageOptions, type PackageOptions, type PackageProduct } from './package-options.ts';

export interface PackageFormState {
  options: PackageOptions;
  products: readonly PackageProduct[];
  /** Pictures whose style the packs follow. */
  references: readonly File[];
}

/** What the seller puts together. Each part of the page follows only what it shows: typing stays light with many photos. */
export function createPackageForm(onChange: () => void) {
  const state = createStore<PackageFormState>(() => ({ options: firstPackageOptions, products: [], references: [] }));

  function change(changes: Partial<PackageFormState>): void {
    onChange();
    state.setState(changes);
  }
  const { getState } = state;

  return {
    state,
    set: (changes: Partial<PackageOptions>) => change({ options: { ...getState().options, ...changes } }),
    replace: (options: PackageOptions) => change({ options }),

    /** Only pictures. Gives what was taken, and words for the rest. */
    addProducts(files: readonly File[]) {
      const chosen = takeFiles(files, pictureAccept);
      const added = chosen.taken.map(
        (file): PackageProduct => ({ id: crypto.randomUUID(), file, name: fileBaseName(file.name) }),
      );
      if (added.length > 0) change({ products: [...getState().products, ...added] });
      return chosen;
    },
    rename(id: string, name: string): void {
      change({ products: getState().products.map((product) => (product.id === id ? { ...product, name } : product)) });
    },
    remove: (id: string) => change({ products: getState().products.filter((product) => product.id !== id) }),
    clear: () => change({ products: [] }),

    /** The same for a few pictures of a style. */
    addReferences(files: readonly File[]) {
      const { references } = getState();
      const chosen = takeFiles(files, pictureAccept, mostSkuReferences - references.length);
      if (chosen.taken.length > 0) change({ references: [...references, ...chosen.taken] });
      return chosen;
    },
    keepReferences: (references: readonly File[]) => change({ references }),
  };
}

export type PackageForm = ReturnType<typeof createPackageForm>;

/** Pictures from the clipboard that are no files have no name of their own: the browser calls them all the same. */
export function namedPastedFiles(files: readonly File[], now = Date.now()): File[] {
  return files.map((file, index) => {
    if (file.name && file.name !== 'image.png') return file;
    const type = file.type || 'image/png';
    const extension = ['webp', 'jpeg', 'jpg'].find((name) => type.includes(name))?.replace('jpeg', 'jpg') ?? 'png';
    return new File([file], `pasted-image-${now}-${index + 1}.${extension}`, { type, lastModified: now });
  });
}

const chineseNumerals = ['一', '二', '三', '四', '五', '六', '七', '八', '九', '十'];

export const defaultProductLabel = (index: number): string => `商品${chineseNumerals[index] ?? index + 1}`;
