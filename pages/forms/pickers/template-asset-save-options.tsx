/*
 * Draws a fold of checkboxes in which each box keeps its own tick, so no parent holds their state
 * and a form finds them by field name.
 */
import { type ReactNode, useState } from 'react';
import { Check, Fold } from '../../ui/index.ts';

/**
 * The place in this list is part of the field name (商品图 is template_asset_0), so a new order
 * renames the boxes. The first one also starts unticked.
 */
const assetKinds = ['商品图', '场景图', '模特图'];

/** Which materials a template keeps. Saving a template reads the boxes by name, folded or not. */
export function TemplateAssetSaveOptions() {
  return (
    <Fold title="模板保存范围">
      {assetKinds.map((kind, index) => (
        <FormCheck key={kind} name={`template_asset_${index}`} value={kind} ticked={index > 0}>
          {kind}
        </FormCheck>
      ))}
      <FormCheck name="template_protected" ticked>
        保存为受保护模板，子账号按权限查看
      </FormCheck>
    </Fold>
  );
}

type FormCheckProps = { name: string; value?: string; ticked: boolean; children: ReactNode };

function FormCheck({ ticked, ...rest }: FormCheckProps) {
  // The prop only sets the start; later changes to it don't move the box.
  const [checked, setChecked] = useState(ticked);
  return <Check {...rest} checked={checked} onChange={setChecked} />;
}
