import { type ReactNode, useState } from 'react';
import { Check } from '../../ui/index.ts';
import s from './template-asset-save-options.module.css';

const assetKinds = ['商品图', '场景图', '模特图'];

/** Which materials a template keeps. Saving a template reads the boxes by name, folded or not. */
export function TemplateAssetSaveOptions() {
  return (
    <details className={s.box}>
      <summary>模板保存范围</summary>
      {assetKinds.map((kind, index) => (
        <FormCheck key={kind} name={`template_asset_${index}`} value={kind} ticked={index > 0}>
          {kind}
        </FormCheck>
      ))}
      <FormCheck name="template_protected" ticked>
        保存为受保护模板，子账号按权限查看
      </FormCheck>
    </details>
  );
}

type FormCheckProps = { name: string; value?: string; ticked: boolean; children: ReactNode };

function FormCheck({ ticked, ...rest }: FormCheckProps) {
  const [checked, setChecked] = useState(ticked);
  return <Check {...rest} checked={checked} onChange={setChecked} />;
}
