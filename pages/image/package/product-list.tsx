/*
 * Shows the product photos with their names and turns picks, drops, pastes, typing and removals
 * into calls on the form. The products live in the form's store; only the note on files left out
 * is state of the list. Every way of adding files ends in `add`, so the lock is checked in one
 * place. Entries are memoised by their props, which spares the others only as long as the form
 * keeps the object of an unchanged product.
 */
import { Trash2 } from 'lucide-react';
import { memo, useState } from 'react';
import { useStore } from 'zustand';
import { usePictureDrops } from '../../forms/composer/use-picture-drops.ts';
import { useFileAddress } from '../../forms/file-preview-image.tsx';
import { pictureAccept } from '../../forms/images/picked-pictures.ts';
import { tabPastBin } from '../../forms/tab-past-bin.ts';
import {
  Button,
  DropTarget,
  IconButton,
  isMeantClick,
  Message,
  Picture,
  Tag,
  TextField,
  useConfirm,
} from '../../ui/index.ts';
import { defaultProductLabel, namedPastedFiles, type PackageForm } from './package-form.ts';
import { isNamed, type PackageProduct } from './package-options.ts';
import type { PackageParts } from './package-parts.ts';
import s from './product-list.module.css';

/** Twice the side of the frame, for dense screens. */
const thumbnailSide = 104;

/** The photos of a package, each with the name of its product. */
export function ProductList({ work, form, isLocked }: PackageParts & { isLocked: boolean }) {
  const products = useStore(form.state, (state) => state.products);
  const [leftOut, setLeftOut] = useState('');

  function add(files: readonly File[]): void {
    // `disabled` on the fieldset reaches the controls inside it, but drops and pastes arrive at
    // handlers on the fieldset itself, so the lock has to be asked here too.
    if (isLocked) return;
    const chosen = form.addProducts(files);
    const isAdded = chosen.taken.length > 0;
    setLeftOut(chosen.leftOut);
    // One accepted file is enough to empty the page's message; what `leftOut` says then stands
    // alone under the upload field. The error is for a choice of which nothing was taken.
    work.show(isAdded ? '' : '请上传 JPG、PNG 或 WEBP 商品图', !isAdded);
  }
  const drops = usePictureDrops(add);
  // Only the paste handler of this second call is used. It's set after `drops` is spread and so
  // replaces the one in there; the other way round, pasted pictures would reach the form without
  // passing `namedPastedFiles`.
  const { onPaste } = usePictureDrops((files) => add(namedPastedFiles(files)));
  const confirm = useConfirm();
  // Of five products with two typed names the question speaks of two; with none typed the list
  // goes at once. Whoever says no leaves before anything is changed.
  const clear = async () => {
    const count = products.filter(isNamed).length;
    const body = `已填写的 ${count} 个商品名会一起清除。`;
    if (count > 0 && !(await confirm({ title: '清空列表？', body, action: '清空', danger: true }))) return;
    setLeftOut('');
    form.clear();
    // The progress matrix prefers the rows of a run to the products of the form, so rows kept here
    // would go on standing for products that are gone.
    work.forgetRows();
  };
  return (
    // The keyboard's way to paste: a press anywhere in the list puts the focus here.
    <fieldset {...drops} onPaste={onPaste} tabIndex={-1} disabled={isLocked} className={s.side}>
      <header>
        <h2>批量商品图</h2>
        <p className="hint">上传商品图后，在列表里为每个商品单独填写商品名。</p>
      </header>
      <DropTarget
        title="批量上传商品图"
        hint="可一次选择多张，也可以后续继续补传。"
        accept={pictureAccept}
        disabled={isLocked}
        onFiles={add}
      />
      <Message bare tone="warning">
        {leftOut}
      </Message>
      <div className={s.head}>
        <b>已上传商品</b>
        {products.length > 0 ? (
          <Button kind="quiet" size="xs" onClick={clear}>
            清空列表
          </Button>
        ) : (
          <span className="hint">0 张</span>
        )}
      </div>
      {products.length > 0 ? (
        <ul className={s.products} onKeyDown={tabPastBin}>
          {products.map((product, index) => (
            <ProductEntry key={product.id} product={product} index={index} form={form} />
          ))}
        </ul>
      ) : (
        <p className="hint">上传后按商品一、商品二、商品三显示，每个商品可单独填写商品名。</p>
      )}
    </fieldset>
  );
}

/**
 * `index` moves when an earlier product is removed, and the default label with it. Renaming and
 * removing therefore go by the product's `id`.
 */
type ProductEntryProps = { product: PackageProduct; index: number; form: PackageForm };

/** Typing into one of a hundred leaves the others alone. */
const ProductEntry = memo(function ProductEntry({ product, index, form }: ProductEntryProps) {
  const { id, file, name } = product;
  return (
    <li>
      <Picture className={s.picture} src={useFileAddress(file, thumbnailSide)} alt={name || file.name} fill />
      <div>
        <span className={s.who}>
          <Tag>{defaultProductLabel(index)}</Tag>
          <small className="cut" title={file.name}>
            原文件名：{file.name}
          </small>
        </span>
        <TextField
          size="s"
          aria-label="商品名"
          placeholder="填写商品名，用于主图和详情页匹配"
          value={name}
          onChange={(text) => form.rename(id, text)}
        />
      </div>
      <IconButton
        icon={Trash2}
        size="xs"
        label="删除商品图"
        // Quick clicks meet the next products.
        onClick={() => (isMeantClick() || !isNamed(product)) && form.remove(id)}
      />
    </li>
  );
});
