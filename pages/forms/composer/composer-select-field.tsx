/*
 * Wraps a select so that it explains itself when there is nothing to choose: the value is withheld
 * and a placeholder says whether the options are still being read or there are none.
 */
import { type Choices, Select } from '../../ui/index.ts';
import s from './composer-select-field.module.css';

/**
 * Found by the label as shown; any other label falls back to 暂无可用选项.
 */
const placeholders: Record<string, string> = {
  现有图片模型: '暂无可用图片模型',
  画面比例: '暂无可用画面比例',
  分辨率: '暂无可用分辨率',
};

type ComposerSelectFieldProps = {
  label: string;
  value: string | undefined;
  options: Choices<string>;
  beingRead?: boolean | undefined;
  onChange: (value: string) => void;
};

/** A choice of the composer. That of the model takes the whole row: its names are long. */
export function ComposerSelectField({ label, value, options, beingRead, onChange }: ComposerSelectFieldProps) {
  // An empty list disables the field too, since `every` holds for no options. A plain string
  // counts as an option that can be chosen.
  return (
    <Select
      className={label.includes('模型') ? s.whole : undefined}
      label={label}
      value={options.length > 0 ? value : undefined}
      options={options}
      {...(options.length === 0 && { placeholder: beingRead ? '正在读取…' : (placeholders[label] ?? '暂无可用选项') })}
      disabled={options.every((option) => typeof option === 'object' && option.disabled)}
      onChange={onChange}
    />
  );
}
